#include "core/interchange/PaperBlocks.h"

#include "base/Pattern.h"
#include "core/interchange/HtmlText.h"

#include <QStringBuilder>

#include <algorithm>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype picturesOnPage = 3;
constexpr qsizetype lettersInLine = 80;
constexpr qsizetype lettersInTable = 70; ///< in the widest fonts that are usual

/// Finds tags, and what can't go on in the next line by itself. Kanji can.
const Pattern &words()
{
    static const Pattern pattern(uR"(<[^>]*>|(?:[^\s<&\x{2E80}-\x{10FFFF}]|&[a-z]+;)+)");
    return pattern;
}

/// 0 for a tag.
qsizetype letters(const Pattern::Match &word) { return word.text().startsWith(u'<') ? 0 : HtmlText::decoded(word.text()).size(); }

/// How long they are, column by column.
QList<qsizetype> longestWords(const QList<QStringList> &cells)
{
    QList<qsizetype> longest(cells.first().size());
    for (const QStringList &row : cells) {
        for (qsizetype column = 0; column < longest.size(); ++column) {
            words().forEach(row[column], [&](const Pattern::Match &word) {
                longest[column] = std::clamp(letters(word), longest[column], lettersInTable);
                return true;
            });
        }
    }
    return longest;
}

QString withBreaks(const QString &cell, qsizetype longest)
{
    return words().replace(cell, [longest](const Pattern::Match &word) -> QString {
        return letters(word) > longest ? u"<span class=\"breaks\">" % word.text() % u"</span>" : word.text().toString();
    });
}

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

qsizetype PaperBlocks::picturesTogether(qsizetype count) { return count <= picturesOnPage ? count : 2; }

QString PaperBlocks::pictureClass(qsizetype count) { return count <= picturesOnPage ? u" class=\"figure\""_s : u" class=\"figure of-many\""_s; }

QString PaperBlocks::fitted(QList<QStringList> &cells)
{
    constexpr qsizetype padding = 3, least = 10;
    const QList<qsizetype> longest = longestWords(cells);
    const auto room = [&longest](qsizetype shortest, qsizetype most) {
        return std::accumulate(longest.begin(), longest.end(), qsizetype(0), [=](qsizetype sum, qsizetype word) { return sum + std::clamp(word, shortest, most) + padding; });
    };
    qsizetype most = lettersInTable;
    while (most >= least && room(0, most) > lettersInTable)
        --most;
    if (most >= least) {
        for (QStringList &row : cells) {
            for (QString &cell : row)
                cell = withBreaks(cell, most);
        }
        return u">"_s;
    }
    constexpr qsizetype narrowest = 3, widest = 20;
    QString columns;
    for (const qsizetype word : longest)
        columns += u"<col style=\"width:%1%\">"_s.arg(100.0 * double(std::clamp(word, narrowest, widest) + padding) / double(room(narrowest, widest)), 0, 'f', 1);
    return u" class=\"wide\"><colgroup>" % columns % u"</colgroup>";
}
