/*
 * Folds the headings of a note one by one, and all at once when no heading is singled out, and
 * looks each time whether lines, clicks, arrow keys and the scrollable height still fit together.
 * The constructor keeps the tops and the slack of the unfolded note as the measure for what
 * follows. After a fold, `check` examines the state, and `unfold` has to bring the same tops back
 * before the next one. Whatever goes wrong is gathered as text in m_problems, and `report` turns
 * that into one result at the end.
 */
#include "diagnostics/SelfTest.h"
#include "diagnostics/sweeps/Sweeps.h"
#include "diagnostics/sweeps/SweptNote.h"
#include "tools/PrintLine.h"

#include <QCoreApplication>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

struct Arrow {
    QString sign;
    QString command;
    bool isForward;
};

class FoldSweep {
public:
    explicit FoldSweep(const Sweeps::Note &note)
        : m_mayBeIdle(note.mayBeIdle)
        , m_note(note.text, {0, 0}, note.symbols, note.folder)
        , m_lines(m_note.lines())
        , m_part{0, m_lines.size() - 1}
    {
        // Pending events are worked off first, as later states are compared with the tops and the
        // slack taken here.
        QCoreApplication::processEvents();
        m_tops = m_note.tops();
        m_slack = slack();
    }

    void foldEach(const QString &beginning)
    {
        for (qsizetype index = 0; index < m_lines.size(); ++index) {
            const StructureLine line = m_lines[index];
            const auto body = m_note.context().lines.structure().sectionBody(index);
            // The title and headings without a section body are passed over. An empty `beginning`
            // lets all other headings through, since any text starts with it.
            if (line.kind.type != StructureLineKind::Heading || m_note.context().lines.isTitle(line) || !body
                || !m_note.text().sliced(line.start).startsWith(beginning))
                continue;
            m_part = {std::max(index - reach, qsizetype(0)),
                      std::min(m_note.context().lines.lineIndex(body->end()) + reach, m_lines.size() - 1)};
            const QString label = u'「' + m_note.label(line) + u'」';
            m_note.editor().toggleFoldAtLine(line.start);
            // A heading that stayed open is told and left. It doesn't count as folded, and there
            // is nothing to unfold.
            if (!m_note.editor().foldedHeadings().contains(line.start)) {
                tell(label + u"をたためない"_s);
                continue;
            }
            ++m_folded;
            check(label + u"をたたむ"_s);
            unfold(label + u"を広げても、元の並びに戻らない"_s);
        }
    }

    void foldAll()
    {
        m_part = {0, m_lines.size() - 1};
        m_note.editor().foldAll();
        check(u"すべてたたむ"_s);
        unfold(u"すべて広げても、元の並びに戻らない"_s);
        // Unlike foldEach, this also clicks and walks through the note once it is open again.
        check(u"すべて広げたあと"_s);
    }

    void report(const QString &name) const
    {
        // At most 30 problems are printed; the count handed on below is that of all of them.
        for (const QString &problem : m_problems.first(std::min(m_problems.size(), qsizetype(30))))
            printLine(u"      ✗ "_s + problem);
        // Finding no problem isn't enough: unless the note may be idle, at least one heading must
        // have been folded by foldEach and one line clicked. Otherwise a sweep that did nothing
        // would pass.
        SelfTest::report(u"折りたたみの総当たり（%1）: たたんだ見出し %2・クリック %3 回・矢印キー %4 回で問題なし"_s.arg(name).arg(m_folded).arg(m_clicks).arg(m_steps),
                         m_problems.isEmpty() && (m_mayBeIdle || (m_folded > 0 && m_clicks > 0)), u"問題 %1 件"_s.arg(m_problems.size()));
    }

private:
    /// In a note of thousands of lines, as many as these around a folded section are clicked and walked over.
    static constexpr qsizetype reach = 50;

    void tell(const QString &problem) { m_problems.append(problem); }

    void unfold(const QString &problem)
    {
        m_note.editor().unfoldAll();
        m_note.view().takeInput(); // the arrow keys may have led into a table
        // The walks leave the caret in different places. It goes back to the beginning, so that
        // the tops are compared with the caret in one known place.
        m_note.view().setSelectedRange({0, 0});
        QCoreApplication::processEvents();
        if (m_note.tops() != m_tops)
            tell(problem);
    }

    void check(const QString &state)
    {
        m_note.view().flow().ensureAll();
        checkLines(state);
        static const Arrow arrows[] = {
            {u"→"_s, u"moveRight"_s, true}, {u"←"_s, u"moveLeft"_s, false}, {u"↓"_s, u"moveDown"_s, true}, {u"↑"_s, u"moveUp"_s, false}};
        for (const Arrow &arrow : arrows)
            checkEnd(state + u": "_s + arrow.sign, arrow, walk(state, arrow));
        // Only a change counts, not the slack itself, and rounding is allowed for: from 40 to 42
        // passes, from 40 to 43 is told.
        if (const int now = slack(); std::abs(now - m_slack) >= 3)
            tell(u"%1: 本文の高さと中身の高さの差が %2→%3（スクロールできる範囲が合わない）"_s.arg(state).arg(m_slack).arg(now));
    }

