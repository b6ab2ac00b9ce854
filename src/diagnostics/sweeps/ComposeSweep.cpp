/*
 * Clicks at the start, middle and end of each text line of a note, enters the same three letters
 * there first as marked text and then as typed text, and compares the tops of the lines before,
 * during and after. A line must not jump when the composition is settled. Every try begins from
 * the source text, so reset() has to run before a line is read and clicked.
 */
#include "diagnostics/SelfTest.h"
#include "diagnostics/sweeps/Sweeps.h"
#include "diagnostics/sweeps/SweptNote.h"
#include "tools/PrintLine.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

class ComposeSweep {
public:
    explicit ComposeSweep(const Sweeps::Note &note)
        : m_source(note)
        , m_note(note.text, {0, 0}, note.symbols, note.folder)
    {
    }

    void run()
    {
        static const std::pair<SweptNote::Place, QString> places[] = {
            {SweptNote::Place::Start, u"行頭"_s}, {SweptNote::Place::Middle, u"途中"_s}, {SweptNote::Place::End, u"行末"_s}};
        for (qsizetype index = 0; index < m_note.lines().size(); ++index) {
            for (const auto &[place, name] : places) {
                reset();
                const StructureLine line = m_note.lines()[index];
                // Places that can't be tried are passed over without counting, among them those
                // where the click selects something or changes the text.
                if (line.contentLength == 0 || m_note.isFoldedAway(line.start) || !m_note.isText(line) || !m_note.click(line, place)
                    || !m_note.selection().isEmpty() || m_note.text() != m_source.text)
                    continue;
                ++m_tries;
                const qsizetype caret = m_note.selection().location - line.start;
                const QStringList problems = composeAtCaret();
                // The count goes up only when there are problems, and goes on past the 30 that are
                // printed.
                if (!problems.isEmpty() && ++m_failures <= 30)
                    printLine(u"      ✗ %1 行目「%2」%3（カーソル %4）: %5"_s.arg(index).arg(m_note.label(line), name).arg(caret).arg(problems.join(u"・"_s)));
            }
        }
        // Without a single try the sweep fails, unless the note may be idle.
        SelfTest::report(u"変換入力の総当たり（%1）: %2 か所を試して、行が動いた所なし"_s.arg(m_source.name).arg(m_tries), m_failures == 0 && (m_source.mayBeIdle || m_tries > 0),
                         u"動いた %1 か所"_s.arg(m_failures));
    }

private:
    /// The note as it was. What was composed is taken back, which costs less than a new text, and has to lead there.
    void reset()
    {
        for (int step = 0; step < 3 && m_note.text() != m_source.text; ++step)
            m_note.perform(u"undo"_s);
        if (m_note.text() != m_source.text)
            m_note.editor().replaceWholeText(m_source.text);
        // An empty heading would be found at 0 and fold the first line, hence the -1.
        const qsizetype heading = m_source.heading.isEmpty() ? -1 : m_source.text.indexOf(m_source.heading);
        if (heading >= 0 && m_note.editor().foldedHeadings().isEmpty())
            m_note.editor().toggleFoldAtLine(m_note.context().lines.lineAt(heading).start);
    }

    QStringList composeAtCaret()
    {
        const QString typed = u"あいう"_s;
        const QList<int> before = m_note.tops();
        m_note.input().setMarkedText(typed, {typed.size(), 0});
        const QList<int> during = m_note.tops();
        if (m_note.input().hasMarkedText())
            m_note.type(typed);
        const QList<int> after = m_note.tops();
        QStringList problems;
        if (during != after)
            problems.append(u"決めた瞬間に動く: "_s + difference(during, after));
        // Lines that move and stay moved are fine, as when the letters need another row. Tops of
        // 0, 20, 40 that become 0, 24, 44 and go back give both problems.
        if (before != during && before == after)
            problems.append(u"変換中だけ動く: "_s + difference(before, during));
        return problems;
    }

    static QString difference(const QList<int> &one, const QList<int> &other)
    {
        if (one.size() != other.size())
            return u"行の数 %1→%2"_s.arg(one.size()).arg(other.size());
        const qsizetype line = std::ranges::mismatch(one, other).in1 - one.begin();
        return u"%1 行目から %2pt"_s.arg(line).arg(other[line] - one[line]);
    }

    const Sweeps::Note m_source;
    SweptNote m_note;
    int m_tries = 0;
    int m_failures = 0;
};

} // namespace

void Sweeps::compose(const Note &note) 
{
    SelfTest::check(u"変換入力の総当たり（%1）"_s.arg(note.name), [&note] { ComposeSweep(note).run(); });
}
