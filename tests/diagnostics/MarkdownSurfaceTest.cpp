/*
 * Plays typed text and named commands into a RuleProbe and compares the text and selection that
 * come out. Each row writes the caret or the two ends of a selection as ‸ in both the starting and
 * the expected text, so one string holds everything there is to compare.
 */
#include "diagnostics/RuleProbe.h"

#include <QRegularExpression>
#include <QTest>

using namespace Qt::StringLiterals;

class MarkdownSurfaceTest : public QObject {
    Q_OBJECT
private slots:
    /// What people know from notes works wherever Markdown is written.
    void keysAndCommands_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("steps"); ///< commands, and what is typed in quotes, "␣" for a blank
        QTest::addColumn<QString>("expected");
        const auto row = [](const char *name, const QString &text, const QString &steps, const QString &expected) {
            QTest::newRow(name) << text << steps << expected;
        };
        row("a style waits for the next letter", u"a ‸"_s, u"mdBold \"x\" \"y\""_s, u"a **xy‸**"_s);
        // Markdown opens no emphasis before a blank, so the blank has to land in front of the
        // marks.
        row("a blank goes before it", u"a‸"_s, u"mdBold mdItalic \"␣\" \"x\""_s, u"a ***x‸***"_s);
        row("another place lets it go", u"ab‸"_s, u"mdBold moveLeft \"x\""_s, u"ax‸b"_s);
        row("not in code", u"`a‸b`"_s, u"mdBold \"x\""_s, u"`ax‸b`"_s);
        row("a selection", u"‸ab‸ c"_s, u"mdHighlight"_s, u"==‸ab‸== c"_s);
        row("a list goes on", u"- [x] a‸"_s, u"insertNewline insertTab \"b\" undo"_s, u"- [x] a\n\t- [ ] ‸"_s);
        row("a tab elsewhere", u"a‸"_s, u"insertTab"_s, u"a\t‸"_s);
        row("a fence that stands there", u"```c‸"_s, u"insertNewline \"a\" insertNewline \"`\" \"`\" \"`\""_s, u"```c\na\n```‸"_s);
        row("a footnote", u"a‸ b"_s, u"mdInsertFootnote"_s, u"a[^1] b\n\n[^1]: ‸"_s);
    }
    void keysAndCommands()
    {
        QFETCH(QString, text);
        QFETCH(QString, steps);
        QFETCH(QString, expected);
        const qsizetype first = text.indexOf(u'‸'), last = text.lastIndexOf(u'‸');
        // With one mark, last - 1 lies before first and max makes the range empty. In "‸ab‸ c" the
        // marks are at 0 and 3; taking out the first shifts the second, which gives 0 to 2.
        RuleProbe cell(text.remove(u'‸'), TextRange::between(first, std::max(first, last - 1)));
        // Splits at blanks before a small letter or a quote, so a typed blank has to be written as
        // ␣.
        for (QString step : steps.split(QRegularExpression(u" (?=[a-z\"])"_s))) {
            if (step.startsWith(u'"'))
                cell.type(step.remove(u'"').replace(u'␣', u' '));
            else
                cell.perform(step);
        }
        QString shown = cell.text();
        // The end mark goes in first, since a mark at the start would shift the end by one.
        if (const TextRange range = cell.selection(); !range.isEmpty())
            shown.insert(range.end(), u'‸');
        QCOMPARE(shown.insert(cell.selection().location, u'‸'), expected);
    }
};

QTEST_MAIN(MarkdownSurfaceTest)
#include "MarkdownSurfaceTest.moc"
