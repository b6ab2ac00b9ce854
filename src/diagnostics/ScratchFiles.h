#pragma once

#include <QString>

/// The files that checks write to see what the program makes of them.
namespace ScratchFiles {

/// With the folders above it.
void write(const QString &path, const QByteArray &bytes);
/// The text of a file; "(なし)" where there is none.
QString read(const QString &path);
/// As long as this lives, no text can be kept among the program's own data.
class NoRescue {
public:
    NoRescue();
    ~NoRescue();
};
/// One page with nothing on it.
inline constexpr char emptyPdf[] = "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj 2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]>>endobj "
                                   "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 400]>>endobj trailer<</Root 1 0 R>>\n%%EOF";

} // namespace ScratchFiles
