#include "core/interchange/HtmlInline.h"

#include "core/interchange/HtmlFootnotes.h"
#include "core/interchange/HtmlSpans.h"
#include "core/interchange/HtmlText.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/ImageLine.h"
#include "core/markdown/InlineSyntax.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/WebAddress.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using HtmlText::escaped;
using Match = Pattern::Match;

bool isEscaped(const Match &match, QStringView text)
{
    const qsizetype start = match.range().location;
    return start > 0 && text[start - 1] == u'\\';
}

/// A film, a sound, a PDF: a page shows none of them where a picture belongs.
bool isNoPicture(QStringView target)
{
    constexpr qsizetype longestExtension = 5;
    const QStringView extension = target.last(std::min(longestExtension + 1, target.size()));
    if (!extension.contains(u'.'))
        return false;
    const QString kind = extension.sliced(extension.lastIndexOf(u'.') + 1).toString().toLower();
    return kind == u"pdf" || videoExtensions().contains(kind) || isAudio(kind);
}

QString withoutBackslashes(QStringView text)
{
    static const Pattern escape(uR"~(\\([\\`*_{}\[\]()#+\-.!~=|]))~");
    return text.contains(u'\\') ? escape.replace(text, [](const Match &match) { return match.text(1).toString(); }) : text.toString();
}

/// The steps, in their order. Each leaves finished HTML in the text, or markup around text that later steps go on with.
class Fragment {
public:
    explicit Fragment(QStringView markdown)
        : m_text(markdown.toString())
    {
    }

    void code()
    {
        replace(MarkdownRegex::codeSpan(), [this](const Match &match) {
            return m_spans.finished(u"<code>" % escaped(match.text(2)) % u"</code>", match.text());
        });
    }

    /// Only a row of pictures shows them as wide as it says.
    void widths()
    {
        replace(ImageLine::widthNote(), [](const Match &) { return QString(); });
    }

    void footnoteReferences(HtmlFootnotes &footnotes)
    {
        replace(DocumentStructure::footnoteReference(), [&](const Match &match) {
            const QString reference = isEscaped(match, m_text) ? QString() : footnotes.reference(match.text(1));
            return reference.isEmpty() ? match.text().toString() : m_spans.finishedLink(reference, match.text());
        });
    }

    void images()
    {
        replace(MarkdownRegex::link(), [this](const Match &match) -> QString {
            // A picture may be a link's text: "[![label](picture)](address)".
            const QStringView whole = match.text();
            const qsizetype start = whole.indexOf(u"![");
            const qsizetype labelEnd = match.group(2)->end() - match.range().location;
            if (start < 0 || start + 2 > labelEnd || isEscaped(match, m_text))
                return whole.toString();
            return whole.first(start) % image(match.text(3), whole.sliced(start + 2, labelEnd - start - 2), whole.sliced(start));
        });
    }

    void links()
    {
        replace(MarkdownRegex::labelledLink(), [this](const Match &match) {
            const QString address = HtmlInline::linkAttribute(written(match.text(3)));
            if (!match.text(1).isEmpty() || match.text(2).isEmpty() || address.isEmpty() || isEscaped(match, m_text))
                return match.text().toString();
            // An address in a link's text is no link of its own.
            const QString label = match.text(2).toString().replace(u"://"_s, m_spans.finished(u"://"_s, u"://"));
            return m_spans.around(u"a"_s, address, label);
        });
    }

    void addresses()
    {
        replace(InlineSyntax::angleLinkRegex(), [this](const Match &match) {
            const QString address = escaped(m_spans.source(match.text(1)));
            return isEscaped(match, m_text) ? match.text().toString() : m_spans.finishedLink(u"<a href=\"" % address % u"\">" % address % u"</a>", match.text());
        });
        replace(MarkdownRegex::autolink(), [this](const Match &match) {
            const qsizetype start = match.range().location;
            if (start > 0 && QStringView(u"<>=;&").contains(m_text[start - 1]))
                return match.text().toString();
            const QString address = escaped(match.text());
            return m_spans.finishedLink(u"<a href=\"" % address % u"\">" % address % u"</a>", match.text());
        });
    }

