/*
 * Turns the inline Markdown of a paragraph into HTML. HtmlInline::html gives the spans found by
 * InlineAnalyzer to a Fragment, which notes what shall replace which range of the text.
 * Fragment::html then sorts these changes, writes the text between them decoded and escaped, and
 * lets NestedElements put the elements together. A span that leaves no change is shown as it was
 * typed, which is also how a refused address ends.
 */
#include "core/interchange/HtmlInline.h"

#include "core/interchange/HtmlFootnotes.h"
#include "core/interchange/HtmlText.h"
#include "core/interchange/NestedElements.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/ImageLine.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/InlineStyles.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/WebAddress.h"

#include <QStringBuilder>

#include <algorithm>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

using HtmlText::escaped;
using Kind = InlineSpan::Kind;
using Match = Pattern::Match;

/// A film, a sound, a PDF: a page shows none of them where a picture belongs.
bool isNoPicture(QStringView target)
{
    constexpr qsizetype longestExtension = 5;
    // Six characters are enough for a dot and five letters: "report.pdf" gives "rt.pdf" and then
    // "pdf".
    const QStringView extension = target.last(std::min(longestExtension + 1, target.size()));
    if (!extension.contains(u'.'))
        return false;
    const QString kind = extension.sliced(extension.lastIndexOf(u'.') + 1).toString().toLower();
    return kind == u"pdf" || videoExtensions().contains(kind) || isAudio(kind);
}

QString withoutBackslashes(QStringView text)
{
    // The backslash goes only before signs of Markdown: "a\_b" becomes "a_b", while "C:\dir" stays
    // as it is.
    static const Pattern escape(uR"~(\\([\\`*_{}\[\]()#+\-.!~=|]))~");
    return text.contains(u'\\') ? escape.replace(text, [](const Match &match) { return match.text(1).toString(); }) : text.toString();
}

/// Puts the HTML of spans in place of their marks.
class Fragment {
public:
    Fragment(QStringView markdown, HtmlFootnotes *footnotes) : m_text(markdown), m_footnotes(footnotes) {}

    void add(const InlineSpan &span)
    {
        switch (span.kind) {
        case Kind::Code:
            // Code is escaped without being decoded, unlike the text that html() writes, so an
            // entity in it shows as typed.
            return put(span.range, u"<code>" % escaped(part(TextRange::between(span.open.end(), span.close.location))) % u"</code>");
        case Kind::Link:
            return link(span);
        case Kind::WikiLink:
            return around(span.open, span.close, u"span", u" class=\"wikilink\""_s);
        case Kind::Tag:
            // Empty ranges at both ends take nothing away, so the tag keeps its own sign.
            return around({span.range.location, 0}, {span.range.end(), 0}, u"span", u" class=\"tag\""_s);
        case Kind::AngleLink:
        case Kind::Autolink:
            // Relies on a link being added before the spans within it, as link() sets m_linkEnd.
            if (span.range.location >= m_linkEnd) // an address in a link's text is no link of its own
                put(span.range, address(span));
            return;
        case Kind::Footnote:
            // An unknown name gives an empty string, which put() ignores, so the mark stays as
            // text.
            return put(span.range, m_footnotes ? m_footnotes->reference(*span.target) : QString());
        case Kind::Image:
            if (isCollectedMedia(*span.target) || isNoPicture(*span.target))
                put(span.range, image(*span.target, span.label.length == span.target->size() ? QStringView() : part(span.label)));
            return;
        case Kind::ImageText:
            return put(span.range, image(*span.target, part(span.label)));
        case Kind::Escape:
            return leaveOut(span.open);
        default:
            if (const InlineStyle *style = InlineStyles::of(span.kind))
                around(span.open, span.close, style->element);
        }
    }

    void leaveOut(TextRange range) { m_changes.push_back({range, Change::LeftOut}); }

    QString html()
    {
        // Of changes at one place the shortest comes first, and those of equal length keep the
        // order in which they were added.
        std::ranges::stable_sort(m_changes, {}, [](const Change &change) { return std::pair(change.range.location, change.range.length); });
        NestedElements html;
        // Keeps what start() answers for each element, since end() needs it to tell which one to
        // close.
        std::vector<int> open(m_elements.size(), -1);
        qsizetype from = 0;
        const auto writeUntil = [&](qsizetype end) {
            if (end > from)
                html.write(escaped(HtmlText::withoutForbidden(HtmlText::decoded(m_text.sliced(from, end - from)))));
        };
        for (const Change &change : m_changes) {
            writeUntil(change.range.location);
            // Never goes back: with 5 to 20 replaced, a range left out at 8 to 10 lies within, so
            // this stays at 20 and none of the replaced text is written.
            from = std::max(from, change.range.end());
            // A footnote's mark holds a link, too, so it goes to writeLink() like the others: HTML
            // allows no link within another. What is left out has no HTML and has only moved the
            // place above.
            if (change.kind == Change::Start)
                open[change.element] = html.start(m_elements[change.element].first, m_elements[change.element].second);
            else if (change.kind == Change::End)
                html.end(open[change.element]);
            else if (change.html.startsWith(u"<a") || change.html.startsWith(u"<sup"))
                html.writeLink(change.html);
            else if (!change.html.isEmpty())
                html.write(change.html);
        }
        writeUntil(m_text.size());
        return html.finish();
    }

private:
    /// What stands in place of a part of the text.
    struct Change {
        TextRange range;
        enum { Start, End, Finished, LeftOut } kind;
        size_t element = 0;
        QString html = {};
    };

