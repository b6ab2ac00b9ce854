/*
 * Finds title, picture and icon in the head of an HTML page without building a document. read()
 * turns the bytes into text with decoded(), then jumps from one interesting tag to the next,
 * passes over comments, scripts and styles, and stops at the body or the end of the head.
 * attributes() and plain() take the tags apart. Picture and icon addresses are resolved after the
 * scan, so that a base tag counts even if it comes after them.
 */
#include "ui/media/PageHead.h"

#include "base/Characters.h"
#include "base/OldEncodings.h"
#include "base/Pattern.h"
#include "base/TextDecoding.h"

#include <QHash>
#include <QStringDecoder>
#include <QTextDocumentFragment>

#include <optional>

using namespace Qt::StringLiterals;

namespace {

/// From the header, else from the page itself, which writes it in ASCII.
QString decoded(const QByteArray &html, const QByteArray &type)
{
    // Matches charset=utf-8 with or without quotes. The header is asked first, then the first 2048
    // bytes of the page; a name that Qt has no decoder for is passed over.
    static const Pattern charset(uR"(charset\s*=\s*["']?([\w-]+))", Pattern::CaseInsensitive);
    for (const QByteArray &place : {type, html.first(std::min<qsizetype>(html.size(), 2048))})
        if (const auto named = charset.firstMatch(QString::fromLatin1(place)))
            if (QStringDecoder decoder(named->text(1).toLatin1().constData()); decoder.isValid())
                return decoder.decode(html);
    if (const auto utf8 = TextDecoding::decode(html, TextDecoding::Encoding::Utf8))
        return *utf8;
    // Old pages often don't say what they are written in; a page that was cut may end within a character.
    return decodeOldEncoding(html).value_or(QString::fromUtf8(html));
}

/// Without character references and superfluous white space. What looks like a tag here is text.
QString plain(QStringView text)
{
    QString string = text.toString();
    // Only text with an ampersand needs the HTML parser. Escaping "<" first keeps it from being
    // read as a tag: "a < b &amp; c" becomes "a < b & c".
    if (string.contains(u'&'))
        string = QTextDocumentFragment::fromHtml(string.replace(u'<', "&lt;"_L1)).toPlainText();
    return string.simplified();
}

QHash<QString, QString> attributes(QStringView tag)
{
    // The value is in double quotes, in single quotes or bare. Just one of the three groups
    // matches and the others are empty, so joining them gives the value. Attributes without "="
    // are left out, and of duplicates the last one counts.
    static const Pattern attribute(uR"(([^\s"'>/=]+)\s*=\s*(?:"([^"]*)\"|'([^']*)'|([^\s"'>]+)))");
    QHash<QString, QString> attributes;
    for (const Pattern::Match &match : attribute.matches(tag))
        attributes.insert(match.text(1).toString().toLower(), plain(match.text(2)) + plain(match.text(3)) + plain(match.text(4)));
    return attributes;
}

bool isPixelIcon(const QHash<QString, QString> &link)
{
    // Accepts "shortcut icon" and "apple-touch-icon", but not "mask-icon", nor what its type or
    // ending marks as SVG.
    return link[u"rel"_s].contains("icon"_L1, Qt::CaseInsensitive) && !link[u"rel"_s].contains("mask"_L1, Qt::CaseInsensitive)
        && !link[u"type"_s].contains("svg"_L1) && !link[u"href"_s].endsWith(".svg"_L1);
}

} // namespace

PageHead PageHead::read(const QByteArray &html, const QByteArray &type, const QUrl &address)
{
    // The word boundary keeps "<header" and "</header" from being taken for the head.
    static const Pattern interesting(uR"(<(!--|(?:script|style|title|meta|link|base|body|/head)\b))", Pattern::CaseInsensitive);
    const QString text = decoded(html, type);
    const auto find = [&](QLatin1StringView end, qsizetype from) {
        const qsizetype found = text.indexOf(end, from, Qt::CaseInsensitive);
        // Where the end is missing, as in a page that was cut, the rest of the text counts as
        // inside, and the scan ends.
        return found < 0 ? text.size() : found;
    };

    QString title, sharedTitle, image, icon;
    QUrl base = address;
    qsizetype at = 0;
    while (const auto match = interesting.firstMatch(text, TextRange{at, text.size() - at})) {
        const QString name = match->text(1).toString().toLower();
        const qsizetype start = match->range().end();
        if (name == "body"_L1 || name == "/head"_L1)
            break;
        if (name == "!--"_L1) {
            at = find("-->"_L1, start);
        } else if (name == "script"_L1 || name == "style"_L1) {
            at = find(name == "style"_L1 ? "</style"_L1 : "</script"_L1, start);
        } else if (name == "title"_L1) {
            // Without a ">" find() gives the text's size, and one more would lie beyond it.
            const qsizetype begin = std::min(find(">"_L1, start) + 1, text.size());
            at = find("</title"_L1, begin);
            if (title.isEmpty())
                title = plain(QStringView(text).sliced(begin, at - begin));
        } else {
            // Quoted values may contain ">", as in content="a > b". The possessive quantifiers
            // never go back, so a long tag without an end costs no repeated attempts.
            static const Pattern rest(uR"((?:[^>"']++|"[^"]*+"|'[^']*+')*+)");
            const auto tag = rest.firstMatch(text, TextRange{start, text.size() - start});
            at = tag ? std::max(tag->range().end(), start) : start;
            const auto values = attributes(QStringView(text).sliced(start, at - start));
            // Some pages write og: entries with "name" instead of "property". Of several, the
            // first picture and icon that aren't empty count, but the last og:title.
            const QString property = values.value(u"property"_s, values[u"name"_s]).toLower();
            if (name == "base"_L1)
                base = address.resolved(QUrl(values[u"href"_s]));
            else if (property == "og:title"_L1)
                sharedTitle = values[u"content"_s];
            else if (property == "og:image"_L1 && image.isEmpty())
                image = values[u"content"_s];
            else if (name == "link"_L1 && icon.isEmpty() && isPixelIcon(values))
                icon = values[u"href"_s];
        }
    }
    // The shared title goes before that of the title tag. A page that names no usable icon gets
    // the usual favicon.ico at the root of its own host, whatever its base tag says.
    return {
        .title = Characters::prefix(sharedTitle.isEmpty() ? title : sharedTitle, longestTitle).toString(),
        .image = image.isEmpty() ? QUrl() : base.resolved(QUrl(image)),
        .icon = icon.isEmpty() ? address.resolved(QUrl(u"/favicon.ico"_s)) : base.resolved(QUrl(icon)),
    };
}
