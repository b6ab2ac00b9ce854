/*
 * Checks that folded headings hide their sections and that folds stay right while the text
 * changes. Each test drives a real editor through a small wrapper, which edits the store, places
 * the caret and then tells the editor, in that order. What the layout shows is compared with
 * written lines or, in the random test, with lines worked out anew from the structure and the set
 * of folded headings. Folds are named by the offset at which their heading's line starts, so they
 * have to move with the text.
 */
#include "ui/note-editor/MarkdownEditor.h"

#include <QRandomGenerator>
#include <QSignalSpy>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

struct Note {
    MarkdownEditor editor{EditorStyle()};

    explicit Note(const QString &text)
    {
        editor.setHasTitleLine(true);
        editor.flow().setWidth(500);
        editor.replaceWholeText(text);
    }

    qsizetype find(const QString &part) const { return editor.context().store.text().indexOf(part); }
    void moveTo(qsizetype offset) { editor.setCaret({{offset, 0}, false, true}); }
    void fold(const QString &heading, bool folded = true) { editor.folds().setFolded(folded, find(heading)); }
    void replace(TextRange range, const QString &text)
    {
        editor.store().replace(range, text);
        moveTo(range.location + text.size());
        editor.textDidChange();
    }
    // Needs something to undo, since the result is used without a look. The undo runs first and
    // says where the text changed, and the caret goes there before the editor is told.
    void undo()
    {
        moveTo(editor.store().undo()->location);
        editor.textDidChange();
    }
    /// The lines that aren't folded away.
    QString shown()
    {
        // Lays out every line first, so that the visit doesn't depend on what was laid out before.
        editor.flow().ensureAll();
        QStringList lines;
        editor.flow().visitFrames([&](TextRange line, qreal, qreal) { lines.append(editor.store().view(line).toString().trimmed()); });
        return lines.join(u'|');
    }
    /// What must show: every line outside the sections of folded headings.
    QString expected() const
    {
        // Asks only the structure and the folds, never the layout, so that it can disagree with
        // shown().
        const DocumentStructure &structure = editor.lines().structure();
        QStringList lines;
        qsizetype hiddenUntil = 0;
        for (qsizetype i = 0; i < structure.lines.size(); ++i) {
            const StructureLine &line = structure.lines[i];
            if (line.start >= hiddenUntil)
                lines.append(editor.context().store.view(line.range()).toString().trimmed());
            // A folded heading inside a hidden section still counts here. The larger end wins, or
            // a short inner section would bring back the rest of the outer one.
            if (editor.context().folds.foldedHeadings().contains(line.start))
                hiddenUntil = std::max(hiddenUntil, structure.sectionBody(i)->end());
        }
        return lines.join(u'|');
    }
};

// The lines start at 0, 4, 9, 11, 17, 19 and 24. The section of "## a" holds "### c" and ends at
// 19, where "## e" starts.
const QString sample = u"# t\n## a\nb\n### c\nd\n## e\nf"_s;

} // namespace

class HeadingFoldsTest : public QObject {
    Q_OBJECT

private slots:
    void hideTheirSections()
    {
        Note note(sample);
        note.fold(u"## a"_s);
        QCOMPARE(note.shown(), u"# t|## a|## e|f"_s);
        note.fold(u"# t"_s); // the title
        // Neither the title nor a line that is no heading can be folded, so both calls change
        // nothing.
        note.fold(u"f"_s);
        QCOMPARE(note.shown(), u"# t|## a|## e|f"_s);
        note.fold(u"## a"_s, false);
        note.fold(u"### c"_s);
        QCOMPARE(note.shown(), u"# t|## a|b|### c|## e|f"_s);
        note.fold(u"## a"_s);
        // "d" is hidden twice here, by "### c" and by "## a" around it. One call has to open both.
        QVERIFY(note.editor.folds().unfold(note.find(u"d"_s)));
        QCOMPARE(note.shown(), sample.split(u'\n').join(u'|'));
        QVERIFY(note.editor.folds().foldedHeadings().isEmpty());
    }

    void allAtOnce()
    {
        Note note(sample);
        note.moveTo(note.find(u"d"_s));
        QSignalSpy pushed(&note.editor.folds(), &HeadingFolds::caretPushedOut);
        QSignalSpy changes(&note.editor.folds(), &HeadingFolds::changed);
        note.editor.folds().foldAll();
        QCOMPARE(note.shown(), u"# t|## a|## e"_s);
        QCOMPARE(pushed.size(), 1);
        // The caret was in "d", at 17. It lands at 8, the end of the line "## a", because the end
        // of "### c" would be hidden as well.
        QCOMPARE(pushed.first().first().toLongLong(), note.find(u"\nb"_s));
        note.editor.folds().unfoldAll();
        QCOMPARE(note.shown(), sample.split(u'\n').join(u'|'));
        QCOMPARE(changes.size(), 2);
        // With nothing folded there is nothing to tell, so the count stays at 2.
        note.editor.folds().unfoldAll();
        QCOMPARE(changes.size(), 2);
    }

