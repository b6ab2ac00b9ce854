#include "core/markdown/TableCellText.h"

#include "base/Trim.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/InlineMarks.h"
#include "core/markdown/MarkdownText.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// A cell's letters that are in a part of it, or that aren't. The marks of a link go with the last letter that they enclose.
QString lettersOf(QStringView cell, TextRange part, bool inside)
{
    QList<TextRange> halfMarks;
    for (const InlineSpan &span : InlineAnalyzer::spans(cell, {0, cell.size()}, true)) {
        if ((InlineMarks::isStyle(span.kind) && span.kind != InlineSpan::Kind::Code) || !span.range.intersects(part))
            continue;
        if (part.contains(TextRange::between(span.open.end(), span.close.location)))
            part = part.united(span.range);
        else
            halfMarks << span.open << span.close;
    }
    InlineLine line = InlineLine::emphasis(cell, true);
    std::erase_if(line.units, [&](const InlineLine::Unit &unit) {
        const bool isHalf = std::ranges::any_of(halfMarks, [&unit](TextRange mark) { return mark.contains(unit.offset); });
        return inside != (part.contains(unit.offset) && !isHalf);
    });
    if (const auto written = line.written())
        return written->text;
    QString plain;
    for (const InlineLine::Unit &unit : line.units)
        plain += QChar(unit.character);
    return plain;
}

} // namespace

QString TableCellText::part(QStringView cell, TextRange part)
{
    return part.length == cell.size() ? cell.toString() : lettersOf(cell, part, true);
}

QString TableCellText::without(QStringView cell, TextRange part)
{
    return part.isEmpty() ? cell.toString() : lettersOf(cell, part, false);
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
        if (text.sliced(at).startsWith(u"\r\n"))
            ++at;
        result += Trim::isNewline(text[at].unicode()) ? u' ' : text[at];
    }
    return result;
}
