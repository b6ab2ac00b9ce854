/*
 * Prepares the HTML of a note for paper by estimating widths and lengths in letters, without any
 * real layout. Blocks that are short enough to stay in one piece come from `whole`, and `joined`
 * then groups the finished blocks with the headings and names above them. Tables take another
 * path: `fitted` measures the words of the cells, chooses a print size, and changes the cells in
 * place before it answers the rest of the table's tag. The functions that take a page rewrite
 * finished HTML with patterns. Nothing is kept between calls but the compiled patterns.
 */
#include "core/interchange/PaperBlocks.h"

#include "base/Pattern.h"
#include "core/interchange/HtmlText.h"

#include <QStringBuilder>

#include <algorithm>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype lettersInLine = 80;
constexpr qsizetype lettersInTable = 70; ///< in the widest fonts that are usual
constexpr qsizetype usualWord = 20;      ///< is that long at most

/// Finds tags, and what can't go on in the next line by itself. Kanji can, and so can Thai.
const Pattern &words()
{
    // A reference such as "&amp;" is taken as a unit, so that it is neither cut in two nor counted
    // by its written length.
    static const Pattern pattern(uR"(<[^>]*>|(?:[^\s<&\x{2E80}-\x{10FFFF}\p{lb=SA}]|&[a-z]+;)+)");
    return pattern;
}

/// 0 for a tag.
qsizetype letters(const Pattern::Match &word) { return word.text().startsWith(u'<') ? 0 : HtmlText::decoded(word.text()).size(); }

/// How long they are, column by column.
QList<qsizetype> longestWords(const QList<QStringList> &cells)
{
    constexpr qsizetype twoKanji = 4;
    // The first row decides how many columns there are: `cells` must not be empty, and no later
    // row may be shorter.
    QList<qsizetype> longest(cells.first().size(), twoKanji);
    for (const QStringList &row : cells) {
        for (qsizetype column = 0; column < longest.size(); ++column) {
            words().forEach(row[column], [&](const Pattern::Match &word) {
                // The lower bound is the longest word so far, so the value only grows; a word of
                // 90 letters counts as 70. As it can't pass 70, the bounds of the clamp stay in
                // order.
                longest[column] = std::clamp(letters(word), longest[column], lettersInTable);
                return true;
            });
        }
    }
    return longest;
}

/// The room that columns take when longer words break.
qsizetype needed(const QList<qsizetype> &longest, qsizetype most)
{
    constexpr qsizetype edges = 3;
    // With `most` 20, columns of 4 and 30 letters need 4 + 3 + 20 + 3 = 30.
    return std::accumulate(longest.begin(), longest.end(), qsizetype(0), [most](qsizetype sum, qsizetype word) { return sum + std::min(word, most) + edges; });
}

bool isKanji(QChar unit) { return unit >= u'\u2E80'; } // or as wide

/// Kanji go on in the next line anywhere: beside long texts, a column of short names would be one kanji wide. Such names
/// stay on one line where there is room.
void keepNames(QList<QStringList> &cells, QList<qsizetype> &longest)
{
    static const Pattern tag(uR"(<[^>]*>)");
    QList<qsizetype> withNames = longest;
    QList<qsizetype> onOneLine;
    for (qsizetype column = 0; column < longest.size(); ++column) {
        qsizetype widest = 0;
        bool hasKanji = false;
        for (const QStringList &row : std::as_const(cells)) {
            const QString text = HtmlText::decoded(tag.replace(row[column], [](const Pattern::Match &) { return QString(); }));
            const qsizetype kanji = std::ranges::count_if(text, isKanji);
            // Kanji are twice as wide as Latin letters: "東京 A" has 4 units, 2 of them kanji, and
            // so counts as 6.
            widest = std::max(widest, text.size() + kanji);
            hasKanji |= kanji > 0;
        }
        onOneLine += widest;
        if (hasKanji && widest <= usualWord)
            withNames[column] = std::max(withNames[column], widest);
    }
    const bool hasRoom = needed(onOneLine, lettersInTable) <= lettersInTable; // for everything
    // Nothing is to be done where all cells fit on one line anyway, nor where names kept whole
    // leave too little room even when the other words break after 20 letters.
    if (hasRoom || needed(withNames, usualWord) > lettersInTable)
        return;
    for (QStringList &row : cells) {
        for (qsizetype column = 0; column < longest.size(); ++column) {
            if (withNames[column] > longest[column])
                row[column] = u"<span class=\"name\">" % row[column] % u"</span>";
        }
    }
    // `fitted` has to reckon with the names at full width, now that they can't wrap.
    longest = withNames;
}

