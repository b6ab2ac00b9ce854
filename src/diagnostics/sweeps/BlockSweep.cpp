/*
 * Tries a fixed list of edits at every edge in generated notes and checks that text and blocks
 * around the edit stay what they were. Sweeps::blocks makes the notes and hands each to a
 * BlockSweep, whose run() goes through attempt(), check() and takeBack() for each try. The text,
 * the homes of its words and the number of rules are recorded once, and each result is compared
 * with them. The note must therefore be back at its first text before the next try, since the
 * places are offsets into that text.
 */
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sweeps/MixedNote.h"
#include "diagnostics/sweeps/Sweeps.h"
#include "diagnostics/sweeps/SweptNote.h"
#include "tools/PrintLine.h"
#include "ui/note-editor/BlockEdges.h"

#include <QImage>
#include <QRandomGenerator>
#include <QTemporaryDir>

#include <algorithm>

using namespace Qt::StringLiterals;
using MixedNote::Home;

namespace {

// Each edit that means Words or Code puts this into the note, and checkWritten() looks it up by
// this exact text.
const QString written = u"語0。"_s;

/// What an edit may do to the lines and blocks that it is about. All others stay what they are.
enum class Means {
    Lines,   ///< other markers: blocks stay, whole
    Words,   ///< a word is written
    Code,    ///< a block of code is pasted
    Deletes,
    Moves,
    Anything ///< lines become code, or are it no longer
};

// The name is more than a label: the checks compare it to grant exceptions, as for "cut" or names
// that start with "deleteWord". Renaming an edit changes what is allowed.
struct Edit {
    QString name;
    Means means;
    std::function<void(SweptNote &)> run;
};

Edit command(const QString &name, Means means) { return {name, means, [name](SweptNote &note) { note.perform(name); }}; }
Edit pasted(const QString &text, Means means) { return {u"貼る「%1」"_s.arg(text), means, [text](SweptNote &note) { note.paste(text); }}; }

const QList<Edit> &edits()
{
    using enum Means;
    // Built at the first call and then shared by all sweeps.
    static const QList<Edit> all = [] {
        QList<Edit> edits{
            {u"打つ"_s, Words, [](SweptNote &note) { note.type(written); }},
            {u"変換"_s, Words, [](SweptNote &note) { note.input().setMarkedText(u"かな"_s, {2, 0}); note.type(written); }},
            pasted(written, Words),
            pasted(u"甲\n"_s + written, Words),
            pasted(u"- 甲\n- "_s + written, Words),
            pasted(u"```\n%1\n```"_s.arg(written), Code),
            command(u"mdCodeBlock"_s, Anything),
        };
        // With these no word may vanish, save one that is selected when isReplacing() holds.
        for (const QStringView name : {u"mdHeading2", u"mdBodyText", u"mdBulletList", u"mdNumberedList", u"mdTaskList", u"mdToggleTaskCheck", u"mdQuote", u"mdCalloutNote", u"mdCallout", u"insertTab",
                                     u"insertBacktab", u"insertNewline", u"insertLineBreak", u"mdInsertFootnote", u"mdInsertTable", u"mdHorizontalRule", u"mdWikiLink"})
            edits += command(name.toString(), Lines);
        for (const QStringView name : {u"deleteBackward", u"deleteForward", u"deleteWordBackward", u"deleteWordForward", u"deleteToBeginningOfLine", u"deleteToEndOfLine", u"cut"})
            edits += command(name.toString(), Deletes);
        for (const QStringView name : {u"mdMoveLineUp", u"mdMoveLineDown"})
            edits += command(name.toString(), Moves);
        return edits;
    }();
    return all;
}

class BlockSweep {
public:
    BlockSweep(const QString &text, SyntaxReveal::Mode symbols, const QString &folder, quint32 seed)
        : m_note(text, {0, 0}, symbols, folder)
        , m_text(m_note.text())
        , m_homes(MixedNote::homes(m_text, dialect()))
        , m_rules(MixedNote::rules(m_text, dialect()))
        , m_random(seed)
    {
    }