    void wikiLinks()
    {
        replace(MarkdownRegex::imageToken(), [this](const Match &match) -> QString {
            if (!match.group(1) || isEscaped(match, m_text))
                return match.text().toString();
            if (match.text().startsWith(u'!'))
                return isCollectedMedia(match.text(1)) || isNoPicture(match.text(1)) ? image(match.text(1), match.text(2), match.text()) : match.text().toString();
            // A note's name is no markup.
            const QString name = match.text(1).toString();
            return m_spans.around(u"span"_s, u" class=\"wikilink\""_s,
                                  match.text(2).isEmpty() ? m_spans.finished(m_spans.html(name), name) : match.text(2).toString());
        });
    }

    void tags()
    {
        replace(MarkdownRegex::tag(), [this](const Match &match) {
            return m_spans.finished(u"<span class=\"tag\">" % escaped(match.text()) % u"</span>", match.text());
        });
    }

    template<typename Expression>
    void style(const Expression &expression, const QString &element, int contentGroup = 1)
    {
        replace(expression, [&](const Match &match) { return m_spans.around(element, match.text(contentGroup)); });
    }

    QString html() const { return m_spans.html(withoutBackslashes(m_text)); }

private:
    QString image(QStringView target, QStringView label, QStringView source)
    {
        const QString html = HtmlInline::image(written(target), written(label));
        if (html.isEmpty())
            return source.toString();
        return html.startsWith(u"<a") ? m_spans.finishedLink(html, source) : m_spans.finished(html, source);
    }

    template<typename Expression, typename Replacement>
    void replace(const Expression &expression, const Replacement &replacement)
    {
        m_text = expression.replace(m_text, replacement);
    }

    /// What a tag's attribute says.
    QString written(QStringView text) const { return withoutBackslashes(m_spans.source(text)); }

    QString m_text;
    HtmlSpans m_spans;
};

} // namespace

QString HtmlInline::html(QStringView markdown, HtmlFootnotes *footnotes)
{
    const auto mayBeMarkup = [](QChar unit) { return QStringView(u"`[#*_~=\\:&").contains(unit); };
    if (std::ranges::none_of(markdown, mayBeMarkup))
        return escaped(markdown);

    Fragment fragment(markdown);
    fragment.code();
    fragment.widths();
    if (footnotes)
        fragment.footnoteReferences(*footnotes);
    fragment.images();
    fragment.links();
    fragment.addresses();
    fragment.wikiLinks();
    fragment.tags();
    fragment.style(MarkdownRegex::bold(), u"strong"_s, 2);
    fragment.style(MarkdownRegex::italicStar(), u"em"_s);
    fragment.style(MarkdownRegex::italicUnderscore(), u"em"_s);
    fragment.style(MarkdownRegex::strike(), u"del"_s);
    fragment.style(MarkdownRegex::highlight(), u"mark"_s);
    fragment.style(MarkdownRegex::boldAcrossLines(), u"strong"_s);
    fragment.style(MarkdownRegex::strikeAcrossLines(), u"del"_s);
    fragment.style(MarkdownRegex::highlightAcrossLines(), u"mark"_s);
    return fragment.html();
}

QString HtmlInline::image(const QString &target, const QString &label, const QString &attributes)
{
    // A picture may be written into its address.
    if (WebAddress::runs(target) && !target.startsWith(u"data:image/", Qt::CaseInsensitive))
        return {};
    if (isNoPicture(target)) {
        const QString path = LinkPath::decoded(target).value_or(target);
        const QString name = label.isEmpty() ? path.sliced(path.lastIndexOf(u'/') + 1) : label;
        return u"<a" % linkAttribute(target) % u'>' % escaped(name) % u"</a>";
    }
    return u"<img src=\"" % escaped(target) % u"\" alt=\"" % escaped(label) % u'"' % attributes % u'>';
}

QString HtmlInline::linkAttribute(const QString &target)
{
    return WebAddress::runs(target) ? QString() : u" href=\"" % escaped(target) % u'"';
}
