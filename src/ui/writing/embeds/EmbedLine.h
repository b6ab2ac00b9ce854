#pragma once

#include "core/markdown/Dialect.h"
#include "core/markdown/StructureLine.h"
#include "ui/writing/MissingFile.h"

#include <QList>
#include <QSizeF>
#include <QString>

#include <optional>
#include <variant>

/// What a line shows that holds nothing but pictures, one file or one web page.
namespace EmbedLine {

struct Picture {
    TextRange range; ///< In the line.
    QString file; ///< An image, a film or a PDF.
    std::optional<MissingFile> missing;
    QSizeF size; ///< Its natural size; empty while it isn't known.
    std::optional<qreal> width; ///< As the note fixes it.
    friend bool operator==(const Picture &, const Picture &) = default;
};
struct File {
    QString path;
    bool isSound = false;
    friend bool operator==(const File &, const File &) = default;
};
struct WebPage {
    QString address;
    QString title;
    friend bool operator==(const WebPage &, const WebPage &) = default;
};
/// The first: text like any other.
using Content = std::variant<std::monostate, QList<Picture>, File, WebPage>;

/// Whether a line of a text is one that can show more than that.
bool mayShowMore(const StructureLine &line, QStringView text);
/// Asks the disk what is there. Relative paths begin in `folder`.
Content read(QStringView line, const QString &folder, Dialect dialect);

/// The files of all pictures in a text, to look them up before it is shown.
QStringList pictureFiles(QStringView text, const QString &folder);

} // namespace EmbedLine
