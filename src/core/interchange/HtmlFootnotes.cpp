/*
 * Takes the footnotes out of a note's lines and writes them as a list, numbered by their first
 * reference. The constructor must run first, as it removes the definitions from the lines that
 * become the text. Writing the text calls reference(), which gives out the numbers, and section()
 * comes last, since it starts from those that have one. The lines are views, so the note's text
 * must outlive this object.
 */
#include "core/interchange/HtmlFootnotes.h"

#include "base/Trim.h"
#include "core/interchange/HtmlBlocks.h"
#include "core/interchange/HtmlInline.h"
#include "core/interchange/HtmlList.h"
#include "core/interchange/HtmlText.h"
#include "core/markdown/FootnoteEditing.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

HtmlFootnotes::HtmlFootnotes(QList<QStringView> &lines)
{
    QList<QStringView> remaining;
    qsizetype next = 0;
    for (const FootnoteEditing::Note &note : FootnoteEditing::notes(lines)) {
        remaining += lines.sliced(next, note.lines.first - next);
        next = note.lines.last + 1;
        // Of two with the same name the first holds.
        if (m_indexes.contains(note.name))
            continue;
        m_indexes.insert(note.name, m_footnotes.size());
        m_footnotes.append({lines.sliced(note.lines.first, next - note.lines.first)});
        QStringView &text = m_footnotes.last().lines.first();
        text = text.sliced(FootnoteEditing::definition().firstMatch(text)->range().end());
    }
    lines = remaining + lines.sliced(next);
}

QString HtmlFootnotes::reference(QStringView name)
{
    const auto index = m_indexes.constFind(name.toString());
    if (index == m_indexes.cend())
        return {};
    Footnote &footnote = m_footnotes[*index];
    // Only the first mark gets the id, because ids must be unique in a page and the way back leads
    // to one place.
    const bool isFirst = footnote.number == 0;
    if (isFirst)
        footnote.number = ++m_referenced;
    const QString number = QString::number(footnote.number);
    return u"<sup class=\"footnote-ref\"><a href=\"#fn-" % number % u'"' % (isFirst ? u" id=\"fnref-" % number % u'"' : QString())
        % u'>' % number % u"</a></sup>";
}

/// The first paragraph, which stands beside the number, and what follows it.
QString HtmlFootnotes::content(const QList<QStringView> &lines)
{
    const auto isBlank = [](QStringView line) { return Trim::blanks(line).isEmpty(); };
    QString text = lines.first().toString();
    qsizetype line = 1;
    for (; line < lines.size() && !isBlank(lines[line]); ++line)
        text += u'\n' % HtmlText::line(lines[line]);
    const QString first = HtmlInline::html(text, this).replace(u'\n', u"<br>\n"_s);
    if (line == lines.size())
        return first;
    QList<QStringView> further = lines.sliced(line);
    // One tab or up to four blanks go; of six blanks two stay, which keeps the indents within the
    // footnote.
    for (QStringView &indented : further)
        indented = indented.sliced(indented.startsWith(u'\t') ? 1 : std::min<qsizetype>(4, Trim::leadingSpacesAndTabs(indented).size()));
    return u"<p>" % first % u"</p>\n" % HtmlBlocks::html(further, *this);
}

QString HtmlFootnotes::section()
{
    if (m_referenced == 0)
        return {};
    // A footnote may refer to others.
    for (bool isNew = true; std::exchange(isNew, false);) {
        for (Footnote &footnote : m_footnotes) {
            // Writing a footnote may number one that was passed already, hence another round. Each
            // is written once, so two that refer to each other come to an end.
            if (footnote.number > 0 && !footnote.html) {
                footnote.html = content(footnote.lines);
                isNew = true;
            }
        }
    }
    QList<Footnote> shown = m_footnotes;
    shown.removeIf([](const Footnote &footnote) { return footnote.number == 0; });
    std::ranges::sort(shown, {}, &Footnote::number);

    QString html = u"<section class=\"footnotes\">\n<ol" % HtmlText::directionAround(shown.first().lines.first()) % HtmlList::roomForNumber(m_referenced) % u">\n";
    for (const Footnote &footnote : std::as_const(shown)) {
        const QString number = QString::number(footnote.number);
        const QString back = u" <a href=\"#fnref-" % number % u"\" class=\"footnote-back\">↩︎</a>";
        // The closing tag's 4 characters are cut off and set again behind the arrow, which thus
        // stands within the last paragraph.
        const bool endsParagraph = footnote.html->endsWith(u"</p>");
        html += u"<li id=\"fn-" % number % u'"' % HtmlText::direction(footnote.lines.first()) % u'>'
            % footnote.html->chopped(endsParagraph ? 4 : 0) % back % (endsParagraph ? u"</p>"_s : QString()) % u"</li>\n";
    }
    return html % u"</ol>\n</section>";
}