/// With places where words that are longer may break.
QString withBreaks(const QString &cell, qsizetype most)
{
    return words().replace(cell, [most](const Pattern::Match &word) -> QString {
        if (letters(word) <= most)
            return word.text().toString();
        QString parts;
        qsizetype length = 0;
        bool isInReference = false; // "&amp;" is one letter
        for (const QChar unit : word.text()) {
            // Pieces are 20 letters long, or `most` if that is less: a word of 45 gets breaks
            // behind the 20th and the 40th. A combining mark never begins a piece, as it belongs
            // to the letter before it.
            if (!isInReference && length++ >= std::min(most, usualWord) && !unit.isMark()) {
                parts += u"<wbr>";
                length = 1;
            }
            isInReference = unit == u'&' || (isInReference && unit != u';');
            parts += unit;
        }
        return parts;
    });
}

} // namespace

PaperBlock PaperBlocks::whole(const QString &html, const QList<QStringView> &lines, PaperBlock::Kind kind)
{
    constexpr qsizetype halfPage = 20;
    qsizetype count = 0;
    // A line of 200 letters wraps and counts as 1 + 2 = 3; an empty one still counts as 1.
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
        // A short line is a name only directly above a figure or table; before other text it is a
        // block like others.
        const bool isNamed = is(at, {PaperBlock::Line}) && is(at + 1, {PaperBlock::Figure, PaperBlock::Table, PaperBlock::LongTable});
        at += isNamed;
        // Without a heading or name, one block is taken whatever its kind, which also makes sure
        // that the loop moves on. A long table isn't pulled in: its heading and name form a group,
        // and the table follows by itself.
        if (at == first || is(at, {PaperBlock::Whole, PaperBlock::Figure, PaperBlock::Table}))
            ++at;
        QStringList together;
        for (const PaperBlock &block : blocks.sliced(first, at - first))
            together += block.html;
        parts += together.size() > 1 || isNamed ? u"<div class=\"together\">\n" % together.join(u'\n') % u"\n</div>" : together.first();
    }
    return parts.join(u'\n');
}

QString PaperBlocks::withNamesAbove(const QString &page)
{
    // What a note says holds no brackets, so these are tags.
    static const Pattern figures(uR"~((<p class="figures"[^>]*>)(?!<img )((?:[^<]++|<(?!/p>))++))~");
    // The picture has to be alone on its line. The break behind it is only looked at, not
    // consumed, so the next name can begin right after it.
    static const Pattern named(uR"~((?<![^\n])(?!<img )[^\n]{1,200}<br>\n<img [^>]*>(?=<br>\n|$))~");
    return figures.replace(page, [](const Pattern::Match &match) -> QString {
        const QStringView lines = match.text(2);
        if (!lines.sliced(lines.lastIndexOf(u'\n') + 1).startsWith(u"<img "))
            return match.text().toString(); // names may stand below
        return match.text(1) % named.replace(lines, [](const Pattern::Match &picture) -> QString { return u"<span class=\"named\">" % picture.text() % u"</span>"; });
    });
}

QString PaperBlocks::withBlanksInTasks(const QString &page)
{
    // The blank behind the box is outside the group, so the replacement drops it.
    static const Pattern task(uR"~(<li class="(task"[^>]*><input [^>]*>) )~");
    return task.replace(page, [](const Pattern::Match &match) -> QString { return u"<li class=\"typed " % match.text(1); });
}

QString PaperBlocks::emptyLines(qsizetype count) { return u"\n<div class=\"empty\" style=\"--lines:%1\"></div>"_s.arg(count); }

QString PaperBlocks::fitted(QList<QStringList> &cells)
{
    constexpr double smallest = 0.6;
    QList<qsizetype> longest = longestWords(cells);
    keepNames(cells, longest);
    // Words over 20 letters count as 20 here, since they can break: a need of 100 gives 70 / 100 =
    // 0.7, and print never gets smaller than 0.6.
    const double size = std::clamp(double(lettersInTable) / double(needed(longest, usualWord)), smallest, 1.0);
    qsizetype most = lettersInTable;
    // Looks for the longest words that can stay whole at this size. Two columns with words of 40
    // need 46 at most 20, so the size is 1; `most` then sinks to 32, as 2 * 32 + 6 = 70, and both
    // words break.
    while (most > 0 && double(needed(longest, most)) * size > double(lettersInTable))
        --most;
    // Even words of one letter are too wide, which takes 30 columns or more: 30 * (1 + 3) * 0.6 =
    // 72. The cells stay without breaks then.
    if (most == 0)
        return u" class=\"even\">"_s;
    for (QStringList &row : cells) {
        for (QString &cell : row)
            cell = withBreaks(cell, most);
    }
    return size == 1 ? u">"_s : u" class=\"wide\" style=\"--size:%1em\">"_s.arg(size, 0, 'f', 2);
}
