/*
 * Decides what a paste from the clipboard becomes. `markdown` converts the HTML and stores its
 * pictures through `keep`, but falls back on the plain text where the HTML adds no markup; `words`
 * uses the conversion only to learn whether the text is prose. Both leave plain text alone that
 * looks like Markdown, and both use `withSigns` to keep stars and the like from turning into
 * styles.
 */
#include "core/interchange/RichTextPaste.h"

#include "base/Pattern.h"
#include "core/interchange/HtmlEncoding.h"
#include "core/interchange/HtmlToMarkdown.h"
#include "core/interchange/RtfPictures.h"
#include "core/interchange/StyledLine.h"
#include "core/markdown/StylesOverLines.h"
#include "core/markdown/WebLinks.h"

#include <QHash>
#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Pages have such pictures in the places of those that they load later.
constexpr qsizetype smallestPicture = 100;

bool isMarkdown(QStringView text)
{
    constexpr QStringView signs[] = {u"```", u"](", u"**"};
    return std::ranges::any_of(signs, [text](QStringView sign) { return text.contains(sign); });
}

/// A text in which stars and the like are letters; nothing where they are that anyway.
std::optional<QString> withSigns(QString text)
{
    text.replace(u"\r\n"_s, u"\n"_s);
    // Lines without an empty one between them are handled together, since a style can span them.
    static const Pattern paragraph(uR"((?:[^\n]++\n?+)++)");
    const QString kept = paragraph.replace(text, [](const Pattern::Match &match) {
        if (match.text().size() > StylesOverLines::longestParagraph)
            return match.text().toString();
        StyledLine line;
        line.append(match.text(), {}, StyledLine::Signs::Letters);
        return line.markdown();
    });
    // The line ends were changed in `text` itself, so they alone don't count as a difference.
    return kept == text ? std::nullopt : std::optional(kept);
}

} // namespace

RichTextPaste::Pictures RichTextPaste::pictures(const QByteArray &html)
{
    const QString text = decodedHtml(html);
    // Files beside the HTML come first: a page that has both kinds counts as `Beside`.
    return text.contains(u"<img") && text.contains(u"file:") ? Pictures::Beside : text.contains(u"data:image/") ? Pictures::Within : Pictures::None;
}

std::optional<QString> RichTextPaste::markdown(const Clipping &clipping, const std::function<std::optional<QString>(const ImportedFile &)> &keep)
{
    if (isMarkdown(clipping.plainText))
        return {};
    const QString html = decodedHtml(clipping.html);
    QList<ImportedFile> beside = rtfPictures(clipping.rtf);
    if (beside.size() != html.count(u"<img ", Qt::CaseInsensitive))
        beside.clear(); // nobody knows which is which
    HtmlToMarkdown converter{HtmlToMarkdown::Source::Page};
    QHash<QString, std::optional<QString>> kept;
    converter.media = [&](const HtmlTag &tag) -> std::optional<QString> {
        // Each call takes the next picture from the RTF, so the order has to be that of the tags.
        // Without any, only pictures embedded in the address itself are considered.
        const auto picture = beside.isEmpty() ? ImportedFile::embedded(tag.attribute(u"src").value_or(QString())) : beside.takeFirst();
        if (!keep || !picture || !picture->mimeType.startsWith(u"image/") || picture->data.size() < smallestPicture)
            return {};
        // A picture that occurs twice is stored once. A refusal is remembered as well, so `keep`
        // isn't asked again.
        if (!kept.contains(picture->key))
            kept.insert(picture->key, keep(*picture));
        const std::optional<QString> &target = kept[picture->key];
        return target ? std::optional(QString(u"![" % WebLinks::label(tag.attribute(u"alt").value_or(QString())) % u"](" % *target % u')')) : std::nullopt;
    };
    HtmlToMarkdown::Result result = converter.convert(html);
    if (result.markdown.isEmpty())
        return {};
    // Without markup the plain text is the better source. Prose gets its signs escaped; for
    // anything else, nothing tells the caller that the plain text will do.
    if (!result.hasMarkup && !clipping.plainText.isEmpty())
        return result.hasProse ? withSigns(clipping.plainText) : std::nullopt;
    // A selection that ended with its line break keeps it.
    if (clipping.plainText.endsWith(u'\n'))
        result.markdown += u'\n';
    return result.markdown;
}

QString RichTextPaste::words(const Clipping &clipping)
{
    // No `media` is set here, so no picture is stored for a mere question.
    const bool isProse = !isMarkdown(clipping.plainText) && HtmlToMarkdown{HtmlToMarkdown::Source::Page}.convert(decodedHtml(clipping.html)).hasProse;
    return isProse ? withSigns(clipping.plainText).value_or(clipping.plainText) : clipping.plainText;
}
