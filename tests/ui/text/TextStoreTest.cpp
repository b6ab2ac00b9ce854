/*
 * Checks a text store by editing it and comparing its text, its notices and what undo and redo
 * make of it. Each test builds its own stores, often from setText, which leaves nothing to undo,
 * and then changes them with replace, marked text or changeTo. The changeTo tests bring in text
 * written by another program: this can't be undone itself, but the steps recorded before have to
 * work around it. Fixed examples stand beside random edits from constant seeds, which give the
 * same run each time.
 */
#include "ui/text/TextStore.h"

#include <QRandomGenerator>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// Sends one edit per UTF-16 unit, as a keyboard would, so that the store itself has to join them
// for undo.
void type(TextStore &store, qsizetype at, const QString &letters)
{
    for (qsizetype i = 0; i < letters.size(); ++i)
        store.replace({at + i, 0}, letters.mid(i, 1), TextStore::EditKind::Typing);
}

} // namespace

class TextStoreTest : public QObject {
    Q_OBJECT
private slots:
    void keepsEveryUnit()
    {
        const QString text = u"a\u00a0b\u2028c\rd\r\ne\ufffc\ue000"_s + QChar(0xd83d) + u"x"_s + QChar(u'\0') + u"\u2029 \u0085"_s;
        TextStore store;
        store.setText(text);
        // Goes in right before the line separator; undo then has to give back the odd units around
        // it, among them half a surrogate pair and a null.
        store.replace({3, 0}, u"y");
        store.undo();
        QCOMPARE(store.text(), text);
    }

    void tellsABatchOnceInOrder()
    {
        TextStore store;
        store.setText(u"0123456789"_s);
        QList<TextEdit> edits;
        QString rounds;
        connect(&store, &TextStore::settled, this, [&] { rounds += u's'; });
        connect(&store, &TextStore::edited, this, [&](const TextEdit &edit) {
            rounds += u'e';
            edits.append(edit);
        });
        connect(&store, &TextStore::moved, this, [&] { rounds += u'm'; });
        store.beginEditing();
        store.replace({2, 3}, u"ab");  // 01ab56789
        store.replace({7, 1}, u"xyz"); // 01ab567xyz9
        store.replace({0, 1}, u"");    // 1ab567xyz9
        store.endEditing();
        store.setAttribute(u"fold"_s, true, {1, 2});
        QCOMPARE(store.text(), u"1ab567xyz9"_s);
        QCOMPARE(rounds, u"mesmes"_s);
        // The replacements change the length by -1, +2 and -1, so by 0 in all. Their common range
        // runs from the start to the end of "xyz" and leaves out the final 9. The attribute alone
        // gives the second edit, marked false as no text changed.
        QCOMPARE(edits, (QList<TextEdit>{{{0, 9}, 0, true}, {{1, 2}, 0, false}}));
    }

    void anotherVersionReplacesOnlyWhatDiffers()
    {
        // Where the caret "‸" stands after another program has written.
        const struct {
            QString before, after;
        } rows[] = {
            {u"one\n‸two\nthree"_s, u"zero\none\nnew\n‸two\nthree"_s},
            {u"one\ntw‸o\nthree"_s, u"one\nA\nB\ntw‸o\nC\nthree"_s},
            {u"one‸\ntwo"_s, u"one‸\nnew\ntwo\nend"_s},
            {u"one\ntwo\nthree‸ four"_s, u"two\nthree‸ and four"_s},
            {u"😀 a\nb‸"_s, u"😁 a\nc\nb‸"_s},
            {u"- beta\n- ‸two gamma"_s, u"- B\n- ‸two G"_s},
            {u"gone‸"_s, u"‸"_s},
        };
        for (const auto &row : rows) {
            TextStore store;
            qsizetype caret = row.before.indexOf(u'‸');
            connect(&store, &TextStore::moved, this, [&](const TextEdit &edit) { caret = edit.moved(caret); });
            store.setText(QString(row.before).remove(u'‸'));
            caret = row.before.indexOf(u'‸');
            store.changeTo(QString(row.after).remove(u'‸'));
            // Putting the mark back checks text and caret at once. In the first row the caret goes
            // from 4 to 13, behind the nine new units of "zero\n" and "new\n".
            QCOMPARE(QString(store.text()).insert(caret, u'‸'), row.after);
            QVERIFY(!store.canUndo());
        }
    }

