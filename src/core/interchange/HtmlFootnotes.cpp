#include "core/interchange/HtmlFootnotes.h"

#include "base/Trim.h"
#include "core/interchange/HtmlInline.h"
#include "core/interchange/HtmlText.h"
#include "core/markdown/FencedCode.h"
#include "core/markdown/FootnoteEditing.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool continuesFootnote(QStringView line)
{
    return (line.startsWith(u"    ") || line.startsWith(u'\t')) && !Trim::blanks(line).isEmpty();
}

} // namespace

HtmlFootnotes::HtmlFootnotes(QList<QStringView> &lines)
{
    QList<QStringView> remaining;
    FencedCode code;
    for (qsizetype index = 0; index < lines.size(); ++index) {
        const QStringView line = lines[index];
        const bool isCode = code.read(line).type != FencedCode::Line::Text;
        const auto definition = isCode ? std::nullopt : FootnoteEditing::definition().firstMatch(line);
        if (!definition) {
            remaining.append(line);
            continue;
        }
        QString text = line.sliced(definition->range().end()).toString();
        while (index + 1 < lines.size() && continuesFootnote(lines[index + 1]))
            text += u'\n' % Trim::blanks(lines[++index]);
        // Of two with the same name the first holds.
        if (const QString name = definition->text(1).toString(); !m_indexes.contains(name)) {
            m_indexes.insert(name, m_footnotes.size());
            m_footnotes.append({text});
        }
    }
    lines = remaining;
}

QString HtmlFootnotes::reference(QStringView name)
{
    const auto index = m_indexes.constFind(name.toString());
    if (index == m_indexes.cend())
        return {};
    Footnote &footnote = m_footnotes[*index];
    const bool isFirst = footnote.number == 0;
    if (isFirst)
        footnote.number = ++m_referenced;
    const QString number = QString::number(footnote.number);
    return u"<sup class=\"footnote-ref\"><a href=\"#fn-" % number % u'"' % (isFirst ? u" id=\"fnref-" % number % u'"' : QString())
        % u'>' % number % u"</a></sup>";
}

QString HtmlFootnotes::section() const
{
    if (m_footnotes.isEmpty())
        return {};
    QList<Footnote> ordered = m_footnotes;
    std::ranges::stable_sort(ordered, {}, [this](const Footnote &footnote) { return footnote.number ? footnote.number : m_referenced + 1; });

    QString html = u"<section class=\"footnotes\">\n<ol" % HtmlText::directionAround(ordered.first().text) % u">\n";
    int place = 0;
    for (const Footnote &footnote : std::as_const(ordered)) {
        const QString number = QString::number(++place);
        html += u"<li id=\"fn-" % number % u'"' % HtmlText::direction(footnote.text) % u'>' % HtmlInline::html(footnote.text, nullptr).replace(u'\n', u"<br>\n"_s);
        if (footnote.number)
            html += u" <a href=\"#fnref-" % number % u"\" class=\"footnote-back\">↩︎</a>";
        html += u"</li>\n";
    }
    return html % u"</ol>\n</section>";
}
