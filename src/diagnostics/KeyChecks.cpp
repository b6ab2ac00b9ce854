/*
 * Plays written key sequences on a whole editor and compares what it shows then with an expected
 * string. Each row is split into keys, and each key becomes a command, typed text, a click, a drag
 * or a fold. The state is written as text with marks for caret, selection and folds, followed by
 * an open table cell. If the text is to change, the places of the lines are also held against a
 * freshly opened editor, since text alone doesn't show a stale layout.
 */
#include "diagnostics/KeyChecks.h"

#include "diagnostics/EditorProbe.h"
#include "diagnostics/MarkedText.h"
#include "diagnostics/SelfTest.h"
#include "ui/text/DraggedText.h"
#include "ui/text/TextSurface.h"

#include <QCoreApplication>
#include <QHash>
#include <QMimeData>
#include <QRegularExpression>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

// What isn't in the table comes back as it is, so a row may also name a command directly.
QString commandOf(const QString &key)
{
    static const QHash<QString, QString> commands = {
        {u"←"_s, u"moveLeft"_s}, {u"→"_s, u"moveRight"_s}, {u"↑"_s, u"moveUp"_s}, {u"↓"_s, u"moveDown"_s},
        {u"⇧←"_s, u"moveLeftAndModifySelection"_s}, {u"⇧→"_s, u"moveRightAndModifySelection"_s},
        {u"⌥←"_s, u"moveWordLeft"_s}, {u"⌥→"_s, u"moveWordRight"_s},
        {u"⌫"_s, u"deleteBackward"_s}, {u"⌦"_s, u"deleteForward"_s},
        {u"⌥⌫"_s, u"deleteWordBackward"_s}, {u"⌘⌫"_s, u"deleteToBeginningOfLine"_s},
        {u"⌘A"_s, u"selectAll"_s}, {u"改行"_s, u"insertNewline"_s}, {u"⇧改行"_s, u"insertLineBreak"_s}, {u"⇥"_s, u"insertTab"_s}, {u"⇧⇥"_s, u"insertBacktab"_s},
    };
    return commands.value(key, key);
}

/// Moves what is selected to the place before a text, as the mouse does.
void drag(EditorProbe &probe, const QString &target)
{
    EditorTextView &view = probe.view();
    const qsizetype place = view.text().indexOf(target), length = view.text().size();
    const TextRange dragged = view.selectedRange();
    const auto data = view.writeSelection();
    if (place < 0 || !data)
        throw SelfTest::Missing(target);
    // The function gives the range to remove as it stands when it is called. If the drop lies
    // before it, the text inserted there has moved it: with 3 characters more, a range at 6 is now
    // at 9.
    putDragged(view, *data, place, [&] { return place < dragged.location ? dragged.shifted(view.text().size() - length) : dragged; });
}

void press(EditorProbe &probe, const QString &key)
{
    // Splits "たたむ「# A」" into the kind たたむ and the text "# A". Without a kind, as in "「abc」", the
    // text is typed. The option lets the text contain line breaks.
    static const QRegularExpression withText(u"^(.*)[「(](.*)[」)]$"_s, QRegularExpression::DotMatchesEverythingOption);
    const QRegularExpressionMatch match = withText.match(key);
    const QString kind = match.captured(1), text = match.captured(2);
    // Whole words with a meaning of their own come first; otherwise they would be taken for
    // command names below.
    if (key == u"全部たたむ")
        probe.editor().foldAll();
    else if (key == u"全部広げる")
        probe.editor().unfoldAll();
    else if (key == u"待つ"_s)
        QCoreApplication::processEvents();
    else if (key == u"保存"_s)
        probe.editor().flushPendingEdits();
    else if (!match.hasMatch())
        probe.perform(commandOf(key));
    else if (kind == u"たたむ")
        probe.toggleFold(text);
    else if (kind == u"押す")
        probe.clickCell(text);
    else if (kind == u"引く")
        drag(probe, text);
    else if (kind == u"貼る")
        probe.paste(text);
    else if (kind == u"変換")
        probe.input().setMarkedText(text, {text.size(), 0});
    else
        probe.type(text);
}

void markSelection(QMap<qsizetype, QString> &marks, TextRange selection)
{
    // Appended, not set, since another mark may stand at the same place. An empty selection gets
    // one mark, any other one at each end.
    marks[selection.location] += u'‸';
    if (!selection.isEmpty())
        marks[selection.end()] += u'‸';
}