    void travelWithTheText()
    {
        Note note(sample);
        note.fold(u"## a"_s);
        // Two units in front of the heading move it from 4 to 6, and its fold along with it.
        note.replace({4, 0}, u"x\n"_s);
        QCOMPARE(note.shown(), u"# t|x|## a|## e|f"_s);
        QCOMPARE(note.editor.folds().foldedHeadings(), QSet<qsizetype>{note.find(u"## a"_s)});
        note.replace({note.find(u"## e"_s), 3}, {}); // now a part of the section above
        QCOMPARE(note.shown(), u"# t|x|## a|b|### c|d|e|f"_s);
        note.fold(u"## a"_s);
        // Without its "## " the line is no heading any more, so its fold goes and its lines show.
        note.replace({note.find(u"## a"_s), 3}, {});
        QCOMPARE(note.shown(), u"# t|x|a|b|### c|d|e|f"_s);
        note.fold(u"### c"_s);
        // "### c" stood at 10 and stands at 11 in the new text, yet it is still folded: the fold
        // is found again by more than its offset.
        note.editor.replaceWholeText(sample); // another program made the headings again
        QCOMPARE(note.shown(), u"# t|## a|b|### c|## e|f"_s);
    }

    void undoShowsWhatItBringsBack()
    {
        Note note(sample);
        note.replace({note.find(u"b"_s), 1}, u"x"_s);
        note.fold(u"## a"_s);
        note.moveTo(0);
        // The undone change lies in the folded section, which opens to show it.
        note.undo();
        QCOMPARE(note.shown(), sample.split(u'\n').join(u'|'));

        note.moveTo(0);
        note.editor.folds().foldAll();
        // Three places in one step, so one undo takes all of them back. The offsets are looked up
        // before anything is replaced.
        note.editor.store().replace({{{2, 1}, u"x"_s}, {{note.find(u"b"_s), 1}, u"x"_s}, {{note.find(u"f"_s), 1}, u"x"_s}});
        note.editor.textDidChange();
        note.undo(); // the first place is to be seen as it is
        QCOMPARE(note.shown(), u"# t|## a|## e"_s);
    }

    void undoBringsBackFoldedSections()
    {
        Note note(sample);
        note.fold(u"## a"_s);
        note.replace(TextRange::between(note.find(u"## a"_s), note.find(u"## e"_s)), {});
        QCOMPARE(note.shown(), u"# t|## e|f"_s);
        QVERIFY(note.editor.folds().foldedHeadings().isEmpty());
        // The fold went with its heading, and comes back with it at 4.
        note.undo();
        QCOMPARE(note.shown(), u"# t|## a|## e|f"_s);
        QCOMPARE(note.editor.folds().foldedHeadings(), QSet<qsizetype>{note.find(u"## a"_s)});
    }

    void holdThroughAnyEdits()
    {
        // A fixed seed, so that a failure comes again with the same steps.
        QRandomGenerator random(7);
        const QStringList pieces{u"x"_s, u"\n"_s, u"## "_s, u"\n### y\nz\n"_s, u"```\n"_s, {}};
        for (int round = 0; round < 20; ++round) {
            Note note(sample + u'\n' + sample);
            QString history;
            for (int step = 0; step < 30; ++step) {
                const qsizetype length = note.editor.store().length();
                // One more than the length, so that the end of the text is a place too.
                const qsizetype place = random.bounded(int(length) + 1);
                const int action = random.bounded(5);
                if (action == 0) {
                    note.editor.folds().toggleAbove(place);
                } else if (action == 1 && note.editor.store().canUndo()) {
                    note.undo();
                } else {
                    const QString &piece = pieces[random.bounded(int(pieces.size()))];
                    // Takes away up to five units, fewer at the end of the text. The empty piece
                    // makes this a plain deletion.
                    note.replace({place, std::min<qsizetype>(random.bounded(6), length - place)}, piece);
                }
                // Also an undo that found nothing and became an edit is noted as action 1.
                history += u"%1@%2 "_s.arg(action).arg(place);
                QVERIFY2(note.shown() == note.expected(),
                         qPrintable(history + u"\nshown    "_s + note.shown() + u"\nexpected "_s + note.expected()));
            }
        }
    }
};

// Runs each private slot above as a test. The .moc file comes after the class because Q_OBJECT is
// used in a source file here.
QTEST_MAIN(HeadingFoldsTest)
#include "HeadingFoldsTest.moc"