    /// Every edit at every edge, and as many with selections that begin and end there.
    void run()
    {
        // Taken once from the first text. The offsets stay valid through the loop because
        // takeBack() restores that text after each try.
        const QList<qsizetype> places = MixedNote::edges(m_text, dialect());
        for (const qsizetype place : places) {
            for (const Edit &edit : edits()) {
                attempt(edit, {place, 0});
                // The other end is drawn at random and may lie before place, so the two are put in
                // order: 30 and 12 give the range from 12 to 30. If the same place is drawn, the
                // try is one more with a bare caret.
                const qsizetype other = places[m_random.bounded(int(places.size()))];
                attempt(edit, TextRange::between(std::min(place, other), std::max(place, other)));
            }
        }
    }

    const QMap<QString, QStringList> &faults() const { return m_faults; }
    int tries() const { return m_tries; }

private:
    Dialect dialect() const { return m_note.context().lines.structure().dialect(); }

    void attempt(const Edit &edit, TextRange selection)
    {
        m_note.view().takeInput();
        m_note.view().setSelectedRange(selection);
        // Read back from the note, since the view may not take the selection as asked. If a caret
        // became a selection or the other way round, the try is dropped and not counted.
        m_selection = m_note.selection();
        if (m_selection.isEmpty() != selection.isEmpty() || (edit.name == u"cut" && m_selection.isEmpty()) || isInFence(edit.means))
            return;
        ++m_tries;
        m_did = edit.name;
        // Has to be found before the edit runs; afterwards the structure is that of the changed
        // text.
        m_isAtBlock = m_selection.isEmpty() && BlockEdges::at(m_note.context(), m_selection.location);
        edit.run(m_note);
        m_note.editor().tables().leave(true);
        check(edit);
        takeBack(edit);
    }

    /// A fence shows while the caret is in it: it can be written on, and deleted.
    bool isInFence(Means means) const
    {
        const LiveStructure &lines = m_note.context().lines;
        const StructureLine line = lines.lineAt(m_selection.location);
        const bool isAtEdge = m_selection.isEmpty() && BlockEdges::at(m_note.context(), m_selection.location);
        // Holds only for a selection that ends within the fence line. A caret at the edge of a
        // block is skipped for deletes alone; other edits are still tried there.
        return line.kind.isFence() && m_selection.end() <= line.contentEnd() && (means == Means::Deletes || !isAtEdge);
    }

    /// A word that is written may be a step behind the room for it.
    void takeBack(const Edit &edit)
    {
        const QString changed = m_note.text();
        // Stops as soon as the text is back, so the second undo for a written word is used only
        // when the first was not enough.
        for (int steps = edit.means == Means::Words ? 2 : 1; steps > 0 && m_note.text() != m_text; --steps)
            m_note.perform(u"undo"_s);
        if (m_note.text() == m_text)
            return;
        fault(u"取り消しても戻らない"_s, changed);
        // Restores the text by force after a failed undo, so that one fault does not spoil the
        // tries that follow.
        m_note.editor().replaceWholeText(m_text);
    }

    /// What stands around the selection.
    static QString shown(const QString &text, TextRange selection)
    {
        // Shows up to 40 characters on each side, cut at the ends of the text: a selection from 10
        // to 15 in a text of 200 shows 0 to 55.
        const qsizetype start = std::max<qsizetype>(0, selection.location - 40), end = std::min(text.size(), selection.end() + 40);
        const auto part = [&text](qsizetype from, qsizetype to) { return text.sliced(from, to - from); };
        // A bare caret gives one ‸; a selection stands between two.
        const QString chosen = selection.isEmpty() ? QString() : part(selection.location, selection.end()) + u'‸';
        QString shown = part(start, selection.location) + u'‸' + chosen + part(selection.end(), end);
        return shown.replace(u'\n', u'⏎');
    }
    void fault(const QString &what, const QString &now)
    {
        // Grouped by the kind of fault and the edit together, so that blocks() can count each pair
        // and print one example.
        m_faults[what + u": "_s + m_did].append(u"「%1」 → 「%2」"_s.arg(shown(m_text, m_selection), shown(now, m_note.selection())));
    }

