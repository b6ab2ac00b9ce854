/*
 * Finds fenced code blocks and writes them as HTML. The constructor reads each line once, so
 * m_read has the same indexes as m_lines, whose list must outlive this object; html() needs a line
 * for which beginsAt() is true.
 */
#include "core/interchange/HtmlCode.h"

#include "base/Trim.h"
#include "core/interchange/HtmlText.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

HtmlCode::HtmlCode(const QList<QStringView> &lines)
    : m_lines(lines)
{
    FencedCode code;
    m_read.reserve(lines.size());
    for (const QStringView line : lines)
        m_read.append(code.read(line));
}

bool HtmlCode::beginsAt(qsizetype line) const
{
    return m_read[line].type == FencedCode::Line::Opens && !m_read[line].isQuoted;
}

QString HtmlCode::html(qsizetype &line) const
{
    const QStringView info = Trim::blanks(m_lines[line].sliced(m_read[line].info));
    const QStringView language = info.first(std::ranges::find_if(info, [](QChar unit) { return unit.isSpace(); }) - info.begin());
    const qsizetype indent = m_read[line].start;
    QString code;
    while (++line < m_lines.size() && m_read[line].type == FencedCode::Line::Code) {
        const QStringView text = m_lines[line];
        // Takes away no more than the opening line's start: at 2, a line with 4 blanks keeps 2.
        code += text.sliced(std::min(indent, Trim::leadingSpacesAndTabs(text).size())) % u'\n';
    }
    // A block that is never closed has no closing line to skip.
    line += line < m_lines.size() && m_read[line].type == FencedCode::Line::Closes;
    code.chop(1);
    return u"<pre><code" % (language.isEmpty() ? QString() : u" class=\"language-" % HtmlText::escaped(language) % u'"') % u'>'
        % HtmlText::escaped(code) % u"</code></pre>";
}