    /// Undo takes back what was written here, beside what another program has put in.
    void undoSurvivesAnotherVersion()
    {
        QRandomGenerator random(7);
        const auto below = [&random](qsizetype limit) { return qsizetype(random.bounded(int(limit))); };
        qsizetype undone = 0, redone = 0;
        for (int round = 0; round < 500; ++round) {
            TextStore store;
            store.setText(u"one\ntwo\nthree\nfour\nfive\nsix\nseven\n"_s);
            // states[n] is the text after n steps, and place below is the index of the one the
            // store is at.
            QStringList states{store.text()};
            for (int step = 0; step < 8; ++step) {
                store.beginUndoGroup();
                for (int change = 0; change <= step % 2; ++change) {
                    const qsizetype start = below(store.length() + 1);
                    const bool isReturn = below(3) == 0;
                    // Written here are only line breaks and the digits 0 to 7, never an X, so that
                    // X can stand for what others wrote.
                    store.replace({start, isReturn ? 0 : std::min(below(3), store.length() - start)}, isReturn ? u"\n"_s : QString(1 + below(2), QChar(u'0' + step)));
                }
                store.endUndoGroup();
                states.append(store.text());
            }
            qsizetype place = states.size() - 1;
            for (qsizetype back = below(8); back > 0; --back, --place)
                store.undo();
            QString theirs = store.text();
            const bool areLines = round % 2;
            for (qsizetype count = 1 + below(3); count > 0; --count) {
                // Searches backwards from a random place for a line break and inserts behind it,
                // so that X gets a line of its own. With none found, -1 + 1 is the start of the
                // text.
                if (areLines)
                    theirs.insert(theirs.lastIndexOf(u'\n', -1 - below(theirs.size() + 1)) + 1, u"X\n"_s);
                else
                    theirs.insert(below(theirs.size() + 1), u'X');
            }
            store.changeTo(theirs);
            const auto withoutTheirs = [areLines](const QString &text) {
                QStringList lines = text.split(u'\n');
                lines.removeIf([areLines](const QString &line) { return areLines && line == u'X'; });
                return areLines ? lines.join(u'\n') : QString(text).remove(u'X');
            };
            // Taking their part out must give the text of the step reached, and the count shows
            // that no X was lost or doubled. Calls come only after canUndo or canRedo, so a
            // selection is expected.
            const auto compare = [&](std::optional<TextRange> selection) {
                QVERIFY(TextRange(0, store.length()).contains(*selection));
                QCOMPARE(withoutTheirs(store.text()), states[place]);
                QCOMPARE(store.text().count(u'X'), theirs.count(u'X'));
            };
            // May end before the first state: a step that their text has run into stays.
            for (; store.canUndo(); ++undone) {
                --place;
                compare(store.undo());
            }
            for (; store.canRedo(); ++redone) {
                ++place;
                compare(store.redo());
            }
        }
        // Guards against a test that passes because undo gives up early: more than one step a
        // round on average. Redo has to do more, as it also covers the steps undone before
        // changeTo.
        QVERIFY(undone > 500 && redone > undone);
    }

