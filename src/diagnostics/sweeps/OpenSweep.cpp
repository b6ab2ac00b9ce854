/*
 * Opens the notes below a folder one after another in an editor probe and checks that opening,
 * saving, entering tables and typing leave their text as it was. Each note is also opened in a
 * second probe with the classic manner, whose differences are only counted for the closing report.
 * Faults gather by kind in one map that lives for the whole run, and their sum is what the caller
 * gets back.
 */
#include "base/AppSettings.h"
#include "diagnostics/EditorProbe.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sweeps/Sweeps.h"
#include "tools/NoteOperand.h"
#include "tools/PrintLine.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Where two texts part.
QString difference(const QString &expected, const QString &text)
{
    const qsizetype place = std::ranges::mismatch(expected, text).in1 - expected.begin();
    return u"%1 行目（%2 字目）から違う・長さ %3 → %4"_s.arg(expected.first(place).count(u'\n') + 1).arg(place).arg(expected.size()).arg(text.size());
}

class OpenSweep {
public:
    explicit OpenSweep(const QString &folder)
        : m_folder(folder)
    {
        m_time.start();
    }

    int run()
    {
        const QStringList notes = NoteOperand::notes(m_folder);
        for (qsizetype index = 0; index < notes.size(); ++index) {
            m_note = notes[index];
            const auto text = NoteOperand::read(m_note);
            try {
                text ? check(*text) : fail(u"読めない（UTF-8 でない）"_s);
            } catch (const std::exception &missing) {
                // An exception ends the checks of this note only: it counts as a fault and the
                // loop goes on with the next one.
                fail(u"終わりまで確かめられない"_s, QString::fromUtf8(missing.what()));
            }
            if ((index + 1) % 500 == 0)
                printLine(u"…  %1 / %2 件（%3 秒）"_s.arg(index + 1).arg(notes.size()).arg(seconds()));
        }
        int faults = 0;
        // Adds up all faults, also those that weren't printed. With 23 of a kind, 20 have had
        // their own line and this one tells of 3 more.
        for (auto kind = m_faults.begin(); kind != m_faults.end(); ++kind) {
            faults += kind.value();
            if (kind.value() > shownFaults)
                printLine(u"NG   %1: ほか %2 件"_s.arg(kind.key()).arg(kind.value() - shownFaults));
        }
        printLine(u"参考  今のエディタは、開いただけで文字が変わるメモが %1 件（新しいエディタと違う文字になるメモ %2 件）"_s.arg(m_changedByClassic).arg(m_different));
        printLine(u"メモ %1 件・%2 字・表 %3 個を確かめた（%4 秒）: "_s.arg(notes.size()).arg(m_characters).arg(m_tables).arg(seconds())
                        + (faults ? u"合わなかった所 %1 件"_s.arg(faults) : u"問題なし"_s));
        return faults;
    }

private:
    static constexpr int shownFaults = 20; ///< of a kind

    void check(const QString &text)
    {
        m_characters += text.size();
        const QString left = openInNext(text);
        // The probe is a temporary that lives until the end of this statement, so its text has to
        // be taken out here.
        const QString classic
            = EditorProbe(text, {0, 0}, SyntaxReveal::Mode::Hidden, QFileInfo(m_note).path(), true, classicManner).editor().committedMarkdownText();
        m_changedByClassic += classic != text;
        m_different += classic != left;
    }

    /// The text that it has in the end.
    QString openInNext(const QString &text)
    {
        // The text is compared after each step, so that the kind of fault names the step that
        // changed it: laying out, flushing, then visiting tables.
        EditorProbe probe(text, {0, 0}, SyntaxReveal::Mode::Hidden, QFileInfo(m_note).path());
        probe.view().flow().ensureAll();
        QCoreApplication::processEvents();
        expectSame(u"開いただけで文字が変わる"_s, text, probe.text());
        probe.editor().flushPendingEdits();
        expectSame(u"開いて保存すると文字が変わる"_s, text, probe.editor().committedMarkdownText());
        visitTables(probe);
        expectSame(u"表のセルに入って出るだけで文字が変わる"_s, text, probe.text());
        // Typing is tried only on an unchanged text, because the caret's place and the comparison
        // after undo both rest on the original.
        if (probe.text() == text)
            typeAtEnd(probe, text);
        return probe.text();
    }

    /// Enters each table the way people do, and leaves it.
    void visitTables(EditorProbe &probe)
    {
        const QList<TableBlock> tables = probe.context().lines.structure().tables();
        m_tables += tables.size();
        for (qsizetype index = 0; index < tables.size(); ++index) {
            const QString name = u"%1 つ目の表"_s.arg(index + 1);
            // Looked up anew for each table, since editing the one before may have replaced the
            // placed blocks.
            const PlacedBlock *placed = probe.context().blocks.at(probe.context().lines.lines()[tables[index].firstLine].start);
            const auto table = placed ? std::dynamic_pointer_cast<DrawnTable>(placed->block) : nullptr;
            if (!table) {
                fail(u"表の部品が作られない"_s, name);
                continue;
            }
            TableEditor &editor = probe.editor().tables();
            // The frame is asked for first; without one the table isn't opened at all.
            if (!DrawnBlocks::frame(probe.view().flow(), *placed) || !editor.open(*table, {0, 0}, TableEditor::Caret::Start)) {
                fail(u"表が画面に置かれない"_s, name);
                continue;
            }
            // Cell {1, 0} exists only from two rows on. Opening it while {0, 0} is open also tests
            // the way from cell to cell.
            if (table->table().rows.size() > 1)
                editor.open(*table, {1, 0}, TableEditor::Caret::All);
            editor.commit();
            editor.leave(true);
            QCoreApplication::processEvents();
        }
        // Brings pending edits into the text before the caller compares it.
        probe.editor().flushPendingEdits();
    }

    // Types one letter behind the last one and undoes it. If the letter doesn't arrive, undo is
    // left out, as there is nothing of this step to take back.
    void typeAtEnd(EditorProbe &probe, const QString &text)
    {
        probe.view().takeInput();
        probe.view().setSelectedRange({text.size(), 0});
        probe.type(u"x"_s);
        if (probe.text() == text)
            fail(u"文末に打てない"_s);
        else
            probe.perform(u"undo"_s);
        QCoreApplication::processEvents();
        expectSame(u"文末に打って取り消しても元に戻らない"_s, text, probe.text());
    }

    void expectSame(const QString &fault, const QString &expected, const QString &text)
    {
        if (text != expected)
            fail(fault, difference(expected, text));
    }

    void fail(const QString &fault, const QString &detail = {})
    {
        // A new kind starts at 0 in the map, so the 20th fault is still printed and the 21st only
        // counted. Cutting the name relies on the note's path beginning with m_folder and one
        // separator.
        if (++m_faults[fault] <= shownFaults)
            printLine(u"NG   %1: %2 — %3"_s.arg(fault, m_note.sliced(m_folder.size() + 1), detail));
    }

    qint64 seconds() const { return m_time.elapsed() / 1000; }

    const QString m_folder;
    QString m_note;
    QMap<QString, int> m_faults;
    qint64 m_characters = 0;
    qint64 m_tables = 0;
    int m_changedByClassic = 0;
    int m_different = 0;
    QElapsedTimer m_time;
};

} // namespace

int Sweeps::open(const QString &folder) { return OpenSweep(QDir(folder).absolutePath()).run(); }
