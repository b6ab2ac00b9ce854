/*
 * Searches RTF for pictures and decodes their hexadecimal digits. `rtfPictures` cuts the text into
 * stretches from one "\pict" to the next and looks in each for a PNG or JPEG mark; `picture` then
 * reads the digits behind the mark. Pictures of other formats are left out, so the list can be
 * shorter than the number of pictures in the text.
 */
#include "core/interchange/RtfPictures.h"

#include <algorithm>
#include <cctype>

using namespace Qt::StringLiterals;

namespace {

/// The hexadecimal digits up to the group's end, without control words and groups among them.
QByteArray picture(QByteArrayView rtf)
{
    QByteArray digits;
    const auto isPartOfWord = [](char sign) { return std::isalnum(uchar(sign)) || sign == '-'; };
    for (auto sign = rtf.begin(); sign != rtf.end() && *sign != '}';) {
        if (*sign == '\\') {
            // Skips a control word along with its number, as in "\picw100", whose digits would
            // otherwise end up in the data.
            sign = std::find_if_not(sign + 1, rtf.end(), isPartOfWord);
        } else if (*sign == '{') {
            sign = std::find(sign, rtf.end(), '}');
            sign += sign != rtf.end();
        } else {
            digits += *sign++;
        }
    }
    // Blanks and line ends among the digits do no harm: `fromHex` skips them.
    return QByteArray::fromHex(digits);
}

} // namespace

QList<ImportedFile> rtfPictures(QByteArrayView rtf)
{
    constexpr QByteArrayView start("\\pict");
    constexpr std::pair<QByteArrayView, QStringView> types[] = {{"\\pngblip", u"image/png"}, {"\\jpegblip", u"image/jpeg"}};
    QList<ImportedFile> pictures;
    for (qsizetype at = rtf.indexOf(start); at >= 0;) {
        const qsizetype next = rtf.indexOf(start, at + start.size());
        // The stretch may reach far beyond the picture; its closing brace ends the reading in
        // `picture`.
        const QByteArrayView group = rtf.sliced(at, (next < 0 ? rtf.size() : next) - at);
        for (const auto &[mark, type] : types) {
            if (const qsizetype found = group.indexOf(mark); found >= 0) {
                const QByteArray data = picture(group.sliced(found + mark.size()));
                pictures.append({ImportedFile::keyOf(data), data, type.toString(), {}});
            }
        }
        at = next;
    }
    return pictures;
}
