#include "core/markdown/WebLinks.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/InlineSyntax.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/LinkEditing.h"
#include "core/markdown/WebAddress.h"

#include <QStringBuilder>
#include <QUrl>

#include <algorithm>

using namespace Qt::StringLiterals;
using Form = WebLink::Form;

namespace {

bool isNewline(QChar unit) { return Trim::isNewline(unit.unicode()); }

// Spans of other kinds give nothing. An empty label makes converted derive one from the address.
std::optional<WebLink> link(const InlineSpan &span, QStringView text)
{
    const QString target = span.target.value_or(QString());
    switch (span.kind) {
    case InlineSpan::Kind::Link: {
        const TextRange label = TextRange::between(span.open.end(), span.close.location);
        return WebLink{Form::Text, span.range, target, text.sliced(label.location, label.length).toString()};
    }
    case InlineSpan::Kind::PlainLink:
        return WebLink{Form::Text, span.range, target, {}};
    case InlineSpan::Kind::Autolink: case InlineSpan::Kind::AngleLink:
        return WebLink{Form::Address, span.range, target, {}};
    default:
        return {};
    }
}

QList<WebLink> inLine(const StructureLine &line, QStringView text)
{
    if (line.codeBlock || line.kind.isTable())
        return {};
    const QStringView content = text.sliced(line.start, line.contentLength);
    // Tried before the spans: a card has the syntax of a link too, and only here does it get its
    // own form.
    if (const auto card = MarkdownRegex::linkCardOnly().firstMatch(content))
        return {{Form::Card, line.contentRange(), card->text(2).toString(), card->text(1).toString()}};
    QList<WebLink> links;
    // The smaller value keeps the range from starting behind the end of the content.
    const TextRange inner = TextRange::between(line.start + std::min(line.kind.marker, line.contentLength), line.contentEnd());
    for (const InlineSpan &span : InlineAnalyzer::spans(text, inner, true)) {
        if (const auto found = link(span, text))
            links.append(*found);
    }
    // converted copies the text between neighbours and relies on this order.
    std::ranges::sort(links, {}, [](const WebLink &found) { return found.range.location; });
    return links;
}

/// An address as it stands by itself between two texts: in angle brackets where it would else go on.
QString bare(const QString &address, QStringView before, QStringView after)
{
    // The address is tried in its surroundings. It stays bare if the autolink pattern finds
    // exactly its range there, neither more nor less.
    const QString line = before % address % after;
    const TextRange own{before.size(), address.size()};
    bool isWhole = false;
    // Returning false ends the search once the exact range was found.
    MarkdownRegex::autolink().forEach(line, [&](const Pattern::Match &match) { return !(isWhole = match.range() == own); });
    const QString bracketed = u'<' + address + u'>';
    // An address that can't stand in angle brackets stays bare in any case.
    return isWhole || !InlineSyntax::angleLinkRegex().matchesWhole(bracketed) ? address : bracketed;
}

/// Several lines become one, where the markers of items and headings would be words.
QString withoutLineMarkers(const QString &markdown)
{
    if (!markdown.contains(u'\n'))
        return markdown;
    QString text;
    // The slice takes the line end along, which onOneLine later turns into a blank between the
    // words.
    for (const StructureLine &line : DocumentStructure(markdown).lines)
        text += QStringView(markdown).sliced(line.start, line.length).sliced(std::min<qsizetype>(line.kind.marker, line.length));
    return text;
}

QString onOneLine(const QString &text)
{
    QString line = text.trimmed();
    std::ranges::replace_if(line, isNewline, u' ');
    return line;
}

/// Brackets in pairs are no harm, as a rule.
bool isLabel(const QString &text)
{
    // The analyzer itself decides: the text will do if a link made with it spans the whole probe,
    // from the first bracket to the last parenthesis.
    const QString link = u'[' % text % u"](a)"_s;
    return std::ranges::any_of(InlineAnalyzer::spans(link, {0, link.size()}, true), [&](const InlineSpan &span) {
        return span.kind == InlineSpan::Kind::Link && span.range.length == link.size();
    });
}

} // namespace

QList<WebLink> WebLinks::in(TextRange range, QStringView text, const DocumentStructure &structure)
{
    QList<WebLink> links;
    // The first line may begin before the range and the last may go on behind it, so each link is
    // still checked against the range.
    for (qsizetype i = structure.lineIndex(range.location); i < structure.lines.size() && structure.lines[i].start < range.end(); ++i) {
        for (const WebLink &link : inLine(structure.lines[i], text)) {
            if (link.range.intersects(range) && WebAddress::isWeb(link.address))
                links.append(link);
        }
    }
    return links;
}

