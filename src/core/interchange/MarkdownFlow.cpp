/*
 * Builds Markdown line by line, keeping beside each line a plain form for table cells. Text
 * gathers in line() and counts only once endLine has been called; the results and the copying of
 * one flow into another see finished lines only. Prefix, indentation and quote depth are applied
 * when a line is ended. separate() merely sets a flag that the next add() uses up.
 */
#include "core/interchange/MarkdownFlow.h"

#include "base/Trim.h"
#include "core/interchange/WholeLineBold.h"
#include "core/markdown/FencedCode.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString withoutSpacesAround(const QString &text)
{
    const auto isSpace = [](QChar unit) { return unit == u' '; };
    const auto start = std::ranges::find_if_not(text, isSpace);
    // The search from the end stops at `start`, so a text of nothing but spaces gives an empty
    // one.
    const auto end = std::find_if_not(text.rbegin(), std::make_reverse_iterator(start), isSpace).base();
    return QString(start, end - start);
}

/// Whether the line has nothing but the marks of quotes.
bool isBlank(const MarkdownFlow::Line &line)
{
    return std::ranges::all_of(line.markdown, [](QChar unit) { return unit == u'>' || unit == u' '; });
}

// Two quotes give "> >": the space at the end is cut off.
QString blankLine(int quotes) { return quotes == 0 ? QString() : u"> "_s.repeated(quotes).chopped(1); }

} // namespace

void MarkdownFlow::endLine()
{
    QString text = withoutSpacesAround(m_line.markdown());
    // Must be asked before the line is reset.
    const bool hasStyle = m_line.hasStyle();
    m_line = {};
    if (text.isEmpty()) {
        // A waiting prefix is kept for the next line that has text, so an empty line directly
        // after a list marker doesn't separate the two.
        if (m_prefix.isEmpty())
            addBlankLine();
        return;
    }
    // A heading is bold by itself.
    m_hasBlocks |= isHeading();
    if (isHeading() || (m_unboldsParagraphs && m_prefix.isEmpty() && m_quotes == 0))
        text = withoutWholeLineBold(text);
    m_hasMarkup |= hasStyle || !m_prefix.isEmpty() || m_quotes > 0;
    // Text that would open a code block gets a backslash before its fence, or the lines after it
    // would turn into code.
    if (const FencedCode::Line read = FencedCode().read(text); read.type == FencedCode::Line::Opens)
        text.insert(read.start, u'\\');
    // A cell has no tasks, but it can tell which are done.
    const qsizetype box = m_prefix.indexOf(u'[');
    // With the prefix "- [x] " and the text "Milk", the line is "- [x] Milk" and its plain form
    // "[x] Milk". With "## " the plain form is the text alone.
    add({quoted((m_prefix.isEmpty() ? m_indentation : m_prefix) + text), box < 0 ? text : m_prefix.sliced(box) + text});
    m_prefix.clear();
}

void MarkdownFlow::addBlankLine()
{
    // More than two in a row say nothing more.
    const qsizetype count = m_lines.size();
    // Nothing blank is added at the very start, and the test for one line keeps the index from
    // falling below zero.
    if (count > 0 && (count == 1 || !isBlank(m_lines[count - 1]) || !isBlank(m_lines[count - 2])))
        append({blankLine(m_quotes), {}});
}

void MarkdownFlow::add(const Line &line)
{
    // The flag is cleared even if no blank line is needed. The blank line takes the smaller of
    // both quote depths: between depths 2 and 1 it is ">", and after leaving all quotes it is
    // empty, so that the quote really ends.
    if (std::exchange(m_isSeparated, false) && !m_lines.isEmpty() && !isBlank(m_lines.last()))
        append({blankLine(std::min(m_quotes, m_quotesOfLast)), {}});
    append(line);
}

void MarkdownFlow::append(const Line &line)
{
    m_lines.append(line);
    m_quotesOfLast = m_quotes;
}

void MarkdownFlow::addMarkup(const QString &markdown, const QString &plain)
{
    add({quoted(markdown), plain});
    m_hasMarkup = true;
    m_hasBlocks = true;
}

void MarkdownFlow::addCode(QStringView code)
{
    // The fence is longer than any run of its own signs in the code.
    qsizetype longest = 2;
    // Code without backticks gets a fence of three; a run of three inside makes it four.
    qsizetype run = 0;
    for (const QChar unit : code) {
        run = unit == u'`' ? run + 1 : 0;
        longest = std::max(longest, run);
    }
    const QString fence(longest + 1, u'`');
    addMarkup(fence);
    for (const QStringView line : code.split(u'\n'))
        addMarkup(line.toString(), line.toString());
    addMarkup(fence);
}

void MarkdownFlow::add(const MarkdownFlow &flow)
{
    // The lines keep their own quote marks and get those of this flow in front.
    for (const Line &line : flow.m_lines)
        add({quoted(line.markdown), line.plain});
    m_hasMarkup |= flow.m_hasMarkup;
    m_hasBlocks |= flow.m_hasBlocks;
}

QString MarkdownFlow::onOneLine() const
{
    QStringList texts;
    for (const Line &line : m_lines) {
        // Fences and blank lines have no plain form and drop out.
        if (!line.plain.isEmpty())
            texts.append(line.plain);
    }
    return Trim::blanksAndNewlines(texts.join(u' ')).toString();
}

QString MarkdownFlow::markdown() const
{
    // Only lines that are wholly empty are cut from both ends; one with a quote mark stays.
    const auto isEmpty = [](const Line &line) { return line.markdown.isEmpty(); };
    const auto start = std::ranges::find_if_not(m_lines, isEmpty);
    const auto end = std::find_if_not(m_lines.rbegin(), std::make_reverse_iterator(start), isEmpty).base();
    QStringList lines;
    std::transform(start, end, std::back_inserter(lines), std::mem_fn(&Line::markdown));
    return lines.join(u'\n');
}