    void checkLines(const QString &state)
    {
        // The bottom of the last line that was found visible. Folded lines leave it alone, so the
        // lines above and below a fold are compared with each other. Half a pixel of overlap is
        // let pass: after a bottom of 100, a top of 99.5 is fine and 99.4 isn't.
        std::optional<qreal> bottom;
        for (const StructureLine &line : m_lines) {
            if (line.length < 1 || m_note.context().blocks.isCovered(line.start))
                continue;
            const auto frame = m_note.view().flow().frameFor(line.start);
            const QString label = state + u": 「"_s + m_note.label(line) + u'」';
            if (m_note.isFoldedAway(line.start)) {
                if (frame)
                    tell(state + u": 隠れた行「"_s + m_note.label(line) + u"」が並んでいる"_s);
            } else if (!frame || frame->height() <= 0) {
                tell(state + u": 見えるはずの行「"_s + m_note.label(line) + u"」の高さが 0"_s);
            } else {
                if (bottom && frame->top() < *bottom - 0.5)
                    tell(label + u"が上の行と重なる（%1 < %2）"_s.arg(int(frame->top())).arg(int(*bottom)));
                if (line.start >= m_lines[m_part.first].start && line.start <= m_lines[m_part.last].start)
                    checkClick(label, line);
                // `frame` dates from before the click, which may have changed the layout, so the
                // bottom is taken from a new one.
                m_note.view().flow().ensureAll();
                bottom = m_note.view().flow().frameFor(line.start).value().bottom();
            }
        }
    }

    void checkClick(const QString &label, const StructureLine &line)
    {
        // In the middle of a link, the click would follow it.
        const bool hasLink = !m_note.context().reveal.inlineSpans(line).isEmpty();
        if (!m_note.isText(line) || !m_note.click(line, hasLink ? SweptNote::Place::End : SweptNote::Place::Middle))
            return;
        ++m_clicks;
        const qsizetype caret = m_note.selection().location;
        // Both ends of the line count as inside it.
        if (caret < line.start || caret > line.end() || m_note.isFoldedAway(caret))
            tell(label + u"を押したらカーソルが %1 へ（行は %2〜%3）"_s.arg(caret).arg(line.start).arg(line.end()));
    }

    /// Where the caret comes to a stop. Nowhere when it got lost on the way.
    std::optional<qsizetype> walk(const QString &state, const Arrow &arrow)
    {
        const qsizetype length = m_note.text().size();
        m_note.view().takeInput();
        const TextRange part = TextRange::between(m_lines[m_part.first].start, m_lines[m_part.last].contentEnd());
        m_note.view().setSelectedRange({arrow.isForward ? part.location : part.end(), 0});
        // The limit only keeps a caret that goes round in circles from walking forever: 10
        // characters allow 30 presses. The walk normally ends below, when a press changes nothing
        // or the caret leaves the part.
        for (qsizetype step = 0; step < 2 * length + 10; ++step) {
            const CaretPlace before = place();
            m_note.perform(arrow.command);
            ++m_steps;
            if (m_note.text().size() != length) { // below a table that ends the note, a line was added to go to
                m_note.perform(u"undo"_s);
                return length;
            }
            const qsizetype caret = m_note.selection().location;
            if (m_note.isFoldedAway(caret)) {
                tell(u"%1: %2 でカーソルが隠れた中（%3）に入る"_s.arg(state, arrow.sign).arg(caret));
                return {};
            }
            if (place() == before || (arrow.isForward ? caret > part.end() : caret < part.location))
                break;
        }
        return m_note.selection().location;
    }

    void checkEnd(const QString &walk, const Arrow &arrow, std::optional<qsizetype> end)
    {
        if (!end)
            return;
        const qsizetype length = m_note.text().size();
        const bool endsFolded = length > 0 && m_note.isFoldedAway(length - 1); // the text's very end never is
        qsizetype last = m_part.last;
        // The last line of the part may itself be folded away, so the walk is held to the last
        // visible one. An empty line at the end of 40 characters starts at 40, and position 39 is
        // asked about instead.
        while (last > 0 && m_note.isFoldedAway(std::min(m_lines[last].start, length - 1)))
            --last;
        // Moving right has to reach the end of that line, unless the note ends in a fold. Moving
        // down may stop in any column, so the line's beginning is enough. Backwards, anywhere in
        // the first line will do.
        const qsizetype least = arrow.command == u"moveRight" && !endsFolded ? m_lines[last].contentEnd() : m_lines[last].start;
        if (arrow.isForward ? *end < least : *end > m_lines[m_part.first].contentEnd())
            tell(walk + u" で端まで進めず「%1」（%2）で止まる"_s.arg(m_note.label(m_note.context().lines.lineAt(*end))).arg(*end));
    }

    /// Of the caret, which may be in the open cell of a table.
    struct CaretPlace {
        TextCaret inNote; ///< at a row's end or at the beginning of the next, where it wraps
        std::optional<MarkdownTable::Cell> cell;
        TextRange inCell;
        friend bool operator==(const CaretPlace &, const CaretPlace &) = default;
    };
    // In a table's cell a press may move only the cell's own selection, so all three are compared
    // before the caret counts as stuck.
    CaretPlace place() { return {m_note.view().caret(), m_note.editor().tables().cell(), m_note.input().selectedRange()}; }

    /// How much higher the view is than what it shows.
    int slack()
    {
        QCoreApplication::processEvents();
        TextSurface &view = m_note.view();
        return qRound(view.height() - view.flow().height());
    }

    const bool m_mayBeIdle;
    SweptNote m_note;
    // Members are initialised in this order: the lines come from m_note, and m_part from their
    // number. The lines are read once, which is why `walk` undoes a line that a key press added.
    const StructureLines m_lines;
    LineSpan m_part; ///< That is clicked and walked over.
    QList<int> m_tops;
    int m_slack = 0;
    QStringList m_problems;
    int m_folded = 0;
    int m_clicks = 0;
    int m_steps = 0;
};

} // namespace

void Sweeps::fold(const Note &note)
{
    SelfTest::check(u"折りたたみの総当たり（%1）"_s.arg(note.name), [&note] {
        FoldSweep sweep(note);
        sweep.foldEach(note.heading);
        if (note.heading.isEmpty())
            sweep.foldAll();
        sweep.report(note.name);
    });
}