    /// Each row: what was written here, step by step; the note with what others wrote; what undo makes of that, as far as it goes.
    void undoLeavesWhatOthersWroteBesideIt()
    {
        const struct {
            QStringList here;
            QString both;
            QStringList undone;
        } rows[] = {
            // lines of theirs, right below and above
            {{u"a"_s, u"a b"_s, u"a b c"_s}, u"a b c\nX"_s, {u"a b\nX"_s, u"a\nX"_s}},
            {{u"a"_s, u"a\nb"_s, u"a\nb c"_s}, u"a\nX\nb c"_s, {u"a\nX\nb"_s, u"a\nX"_s}},
            {{u"a\n"_s, u"a\nb\n"_s}, u"a\nb\nX\n"_s, {u"a\nX\n"_s}},
            {{u"a\nz"_s, u"a\nb\nz"_s}, u"a\nb\nX\nz"_s, {u"a\nX\nz"_s}},
            {{u"a"_s, u"b a"_s}, u"X\nb a"_s, {u"X\na"_s}},
            {{u"書いた。"_s, u"書いた。足した。"_s}, u"書いた。足した。\n別の行。"_s, {u"書いた。\n別の行。"_s}},
            {{u"a b\nz"_s, u"a\nz"_s}, u"a\nX\nz"_s, {u"a b\nX\nz"_s}}, // deleted here
            {{u"a z"_s, u"a\n z"_s}, u"a\nX\n z"_s, {}}, // their line would be one with another
            // words
            {{u"a z"_s, u"a b z"_s}, u"a b X z"_s, {u"a X z"_s}},
            {{u"a z"_s, u"a bc z"_s}, u"a Xbc z"_s, {u"a Xz"_s}},
            {{u"a z"_s, u"a bc z"_s}, u"a bXc z"_s, {}},
            {{u"a cat z"_s, u"a dog z"_s}, u"a dogs z"_s, {u"a cats z"_s}},
            {{u"a b z"_s, u"a z"_s}, u"a X z"_s, {}}, // before "b", or behind?
            {{u"z"_s, u"az"_s}, u"and az"_s, {}},     // "and " came before "a", but may be "nd a" behind it
            {{u"a b z"_s, u"a b c z"_s}, u"b c z"_s, {u"b z"_s}},
            {{u"a b z"_s, u"a b c z"_s}, u"a b c y"_s, {}},
            {{u"a b z"_s, u"a b c z"_s}, u"a b d z"_s, {}},
            {{u"a"_s, u"a b"_s, u"a b\nc"_s}, u"a X b\nc"_s, {u"a X b"_s}}, // only the last one
            // one change of many lines
            {{u"| a   | b |\n| --- | - |\n| c   | d |"_s, u"| a    | b |\n| ---- | - |\n| long | d |"_s}, u"| a    | X |\n| ---- | - |\n| long | d |"_s,
             {u"| a   | X |\n| --- | - |\n| c   | d |"_s}},
            {{u"| a | b |\n| - | - |\n| c | d |"_s, u"| e | b |\n| - | - |\n| f | d |"_s}, u"| e | b | X |\n| - | - | - |\n| f | d |   |"_s,
             {u"| a | b | X |\n| - | - | - |\n| c | d |   |"_s}},
            {{u"| a | b |\n| - | - |\n| c | d |"_s, u"| a   | b   |\n| --- | --- |\n| cat | d   |"_s}, u"| a   | X   |\n| --- | --- |\n| cat | d   |"_s,
             {u"| a | X   |\n| - | - |\n| c | d |"_s}},
            {{u"| a | b |\n| - | - |\n| c | d |"_s, u"| a   | b |\n| --- | - |\n| cat | d |"_s}, u"| a   | b |\n| -- | - |\n| cat | d |"_s, // somebody's rule
             {u"| a | b |\n| -- | - |\n| c | d |"_s}},
        };
        for (const auto &row : rows) {
            TextStore store;
            store.setText(row.here.first());
            for (const QString &text : row.here.sliced(1)) {
                const QString old = store.text();
                // Turns the two texts into one replacement by skipping what they share at the
                // front. From "a b z" to "a b c z" that is 4 units, the shared end is 1, and so "c
                // " goes in at 4.
                const qsizetype most = std::min(old.size(), text.size()), start = std::ranges::mismatch(old, text).in1 - old.begin();
                qsizetype end = 0;
                // Capped, so that front and end don't claim the same units twice: from "a" to "a
                // b" the front takes the only unit, and nothing is left for the end.
                while (end < most - start && old[old.size() - 1 - end] == text[text.size() - 1 - end])
                    ++end;
                store.replace({start, old.size() - start - end}, text.sliced(start).chopped(end));
            }
            store.changeTo(row.both);
            QStringList undone;
            while (store.canUndo()) {
                store.undo();
                undone.append(store.text());
            }
            QCOMPARE(undone, row.undone);
            while (store.canRedo())
                store.redo();
            QCOMPARE(store.text(), row.both);
        }
    }

