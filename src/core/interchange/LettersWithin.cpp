/*
 * Gathers what each letter of a line is meant to be, piece by piece, and compares that with how
 * Markdown would read the finished line. The pieces must be added in the order in which they stand
 * there, since their letters are simply appended. keptIn then rewrites the line only if the two
 * readings differ.
 */
#include "core/interchange/LettersWithin.h"

#include "core/markdown/LetterMarks.h"

#include <algorithm>

using Kind = InlineSpan::Kind;

void LettersWithin::read(const QString &text, TextRange part, Letters::Rules::Marks rule, const Letters::Marks &around, qsizetype place)
{
    for (const Letters::Letter &letter : Letters::read(text, part, {true, rule}).letters) {
        Letters::Marks marks = around;
        for (Letters::Mark mark : letter.marks) {
            // Gives the mark a number of its own in the whole line: one at 3 in a text placed at
            // 10 becomes -2 - 13 = -15. Equal marks of two texts stay apart that way.
            mark.span = own(place + mark.span);
            marks.append(mark);
        }
        m_letters.push_back({letter.unit, marks});
    }
}

void LettersWithin::add(const QString &text, bool isText, const Letters::Marks &around, qsizetype place)
{
    const auto hasAny = [&text](QStringView signs) { return std::ranges::any_of(text, [signs](QChar unit) { return signs.contains(unit); }); };
    m_hasText |= isText && hasAny(u"*_~=\\");
    if (!isText)
        return read(text, {0, text.size()}, Letters::Rules::All, around, place);
    qsizetype from = 0;
    const auto isIn = [&around](Kind kind) { return std::ranges::find(around, kind, &Letters::Mark::kind) != around.end(); };
    // Text that already stands in code is not searched for spans.
    QList<InlineSpan> spans = hasAny(u"`<[") && !isIn(Kind::Code) ? Letters::spans(text, {0, text.size()}, {}) : QList<InlineSpan>();
    std::ranges::stable_sort(spans, {}, [](const InlineSpan &span) { return span.range.location; });
    for (const InlineSpan &span : std::as_const(spans)) {
        const bool isKept = span.kind == Kind::Code || span.kind == Kind::AngleLink || span.kind == Kind::WikiLink;
        // A span that begins inside one already kept is skipped, or its letters would be added
        // twice. For "a `b` c" the parts read are 0 to 2 as plain letters, 2 to 5 with all rules,
        // and the rest below.
        if (!isKept || span.range.location < from)
            continue;
        read(text, TextRange::between(from, span.range.location), Letters::Rules::None, around, place);
        read(text, span.range, Letters::Rules::All, around, place);
        from = span.range.end();
    }
    read(text, TextRange::between(from, text.size()), Letters::Rules::None, around, place);
}

QString LettersWithin::keptIn(const QString &line) const
{
    const TextRange whole{0, line.size()};
    const Letters meant{line, whole, {}, m_letters};
    if (!m_hasText || Letters::read(line, whole, {}).sayTheSame(meant))
        return line;
    // If no such writing can be found, the line stays as it is.
    const auto written = LetterMarks::written(meant);
    return written ? written->text : line;
}