    bool isTouched(const Home &home, Means means) const
    {
        // Decides whether merely meeting at the edge counts. For a home from 10 to 20, a caret at
        // 20 touches it if it is text, but a word typed there leaves a drawn block untouched.
        const bool hasEdges = home.kind == Home::Kind::Text || means == Means::Anything || (means == Means::Deletes && m_selection.isEmpty());
        // Reaches one character further for the line break: a caret at 21, the start of the next
        // line, touches text that ends at 20, because deleting backward joins the two.
        if (means == Means::Deletes && m_selection.isEmpty() && home.kind == Home::Kind::Text && !m_isAtBlock) // it may be joined
            return home.range.location <= m_selection.end() + 1 && m_selection.location <= home.range.end() + 1;
        if (means == Means::Lines && !m_selection.isEmpty() && home.kind == Home::Kind::Drawn) // whole lines
            return home.range.location <= m_selection.end() && m_selection.location <= home.range.end();
        return hasEdges ? home.range.location <= m_selection.end() && m_selection.location <= home.range.end()
                        : home.range.location < m_selection.end() && m_selection.location < home.range.end();
    }

    void check(const Edit &edit)
    {
        const QString now = m_note.text();
        const QHash<QString, Home> homes = MixedNote::homes(now, dialect());
        for (const auto &[word, home] : m_homes.asKeyValueRange()) {
            // Finds the first occurrence, so each word has to stand in the note only once for the
            // place to be right.
            const qsizetype place = m_text.indexOf(word);
            const bool isTouched = this->isTouched(home, edit.means);
            // With a selection, a word may go only if the two overlap. A word at 30 of length 3
            // may go with a selection from 32 to 40, but has to stay with one from 33 to 40.
            const bool mayGo = edit.means == Means::Lines || edit.means == Means::Anything || edit.means == Means::Moves ? false
                : m_selection.isEmpty() ? edit.means == Means::Deletes && isTouched : m_selection.location < place + word.size() && place < m_selection.end();
            const auto after = homes.constFind(word);
            if (after == homes.cend()) {
                const bool isWord = edit.name.startsWith(u"deleteWord") && m_selection.isEmpty() && home.kind == Home::Kind::Text; // also in the line beside
                // The first fault returns from the whole check, so later words, the written word
                // and the rules are not looked at for this try.
                if (!mayGo && !isWord && !(isReplacing(edit) && m_selection.location < place + word.size() && place < m_selection.end()))
                    return fault(u"消えた"_s, now);
                continue;
            }
            if (edit.means == Means::Anything && isTouched)
                continue;
            const bool isQuoted = edit.name.startsWith(u"mdQuote") || edit.name.startsWith(u"mdCallout");
            // Quoting or linking may turn a touched block into plain text, but code is not
            // excused.
            if (isTouched && after->kind == Home::Kind::Text && home.kind != Home::Kind::Code && (isQuoted || edit.name == u"mdWikiLink"))
                continue; // with its marks
            if (after->kind != home.kind)
                return fault(u"別のものになった"_s, now);
            // Untouched homes must keep their block exactly. A touched one must do so only if it
            // is no text and the command changes markers without putting anything in its place.
            const bool isWhole = !isTouched || (edit.means == Means::Lines && home.kind != Home::Kind::Text && !isReplacing(edit));
            // What is deleted between a quote and a callout makes one of both.
            const bool isJoined = edit.means == Means::Deletes && home.block == u"コールアウト" && after->block == u"引用";
            if (isWhole && after->block != home.block && !isJoined)
                return fault(home.kind == Home::Kind::Text ? u"行の形が変わった"_s : u"中身が変わった"_s, now);
        }
        if (edit.means == Means::Words || edit.means == Means::Code)
            checkWritten(homes, edit.means, now);
        checkRules(edit, now);
    }

