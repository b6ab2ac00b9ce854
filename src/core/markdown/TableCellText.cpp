/*
 * Turns the Markdown of a table cell into text to show, cuts parts out of it by way of its
 * letters, and makes typed text fit into a cell.
 */
#include "core/markdown/TableCellText.h"

#include "base/Trim.h"
#include "core/markdown/LetterEdits.h"
#include "core/markdown/MarkdownText.h"

using namespace Qt::StringLiterals;

QString TableCellText::part(QStringView cell, TextRange part)
{
    return part.length == cell.size() ? cell.toString() : LetterEdits::cutOut(Letters::read(cell, {0, cell.size()}, {}), part);
}

QString TableCellText::without(QStringView cell, TextRange part)
{
    Letters line = Letters::read(cell, {0, cell.size()}, {});
    std::erase_if(line.letters, [part](const Letters::Letter &letter) { return part.contains(letter.place); });
    // If the remaining letters can't be written as they are, the text comes from `asMeant`
    // instead.
    const auto written = LetterMarks::written(line);
    return written ? written->text : LetterMarks::asMeant(line).text;
}

QString TableCellText::display(const QString &source)
{
    return MarkdownText::plain(source, false).replace(u"\\|"_s, u"|"_s);
}

QString TableCellText::escape(QStringView text)
{
    QString result;
    result.reserve(text.size());
    bool isEscaped = false; // by an odd run of backslashes
    for (const QChar unit : text) {
        // In `a\|b` the pipe has its backslash already. In `a\\|b` the two backslashes are a pair,
        // so the pipe gets one of its own.
        if (unit == u'|' && !isEscaped)
            result += u'\\';
        result += unit;
        isEscaped = unit == u'\\' && !isEscaped;
    }
    return result;
}

QString TableCellText::onOneLine(QStringView text)
{
    QString result;
    result.reserve(text.size());
    for (qsizetype at = 0; at < text.size(); ++at) {
        // Skips the first half of the pair, so that it gives one space and not two.
        if (text.sliced(at).startsWith(u"\r\n"))
            ++at;
        result += Trim::isNewline(text[at].unicode()) ? u' ' : text[at];
    }
    return result;
}