    QStringView part(TextRange range) const { return m_text.sliced(range.location, range.length); }

    void around(TextRange open, TextRange close, QStringView element, const QString &attributes = {})
    {
        // Both changes use the index that the element gets below, so it must be added after them.
        // The ranges are the marks, which vanish, while the text between them is written.
        m_changes.push_back({open, Change::Start, m_elements.size()});
        m_changes.push_back({close, Change::End, m_elements.size()});
        m_elements.emplace_back(element, attributes);
    }
    void put(TextRange range, const QString &html)
    {
        if (!html.isEmpty())
            m_changes.push_back({range, Change::Finished, 0, html});
    }

    void link(const InlineSpan &span)
    {
        // Empty for a refused address; no element is made then, and the link's marks stay as text.
        const QString attribute = HtmlInline::linkAttribute(withoutBackslashes(*span.target));
        if (span.open.length > 1) { // "[![label](picture)](address)"
            const qsizetype start = span.open.location + 1;
            const auto picture = MarkdownRegex::link().firstMatch(m_text.sliced(start, span.close.end() - start));
            // In "[![a](b)](c)" the picture ends at 8, so the link's end covers 8 to 12 and its
            // start only the first bracket.
            const TextRange range = picture->range().shifted(start);
            put(range, image(picture->text(3), picture->text(2)));
            if (!attribute.isEmpty())
                around({span.open.location, 1}, TextRange::between(range.end(), span.close.end()), u"a", attribute);
        } else if (!attribute.isEmpty()) {
            around(span.open, span.close, u"a", attribute);
        }
        // Set for a refused link as well, so that an address in its text becomes no link either.
        m_linkEnd = span.range.end();
    }
    static QString address(const InlineSpan &span)
    {
        const QString address = escaped(*span.target);
        return u"<a href=\"" % address % u"\">" % address % u"</a>";
    }
    static QString image(QStringView target, QStringView label) { return HtmlInline::image(withoutBackslashes(target), withoutBackslashes(label)); }

    QStringView m_text;
    HtmlFootnotes *m_footnotes;
    std::vector<std::pair<QStringView, QString>> m_elements; ///< with their attributes
    std::vector<Change> m_changes;
    qsizetype m_linkEnd = 0;
};

} // namespace

QString HtmlInline::html(QStringView markdown, HtmlFootnotes *footnotes)
{
    // Must know each sign that can begin a span or an entity, as text without any of them skips
    // the analysis and is only escaped.
    const auto mayBeMarkup = [](QChar unit) { return InlineStyles::isSign(unit) || QStringView(u"`[#\\:&").contains(unit); };
    if (std::ranges::none_of(markdown, mayBeMarkup))
        return escaped(markdown);

    Fragment fragment(markdown, footnotes);
    for (const InlineSpan &span : InlineAnalyzer::inParagraph(markdown, {0, markdown.size()}, true))
        fragment.add(span);
    ImageLine::widthNote().forEach(markdown, [&fragment](const Match &note) { // only a row of pictures shows them as wide as it says
        fragment.leaveOut(note.range());
        return true;
    });
    return fragment.html();
}

// Takes target and label unescaped, but the attributes ready for the tag, with a blank in front.
// An empty answer means that the target is refused.
QString HtmlInline::image(const QString &target, const QString &label, const QString &attributes)
{
    // A picture may be written into its address.
    if (WebAddress::runs(target) && !target.startsWith(u"data:image/", Qt::CaseInsensitive))
        return {};
    if (isNoPicture(target)) {
        const QString path = LinkPath::decoded(target).value_or(target);
        // Without a label "files/report.pdf" is shown as "report.pdf"; a path without a slash
        // gives -1 + 1 = 0 and stays whole.
        const QString name = label.isEmpty() ? path.sliced(path.lastIndexOf(u'/') + 1) : label;
        return u"<a" % linkAttribute(target) % u'>' % escaped(name) % u"</a>";
    }
    return u"<img src=\"" % escaped(target) % u"\" alt=\"" % escaped(label) % u'"' % attributes % u'>';
}

QString HtmlInline::linkAttribute(const QString &target)
{
    // Begins with a blank, so that it can directly follow the element's name.
    return WebAddress::runs(target) ? QString() : u" href=\"" % escaped(target) % u'"';
}