    /// In place of what is selected, or within code, a line or a sign is written.
    bool isReplacing(const Edit &edit) const
    {
        // All of these mean Lines, where a lost word is otherwise a fault. Being listed excuses an
        // overlapped word and lifts the demand that a touched block stays whole.
        static const QStringList names{u"insertNewline"_s, u"insertLineBreak"_s, u"insertTab"_s, u"mdWikiLink"_s, u"mdHorizontalRule"_s, u"mdInsertTable"_s, u"mdInsertFootnote"_s};
        return names.contains(edit.name);
    }

    void checkWritten(const QHash<QString, Home> &homes, Means means, const QString &now)
    {
        const auto word = homes.constFind(written);
        if (word == homes.cend())
            return fault(u"書いた語がない"_s, now);
        // Looks at the homes and the selection from before the edit. Within a block the word may
        // end up as any kind, though it still has to exist; at the block's edge, where the strict
        // comparison fails, the kind is checked.
        const bool isInBlock = std::ranges::any_of(m_homes, [this](const Home &home) {
            return home.kind != Home::Kind::Text && home.range.location < m_selection.end() && m_selection.location < home.range.end();
        });
        if (!isInBlock && word->kind != (means == Means::Code ? Home::Kind::Code : Home::Kind::Text))
            fault(u"書いた語が文でない"_s, now);
    }

    void checkRules(const Edit &edit, const QString &now)
    {
        const qsizetype rules = MixedNote::rules(now, dialect());
        const bool mayGo = edit.means == Means::Deletes || edit.name == u"mdHorizontalRule" || edit.means == Means::Anything || !m_selection.isEmpty();
        // The comparison adds 1 for the rule command. With two rules at first, that command may
        // leave three and any other edit at most two; fewer are accepted only when mayGo holds.
        if (rules > m_rules + (edit.name == u"mdHorizontalRule") || (rules < m_rules && !mayGo))
            fault(u"区切り線の数が違う"_s, now);
    }

    // Must stay the first member: the text, the homes and the rules below are initialised from it,
    // in the order of declaration.
    SweptNote m_note;
    const QString m_text;
    const QHash<QString, Home> m_homes;
    const qsizetype m_rules;
    QRandomGenerator m_random;
    // Set by attempt() for the current try and read by the checks and by fault().
    TextRange m_selection;
    bool m_isAtBlock = false;
    QString m_did;
    int m_tries = 0;
    QMap<QString, QStringList> m_faults;
};

} // namespace

void Sweeps::blocks(SyntaxReveal::Mode symbols, int notes, uint seed)
{
    const QString name = u"文とブロックの総当たり（%1）"_s.arg(seed);
    SelfTest::check(name, [&] {
        const QTemporaryDir folder;
        QImage picture(40, 20, QImage::Format_RGB32);
        picture.fill(Qt::darkCyan);
        // Saved before the sweeps start, because the generated notes are given this file name and
        // look for it in the folder.
        picture.save(folder.filePath(u"a.png"_s));
        QMap<QString, QStringList> faults;
        int tries = 0;
        // One generator supplies the notes and a seed for each sweep. Its own seed is part of the
        // reported name, so a fault tells which run it came from.
        QRandomGenerator random(seed);
        for (int i = 0; i < notes; ++i) {
            BlockSweep sweep(MixedNote::made(random, u"a.png"_s), symbols, folder.path(), random.generate());
            sweep.run();
            tries += sweep.tries();
            for (const auto &[kind, found] : sweep.faults().asKeyValueRange())
                faults[kind] += found;
        }
        qsizetype count = 0;
        for (const auto &[kind, found] : faults.asKeyValueRange()) {
            count += found.size();
            // Prints the shortest example of each group, the easiest to read. A group exists only
            // once a fault was appended, so there is always a smallest element.
            printLine(u"      ✗ %1（%2 回） %3"_s.arg(kind).arg(found.size()).arg(*std::ranges::min_element(found, {}, &QString::size)));
        }
        // Asks for at least one try as well, so that a sweep that skipped everything does not
        // pass.
        SelfTest::report(u"%1: %2 回試して、周りはそのまま"_s.arg(name).arg(tries), count == 0 && tries > 0, u"%1 回違った"_s.arg(count));
    });
}