    /// The program gives things other names in the text; then all that undo brings back has them, too.
    void whatComesBackIsRewritten()
    {
        QRandomGenerator random(3);
        const auto below = [&random](qsizetype limit) { return qsizetype(random.bounded(int(limit))); };
        for (int round = 0; round < 500; ++round) {
            int latest = 0;
            // Reads latest by reference, so it brings a text of any age up to the name in use now:
            // with latest at 2, "<0>" and "<1>" both become "<2>".
            const auto renamed = [&latest](QString text) {
                for (int name = 0; name < latest; ++name)
                    text.replace(u"<%1>"_s.arg(name), u"<%1>"_s.arg(latest));
                return text;
            };
            TextStore store;
            store.setText(u"one <0>\ntwo\nthree <0>\n"_s);
            QStringList states{store.text()};
            qsizetype place = 0;
            for (int step = 0; step < 25; ++step) {
                const qsizetype kind = below(6);
                if (kind < 2) {
                    const qsizetype start = below(store.length() + 1);
                    const QString typed = u"%1<%2>"_s.arg(QChar(u'a' + step)).arg(latest);
                    store.replace({start, std::min(below(9), store.length() - start)}, typed);
                    // A new edit ends what could be redone: at place 3 of 6 states, the first four
                    // stay and the new text becomes the one at 4.
                    states.resize(++place);
                    states.append(store.text());
                } else if (kind == 2) {
                    ++latest;
                    // The function goes along so that the store can rewrite what its undo steps
                    // hold, too; changing the text alone would let old names come back.
                    store.changeTo(renamed(store.text()), renamed);
                } else if (kind < 5 ? store.canUndo() : store.canRedo()) {
                    place += kind < 5 ? -1 : 1;
                    const auto selection = kind < 5 ? store.undo() : store.redo();
                    QVERIFY(TextRange(0, store.length()).contains(*selection));
                }
                // Old states keep the names they were noted with, so they are renamed before
                // comparing. Unlike text from others, a rename may not cost a single step, hence
                // the exact checks of canUndo and canRedo.
                QCOMPARE(store.text(), renamed(states[place]));
                QCOMPARE(store.canUndo(), place > 0);
                QCOMPARE(store.canRedo(), place + 1 < states.size());
            }
        }
    }

    void attributesTravelAndComeBack()
    {
        TextStore store;
        store.setText(u"abcdefgh"_s);
        store.setAttribute(u"fold"_s, true, {2, 4});
        store.replace({4, 0}, u"XY"); // inherits from "d"
        QCOMPARE(store.attributeRun(u"fold"_s, 3), (TextRange{2, 6}));
        store.replace({0, 1}, u"");
        store.replace({2, 4}, u"");
        store.removeAttribute(u"fold"_s, {0, store.length()});
        QVERIFY(store.runs(u"fold"_s, {0, store.length()}).isEmpty());
        // Takes back the deletion, not the removal of the attribute, which is no step of its own.
        // "dXYe" returns with the fold it had when deleted, while "c" and "f" beside it stay
        // without, hence the run at 2 of 4 units.
        store.undo();
        QCOMPARE(store.text(), u"bcdXYefgh"_s);
        QCOMPARE(store.runs(u"fold"_s, {0, 9}), (QList<TextStore::AttributeRun>{{{2, 4}, true}}));
        store.replace({1, 0}, u"new", TextStore::EditKind::Step, TextAttributes{{u"fold"_s, true}});
        QCOMPARE(store.attributeRun(u"fold"_s, 1), (TextRange{1, 3}));
    }

