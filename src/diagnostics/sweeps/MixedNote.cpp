/*
 * Makes random notes out of fixed pieces and describes them, so that two states of a note can be
 * compared. `made` puts numbered words where the pieces have a `%`, and `homes` finds these words
 * again and tells what each stands in. `rules` counts the dividing lines, and `edges` lists caret
 * places around whatever is drawn as one. The last three parse the text anew on each call and
 * share no state.
 */
#include "diagnostics/sweeps/MixedNote.h"

#include "core/markdown/DocumentStructure.h"
#include "core/markdown/TitleLine.h"

#include <QRandomGenerator>
#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = StructureLineKind;

namespace {

// The list must not be empty. What is returned refers into it, so it has to outlive the piece;
// `made` passes static lists.
const QString &oneOf(QRandomGenerator &random, const QStringList &pieces) { return pieces[random.bounded(int(pieces.size()))]; }

DocumentStructure read(const QString &text, Dialect dialect) { return DocumentStructure(text, TitleLine::frontMatterEnd(text), {}, dialect); }

/// What a block says, wherever it stands.
QString bare(QStringView text)
{
    // Works on each line by itself: "> ```" becomes "```", and "  - a" becomes "- a". A block thus
    // compares equal after it was quoted or indented.
    static const QRegularExpression lead(u"^(?:[ \t]*>)*[ \t]*"_s, QRegularExpression::MultilineOption);
    return text.toString().replace(lead, {});
}

QString lineKind(const StructureLine &line)
{
    // Asked first, so that a line of a callout isn't taken for a plain quote.
    if (line.callout)
        return u"コールアウト"_s;
    return line.kind.isListItem() ? u"項目"_s : line.kind.type == Kind::Heading ? u"見出し"_s : line.kind.type == Kind::Quote ? u"引用"_s : u"本文"_s;
}

/// Nothing but a picture or a card stands on the line.
bool isDrawn(QStringView line) { return line.trimmed().startsWith(u"![](") || (line.startsWith(u'[') && line.endsWith(u"\"preview\")")); }

/// The lines that are one with this one.
LineSpan blockOf(const DocumentStructure &structure, qsizetype line)
{
    const StructureLine at = structure.lines[line];
    if (at.table) {
        const TableBlock table = structure.table(*at.table);
        return {table.firstLine, table.lastLine};
    }
    return structure.codeBlockLines(line).value_or(LineSpan{line, line});
}

TextRange rangeOf(const DocumentStructure &structure, LineSpan lines)
{
    return TextRange::between(structure.lines[lines.first].start, structure.lines[lines.last].contentEnd());
}

} // namespace

QString MixedNote::made(QRandomGenerator &random, const QString &picture)
{
    static const QStringList prose{u"%"_s, u"%と**%**"_s, u"- %"_s, u"- %\n- %"_s, u"1. %\n2. %"_s, u"- [ ] %"_s, u"- %\n  - %"_s, u"> %"_s, u"> %\n> %"_s, u"> [!NOTE]\n> %"_s,
                                   u"## %"_s, u"%\n%"_s};
    static const QStringList blocks{u"```sh\n%\n```"_s, u"```\n%\n\n%\n```"_s, u"~~~\n%\n~~~"_s, u"- %\n  ```\n  %\n  ```"_s, u"> ```\n> %\n> ```"_s, u"| % | % |\n| --- | --- |\n| % | % |"_s,
                                    u"---"_s, u"![](図)"_s, u"![](図) ![](図)"_s, u"[%](https://example.com/page \"preview\")"_s};
    QString text = u"# %\n"_s;
    bool wasBlock = false, wasMarked = false;
    // Four to seven pieces follow the title, about three in five of them blocks.
    for (int count = 4 + random.bounded(4); count > 0; --count) {
        const bool isBlock = random.bounded(5) < 3;
        const QString &piece = oneOf(random, isBlock ? blocks : prose);
        // Right below each other, tables and texts would be one, and so would quotes.
        const bool isMarked = piece.startsWith(u'|') || piece.startsWith(u'>');
        // Two pieces of prose are kept apart by an empty line, or they could become one paragraph.
        // The coin is tossed only when the other conditions hold, so reordering them would give
        // other notes for the same seed.
        const bool standsClose = (isBlock || wasBlock) && !isMarked && !wasMarked && random.bounded(2);
        text += (standsClose ? QString() : u"\n"_s) + piece + u'\n';
        wasBlock = isBlock;
        wasMarked = isMarked;
    }
    // Two times out of three the note ends without a line break, right at its last piece.
    if (random.bounded(3))
        text.chop(1);
    text.replace(u"図"_s, picture);
    // Numbers rise in the order of the text: 語1。, 語2。 and so on. The closing 。 keeps the first
    // from being found inside 語12。 too. The picture is already in place, so a `%` in its name
    // would be numbered as well.
    for (int number = 1; text.contains(u'%'); ++number)
        text.replace(text.indexOf(u'%'), 1, u"語%1。"_s.arg(number));
    return text;
}

QHash<QString, MixedNote::Home> MixedNote::homes(const QString &text, Dialect dialect)
{
    static const QRegularExpression word(u"語\\d+。"_s);
    const DocumentStructure structure = read(text, dialect);
    QHash<QString, Home> homes;
    for (auto words = word.globalMatch(text); words.hasNext();) {
        const QRegularExpressionMatch found = words.next();
        const qsizetype index = structure.lineIndex(found.capturedStart());
        const StructureLine line = structure.lines[index];
        const TextRange block = rangeOf(structure, blockOf(structure, index));
        const QStringView content = QStringView(text).sliced(block.location, block.length);
        const Home::Kind kind = line.codeBlock ? Home::Kind::Code : line.table ? Home::Kind::Table : isDrawn(content) ? Home::Kind::Drawn : Home::Kind::Text;
        // A word in a table or in code stands for the whole block, with its bare content. For "-
        // 語3。" only the kind 項目 is kept, so the words around it may change without making a
        // difference here.
        homes[found.captured()] = {kind, kind == Home::Kind::Text ? lineKind(line) : bare(content), block};
    }
    return homes;
}

qsizetype MixedNote::rules(const QString &text, Dialect dialect)
{
    const DocumentStructure structure = read(text, dialect);
    return std::ranges::count_if(structure.lines, [](const StructureLine &line) { return line.kind.type == Kind::Rule; });
}

QList<qsizetype> MixedNote::edges(const QString &text, Dialect dialect)
{
    const DocumentStructure structure = read(text, dialect);
    QList<qsizetype> places;
    for (qsizetype index = 0; index < structure.lines.size(); ++index) {
        const StructureLine line = structure.lines[index];
        const bool isOne = line.codeBlock || line.table || line.kind.type == Kind::Rule || isDrawn(QStringView(text).sliced(line.start, line.contentLength));
        if (!isOne)
            continue;
        const LineSpan block = blockOf(structure, index);
        for (qsizetype at = std::max<qsizetype>(1, block.first - 1); at <= std::min(block.last + 1, structure.lines.size() - 1); ++at)
            places += {structure.lines[at].start, structure.lines[at].start + structure.lines[at].kind.marker, structure.lines[at].contentEnd()};
        // Goes on behind the block, which would otherwise be gone through once for each of its
        // lines.
        index = block.last;
    }
    // `unique` drops only neighbours that are equal, hence the sorting. Doubles are common: a line
    // without a marker gives its start twice, and blocks close together share lines.
    std::ranges::sort(places);
    places.erase(std::ranges::unique(places).begin(), places.end());
    return places;
}