QString withMarks(QString text, const QMap<qsizetype, QString> &marks)
{
    // From the last mark to the first, so an insertion doesn't move the places still to come: "ab"
    // with marks at 0 and 2 becomes "ab‸" and then "‸ab‸".
    for (auto mark = marks.end(); mark != marks.begin();) {
        --mark;
        text.insert(mark.key(), mark.value());
    }
    return text;
}

/// The open cell of a table; then the note has no caret.
QString shownCell(EditorProbe &probe)
{
    const auto cell = probe.editor().tables().cell();
    if (!cell)
        return {};
    QMap<qsizetype, QString> marks;
    markSelection(marks, probe.input().selectedRange());
    return u"（%1,%2）"_s.arg(cell->row).arg(cell->column) + withMarks(probe.input().text(), marks);
}

QString shown(EditorProbe &probe)
{
    QMap<qsizetype, QString> marks;
    const QString cell = shownCell(probe);
    if (cell.isEmpty())
        markSelection(marks, probe.selection());
    for (const TextRange hidden : probe.foldedText()) {
        marks[hidden.location] += u'⟦';
        // Put in front of what is already marked there, while the opening mark goes behind: a
        // caret at either edge of a fold is shown outside it, and two folds that touch read ⟧⟦.
        marks[hidden.end()].prepend(u'⟧');
    }
    return withMarks(probe.text(), marks) + cell;
}

/// The first line that stands elsewhere than in the same note opened anew.
QString misplacedLine(EditorProbe &probe, const SelfTest::KeyRow &row, const QString &folder)
{
    // A note opened anew has no composition, no open cell and no folds, so its lines couldn't be
    // compared with these.
    if (probe.editor().isComposingText() || probe.editor().tables().cell() || !probe.foldedText().isEmpty())
        return {};
    EditorProbe reopened(probe.text(), probe.selection(), row.symbols, folder, row.hasTitleLine);
    const QMap<qsizetype, qreal> tops = probe.lineTops(), expected = reopened.lineTops();
    for (auto line = expected.begin(); line != expected.end(); ++line) {
        // A line missing from the edited layout counts as -1000, far from any real place, and is
        // reported as well. Less than half a unit is taken as equal.
        if (std::abs(tops.value(line.key(), -1000) - line.value()) >= 0.5)
            return u" 位置 %1: 書いたあと %2 / 開き直し %3"_s.arg(line.key()).arg(tops.value(line.key(), -1000)).arg(line.value());
    }
    return {};
}

void tryKeys(const SelfTest::KeyRow &row, const QString &folder)
{
    const MarkedText before = MarkedText::from(row.text);
    EditorProbe probe(before.text, before.selection.value_or(TextRange{before.text.size(), 0}), row.symbols, folder, row.hasTitleLine);
    const QString start = shown(probe);
    int count = 0;
    bool didSomething = false;
    // Text in brackets belongs to its key, spaces included: "⌫ たたむ「## A b」 ⇥" are three keys. The
    // bracketed forms have to come before the plain one, which would stop at the first space.
    static const QRegularExpression key(uR"(\S*「[^」]*」|\S*\([^)]*\)|\S+)"_s);
    for (auto keys = key.globalMatch(row.keys); keys.hasNext(); ++count) {
        press(probe, keys.next().captured());
        // Compared after each key, so keys that undo each other still count as having done
        // something.
        didSomething = didSomething || shown(probe) != start;
    }
    // What the last key left for the event loop has to happen before the final state is read.
    QCoreApplication::processEvents();
    const QString end = shown(probe);
    // A misplaced line or keys without effect add words to the result, so the row fails even if
    // the text is right. A single key that expects the starting state goes on to the check below
    // instead.
    if (row.expected != SelfTest::nothing && (count > 1 || row.expected != start))
        return SelfTest::same(row.name, end + misplacedLine(probe, row, folder) + (didSomething || end != start ? QString() : u" どのキーも何もしなかった"_s), row.expected);
    // What takes no letter either can't tell that a key rightly does nothing.
    probe.type(u"x"_s);
    // `end` was read before the x, so the report shows what the keys themselves left.
    SelfTest::report(row.name, !didSomething && end == start && shown(probe) != start, end);
}

} // namespace

void SelfTest::keys(const QList<KeyRow> &rows, const QString &folder)
{
    for (const KeyRow &row : rows)
        check(row.name, [&] { tryKeys(row, folder); });
}
