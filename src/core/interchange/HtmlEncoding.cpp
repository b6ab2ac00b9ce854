#include "core/interchange/HtmlEncoding.h"

#include "base/OldEncodings.h"
#include "base/TextDecoding.h"

#include <QStringDecoder>

using namespace Qt::StringLiterals;
using TextDecoding::Encoding;

namespace {

/// UTF-16 without its mark has a zero beside nearly every sign of the markup.
bool looksLikeUtf16(QByteArrayView html)
{
    const QByteArrayView start = html.first(std::min<qsizetype>(html.size(), 64));
    return html.size() % 2 == 0 && start.count('\0') * 3 > start.size();
}

} // namespace

QString decodedHtml(QByteArrayView html)
{
    if (const auto text = TextDecoding::decode(html, Encoding::Utf16))
        return *text;
    if (looksLikeUtf16(html))
        return QStringDecoder(html.front() == '\0' ? QStringDecoder::Utf16BE : QStringDecoder::Utf16LE)(html);
    // What a document says of itself is often left from before somebody converted it; the bytes don't err.
    if (!TextDecoding::looksLikeIso2022Jp(html)) {
        if (const auto text = TextDecoding::decode(html, Encoding::Utf8))
            return *text;
    }
    QStringDecoder declared = QStringDecoder::decoderForHtml(html);
    if (declared.isValid() && declared.name() != "UTF-8"_L1) {
        const QString text = declared(html);
        if (!declared.hasError())
            return text;
    }
    return decodeOldEncoding(html).value_or(QString::fromUtf8(html));
}
