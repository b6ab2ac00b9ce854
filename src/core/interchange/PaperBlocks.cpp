#include "core/interchange/PaperBlocks.h"

#include "core/markdown/MarkdownTable.h"

#include <QStringBuilder>

#include <algorithm>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype lettersInLine = 80;

} // namespace

PaperBlock PaperBlocks::whole(const QString &html, const QList<QStringView> &lines, PaperBlock::Kind kind)
{
    constexpr qsizetype halfPage = 20;
    qsizetype count = 0;
    for (const QStringView line : lines)
        count += 1 + line.size() / lettersInLine;
    if (count <= halfPage)
        return {kind, html};
    return {kind == PaperBlock::Table ? PaperBlock::LongTable : PaperBlock::Text, u"<div class=\"long\">\n" % html % u"\n</div>"};
}

QString PaperBlocks::joined(const QList<PaperBlock> &blocks)
{
    QStringList parts;
    for (qsizetype at = 0; at < blocks.size();) {
        const auto is = [&blocks](qsizetype at, std::initializer_list<PaperBlock::Kind> kinds) {
            return at < blocks.size() && std::ranges::find(kinds, blocks[at].kind) != kinds.end();
        };
        const qsizetype first = at;
        while (is(at, {PaperBlock::Heading}))
            ++at;
        const bool isNamed = is(at, {PaperBlock::Line}) && is(at + 1, {PaperBlock::Figure, PaperBlock::Table, PaperBlock::LongTable});
        at += isNamed;
        if (at == first || is(at, {PaperBlock::Whole, PaperBlock::Figure, PaperBlock::Table}))
            ++at;
        QStringList together;
        for (const PaperBlock &block : blocks.sliced(first, at - first))
            together += block.html;
        parts += together.size() > 1 || isNamed ? u"<div class=\"together\">\n" % together.join(u'\n') % u"\n</div>" : together.first();
    }
    return parts.join(u'\n');
}

QString PaperBlocks::pictureClass(qsizetype count)
{
    constexpr qsizetype few = 3;
    return count <= few ? u" class=\"figure\""_s : u" class=\"figures\""_s;
}

QString PaperBlocks::columns(const MarkdownTable &table)
{
    constexpr qsizetype least = 3, most = 20, padding = 4;
    QList<qsizetype> widths(table.aligns.size(), least); ///< in letters of the longest word
    for (const QStringList &row : table.rows) {
        for (qsizetype column = 0; column < widths.size(); ++column) {
            qsizetype word = 0;
            for (const QChar unit : row[column]) {
                word = unit.isSpace() || unit.unicode() >= 0x2E80 ? 0 : word + 1; // kanji go on in the next line anywhere
                widths[column] = std::clamp(word, widths[column], most);
            }
        }
    }
    const double whole = std::accumulate(widths.begin(), widths.end(), double(widths.size() * padding));
    if (whole <= lettersInLine)
        return u">"_s;
    QString columns;
    for (const qsizetype width : std::as_const(widths))
        columns += u"<col style=\"width:%1%\">"_s.arg(100 * double(width + padding) / whole, 0, 'f', 1);
    return u" class=\"wide\"><colgroup>" % columns % u"</colgroup>";
}