    void undoJoinsTyping()
    {
        TextStore store;
        TextRange selection;
        // Asked by the store when it records a step, so the variable has to be set before the
        // group begins and again before it ends.
        store.setSelectionSource([&] { return selection; });
        type(store, 0, u"word"_s);
        store.breakUndo();
        type(store, 4, u" next"_s);
        store.replace({8, 1}, u"", TextStore::EditKind::Typing);
        store.replace({7, 1}, u"", TextStore::EditKind::Typing);
        QCOMPARE(store.text(), u"word ne"_s);

        // A command that edits in several places is one step, and its selections come back.
        selection = {5, 2};
        store.beginUndoGroup();
        store.replace({5, 0}, u"**");
        // Counts in the text with the first two stars in it: "ne" is now at 7, so its end is at 9.
        store.replace({9, 0}, u"**");
        selection = {7, 2};
        store.endUndoGroup();
        QCOMPARE(store.text(), u"word **ne**"_s);

        QCOMPARE(store.undo(), (TextRange{5, 2}));
        QCOMPARE(store.text(), u"word ne"_s);
        QCOMPARE(store.redo(), (TextRange{7, 2}));
        store.undo();
        store.undo();
        QCOMPARE(store.text(), u"word next"_s);
        store.undo();
        QCOMPARE(store.text(), u"word"_s);
        store.undo();
        QCOMPARE(store.text(), QString());
        QVERIFY(!store.canUndo());
        while (store.canRedo())
            store.redo();
        QCOMPARE(store.text(), u"word **ne**"_s);

        store.setTypingPause({}); // every letter comes after a pause
        type(store, 11, u"ab"_s);
        store.undo();
        QCOMPARE(store.text(), u"word **ne**a"_s);
    }

    void groupedLettersJoin()
    {
        TextStore store;
        // A group around each letter doesn't keep typing apart, so one undo takes all three.
        for (int i = 0; i < 3; ++i) {
            store.beginUndoGroup();
            store.replace({i, 0}, u"a", TextStore::EditKind::Typing);
            store.endUndoGroup();
        }
        store.undo();
        QCOMPARE(store.text(), QString());
    }

    void composingIsOneStep()
    {
        TextStore store;
        store.setText(u"本文です"_s);
        type(store, 4, u"x"_s);
        store.setMarkedText({0, 2}, u"に");
        store.setMarkedText(*store.markedRange(), u"にほん");
        QCOMPARE(store.text(), u"にほんですx"_s);
        QCOMPARE(store.committedText(), u"ですx"_s);
        store.commitMarkedText(u"日本");
        QVERIFY(!store.hasMarkedText());
        QCOMPARE(store.text(), u"日本ですx"_s);
        store.undo();
        QCOMPARE(store.text(), u"本文ですx"_s);
        store.redo();
        QCOMPARE(store.text(), u"日本ですx"_s);

        // Given up: nothing to undo but what was there before.
        store.setMarkedText({2, 0}, u"あ");
        store.setMarkedText(*store.markedRange(), u"");
        QCOMPARE(store.text(), u"日本ですx"_s);
        // Reaches the composition before, which shows that the one given up left no step.
        store.undo();
        QCOMPARE(store.text(), u"本文ですx"_s);

        // An edit elsewhere keeps what is being composed, so that undo stays in order.
        store.setMarkedText({0, 0}, u"か");
        // Ends the composition with "か" kept as a step of its own, so the first undo takes the "!"
        // and the second the "か".
        store.replace({store.length(), 0}, u"!");
        QVERIFY(!store.hasMarkedText());
        store.undo();
        store.undo();
        QCOMPARE(store.text(), u"本文ですx"_s);
    }

    void composingMayEndInItsOwnNotice()
    {
        TextStore store;
        store.setText(u"本文"_s);
        // Calls back into the store while setMarkedText is still sending its notice, so the
        // composition ends before that call returns.
        connect(&store, &TextStore::settled, &store, &TextStore::unmarkText);
        store.setMarkedText({0, 2}, u"に");
        QVERIFY(!store.hasMarkedText());
        QCOMPARE(store.text(), u"に"_s);
        store.undo();
        QCOMPARE(store.text(), u"本文"_s);
    }
};

QTEST_GUILESS_MAIN(TextStoreTest)
#include "TextStoreTest.moc"