std::optional<WebLink> WebLinks::around(TextRange selection, QStringView text, const DocumentStructure &structure)
{
    const QList<WebLink> links = inLine(structure.lines[structure.lineIndex(selection.location)], text);
    // Only the line where the selection starts is searched, and a selection that reaches beyond a
    // link isn't held by it.
    const auto found = std::ranges::find_if(links, [selection](const WebLink &link) { return link.range.contains(selection); });
    return found == links.end() ? std::nullopt : std::optional(*found);
}

QString WebLinks::labelOf(const QString &markdown)
{
    // Line markers have to go first, while line ends still show where lines start; the joining
    // comes last.
    const QString words = onOneLine(MarkdownRegex::imageToken().replace(withoutLineMarkers(markdown), [](const Pattern::Match &match) {
        return match.text(match.group(2) ? 2 : match.group(1) ? 1 : 3).toString();
    }));
    // Brackets are exchanged only if the label wouldn't hold with them.
    return isLabel(words) ? words : label(words);
}

QString WebLinks::label(const QString &text)
{
    // Full-width brackets look alike but have no meaning in Markdown: "a]b" becomes "a］b".
    return onOneLine(text).replace(u'[', u'［').replace(u']', u'］');
}

QString WebLinks::host(const QString &address)
{
    // A relative path, for example, has no host and is returned whole.
    const QString host = QUrl(address).host();
    return host.isEmpty() ? address : host;
}

std::optional<QString> WebLinks::written(Form form, const QString &label, const QString &address)
{
    const QString target = WebAddress::linkTarget(address);
    // A mere address is returned as it came; the encoded target is for the forms with parentheses
    // around it.
    if (form == Form::Address)
        return address;
    if (form == Form::Text)
        return LinkEditing::linkMarkdown(label, target, {});
    const QString card = u'[' + WebLinks::label(label) + u"]("_s + target + u" \"preview\")"_s;
    // Checked with the pattern by which inLine recognizes cards, so that what is written can be
    // read back as one.
    return MarkdownRegex::linkCardOnly().firstMatch(card) ? std::optional(card) : std::nullopt;
}

// Needs at least one link, and links in ascending order that don't overlap. Text between them is
// copied as it is, and links that have the wanted form already keep their exact spelling.
WebLinks::Conversion WebLinks::converted(const QList<WebLink> &links, Form form, QStringView text)
{
    const qsizetype start = links.first().range.location;
    const TextRange whole = links.first().range.united(links.last().range);
    Conversion conversion{{whole, {}}, {}};
    QString &made = conversion.edit.text;
    // As long as nothing has been made, the unit before the edit tells whether a line starts here.
    const auto endsLine = [&] { return made.isEmpty() ? start == 0 || isNewline(text[start - 1]) : isNewline(made.back()); };
    qsizetype copied = start;
    for (const WebLink &link : links) {
        made += text.sliced(copied, link.range.location - copied);
        copied = link.range.end();
        const QString asWritten = text.sliced(link.range.location, link.range.length).toString();
        if (link.form == form) {
            made += asWritten;
            continue;
        }
        if (form == Form::Address) {
            const Lines::Bounds line = Lines::paragraphBounds(text, link.range);
            // The surroundings come from the old text: from the start of the line to the link, and
            // from behind the link to the end of the content.
            made += bare(link.address, text.sliced(line.start, link.range.location - line.start), text.sliced(copied, line.contentEnd - copied));
            continue;
        }
        // One link that is asked for by itself keeps its address in sight until the page has a title.
        const QString substitute = form == Form::Text && links.size() == 1 ? link.address : host(link.address);
        const QString label = link.label.isEmpty() ? WebLinks::label(substitute) : link.label;
        const auto written = WebLinks::written(form, label, link.address);
        // In "see X." a card for X gets a line break on both sides, as neither the blank before it
        // nor the full stop behind it ends a line. If no card can be written, no break is added.
        if (written && form == Form::Card && !endsLine())
            made += u'\n';
        // This must follow the line break and precede the link, so that the size of the made text
        // is the link's place. In "see X" the start is 4 and the break adds 1, so the card's range
        // begins at 5. A label that equals the host counts as untitled too.
        if (written && (link.label.isEmpty() || label == WebLinks::label(host(link.address))))
            conversion.untitled.append({{start + made.size(), written->size()}, {form, {}, link.address, label}});
        made += written.value_or(asWritten);
        if (written && form == Form::Card && copied < text.size() && !isNewline(text[copied]))
            made += u'\n';
    }
    return conversion;
}
