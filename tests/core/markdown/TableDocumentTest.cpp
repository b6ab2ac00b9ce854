/*
 * Throws random texts full of pipes, line ends and unusual characters at the table code.
 * TableDocument::display turns a note into the form that is edited, and TableDocument::markdown
 * turns it back with the help of the originals kept beside it. The edit and command tests work on
 * the displayed form and compare or count its tables before and after. Each check runs through
 * fuzz, which gives it one generator per seed and stops at the first failure.
 */
#include "base/Lines.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/TableDocument.h"
#include "core/markdown/TableEditing.h"
#include "tests/core/markdown/LinearTime.h"

#include <QTest>

#include <random>

using namespace Qt::StringLiterals;

namespace {

using Random = std::mt19937_64;

QString randomText(Random &random, int length)
{
    // Pipes and line ends are repeated to be drawn more often, and whole table heads are among the
    // pieces, since single signs would seldom form one.
    static const QString pieces[] = {
        u"|"_s, u"|"_s, u"|"_s, u"| a | b |\n| - | :-: |\n"_s, u"|a\\|b|\n|-|\n"_s, u"\n| - |"_s, u"\n"_s, u"\n"_s, u"\n"_s, u"\n\n"_s, u"\r"_s,
        u"\r\n"_s, u"\u0085"_s, u"\u2028"_s, u"\u2029"_s, u"\f"_s, u"\\"_s, u"-"_s, u":"_s, u"`"_s, u"```\n"_s, u" "_s, u"\t"_s, u"\u3000"_s,
        u"あ"_s, u"😀"_s, u"**"_s, u"\uE000"_s, u"\uE001"_s, u"\uE001-|-\uE000"_s, u"\uFDD0"_s, u"\uFDD1"_s, u"\uFDD2"_s, u"# "_s, u"- "_s};
    QString text;
    // Draws from none to length - 1 pieces, so the text may be empty. The length must be above 0,
    // as it divides.
    for (int count = int(random() % quint64(length)); count > 0; --count)
        text += pieces[random() % std::size(pieces)];
    return text;
}

QString described(const QString &text)
{
    QString result;
    // QDebug quotes the text and escapes what can't be seen, such as line separators, so that a
    // failure can be read. The temporary ends with the statement, and the result is complete
    // before it is returned.
    QDebug(&result) << text;
    return result;
}

/// Each table as "rows x columns".
QStringList shapes(const QString &display)
{
    QStringList result;
    for (const TableDocument::Group &group : TableDocument::groups(display))
        result.append(u"%1 x %2"_s.arg(group.cells.size()).arg(group.aligns.size()));
    return result;
}

/// Where an editor lets a selection end: never within a line's marks.
qsizetype outsideMarks(qsizetype location, const QString &text)
{
    const qsizetype start = Lines::lineRange(text, {location, 0}).location;
    // Only ever moves forward, to the first place behind the line's prefix, so a later location
    // never ends up before an earlier one.
    return std::max(location, start + TableDocument::prefixLength(start, text));
}

} // namespace

/// Random texts; VANTU_FUZZ_SECONDS makes it a long run.
class TableDocumentTest : public QObject {
    Q_OBJECT

private:
    static void fuzz(const std::function<void(Random &)> &check)
    {
        const int seconds = qEnvironmentVariableIntValue("VANTU_FUZZ_SECONDS");
        // Ordinary runs take the seeds from 1 to 10,000 and repeat exactly. Long runs begin at a
        // random multiple of a billion, so that two of them hardly cover the same seeds.
        const quint64 first = seconds > 0 ? std::random_device()() * quint64(1'000'000'000) : 1;
        QElapsedTimer timer;
        timer.start();
        quint64 seed = first;
        // A failed QVERIFY leaves only the check it stands in, so the loop has to ask for the
        // failure itself.
        for (; (seconds > 0 ? timer.elapsed() < seconds * 1000 : seed < first + 10'000) && !QTest::currentTestFailed(); ++seed) {
            Random random(seed);
            check(random);
        }
        qInfo("%llu texts in %lld ms", seed - first, timer.elapsed());
    }

private slots:
    void anyTextComesBackAsItWas()
    {
        fuzz([](Random &random) {
            const QString text = randomText(random, 40);
            const TableDocument::Display shown = TableDocument::display(text);
            const QString back = TableDocument::markdown(shown.text, shown.originals);
            QVERIFY2(back == text, qPrintable(described(text) + described(shown.text) + described(back)));
        });
    }

    void everyTableOfANoteCanBeRead()
    {
        fuzz([](Random &random) {
            const QString text = randomText(random, 40).remove(u'\r').remove(u'\u2029');
            const DocumentStructure structure(text);
            for (const TableBlock &table : structure.tables()) {
                // From the start of the table's first line to the end of its last, which must
                // parse as a table without the text around it.
                const TextRange lines = structure.lines[table.firstLine].range().united(structure.lines[table.lastLine].range());
                QVERIFY2(MarkdownTable::parse(text.sliced(lines.location, lines.length)), qPrintable(described(text.sliced(lines.location, lines.length))));
            }
        });
    }

    void editsNeverTearATable()
    {
        fuzz([](Random &random) {
            // Tables stand at both ends, so every random selection has something to damage, even
            // when the middle is empty.
            const QString text = TableDocument::display(u"| a | b |\n| - | - |\n| 1 | |\n"_s + randomText(random, 12) + u"\n\n|c|\n|-|\n|d|\n"_s).text;
            const qsizetype start = outsideMarks(qsizetype(random() % quint64(text.size() + 1)), text);
            // The end is drawn from what follows the start, so it can't lie before it, and the
            // divisor is at least 1.
            const qsizetype end = outsideMarks(start + qsizetype(random() % quint64(text.size() + 1 - start)), text);
            const TextRange range = TextRange::between(start, end);
            const QString typed = QStringList{u""_s, u"x"_s, u"x\ny"_s, u"\n"_s}[random() % 4];

            QStringList expected;
            for (const TableDocument::Group &group : TableDocument::groups(text)) {
                // A table may disappear only if the selection covers all of it or all its cells.
                // Any other must keep its number of rows and columns, and an empty selection takes
                // none.
                const bool isTaken = !range.isEmpty() && (range.contains(group.range) || range.contains(group.cells.front().united(group.cells.back())));
                if (!isTaken)
                    expected.append(u"%1 x %2"_s.arg(group.cells.size()).arg(group.aligns.size()));
            }
            QString after = text;
            // Without safe edits the typing goes in as it is. Several edits are applied one after
            // another to the changed text, so their offsets must hold in the order of the list.
            for (const TextReplacement &edit : TableDocument::safeEdits(range, typed, text).value_or(QList<TextReplacement>{{range, typed}}))
                after = edit.appliedTo(after);
            QVERIFY2(shapes(after) == expected, qPrintable(described(text) + u" %1+%2 "_s.arg(start).arg(range.length) + described(typed) + described(after)));
        });
    }

    void commandsKeepTheNoteWhole()
    {
        fuzz([](Random &random) {
            // The last row is unfinished and has no line end, which puts commands at the very end
            // of the note to the test.
            QString text = TableDocument::display(randomText(random, 12) + u"\n| a | b |\n| - | - |\n| 1 |"_s).text;
            TextRange selection{outsideMarks(qsizetype(random() % quint64(text.size() + 1)), text), 0};
            // Each command starts from the text and selection that the one before left, so a wrong
            // selection shows up in the next.
            for (int times = 0; times < 6; ++times) {
                std::optional<EditResult> result;
                const QList<TableEditing::Action> actions = TableEditing::actions(selection.location, text);
                switch (random() % 6) {
                case 0: result = TableEditing::newline(selection, text); break;
                case 1: result = TableEditing::tab(random() % 2, selection, text, random() % 2); break;
                case 2: result = TableEditing::vertical(random() % 2, selection, 0, text); break;
                case 3: result = TableEditing::insertTable(selection.location, text, random() % 2); break;
                case 4: result = TableEditing::convertTypedTable(selection, text); break;
                default:
                    if (!actions.isEmpty())
                        result = actions[qsizetype(random() % quint64(actions.size()))].result();
                }
                // No result means that the command doesn't apply at this place; the text stays and
                // the next one is drawn.
                if (!result)
                    continue;
                const qsizetype tables = TableDocument::groups(text).size();
                // Some results only move the selection and carry no edit.
                if (result->edit)
                    text = result->edit->appliedTo(text);
                selection = result->selection;
                // Commands may add a table but must not lose one, and the selection has to lie
                // within the new text.
                QVERIFY2(selection.location >= 0 && selection.end() <= text.size() && TableDocument::groups(text).size() >= tables, qPrintable(described(text)));
            }
        });
    }

    void longTextsCostLinearTime()
    {
        const auto lines = [](int divisor) { return QString(u"|a|\n|-|\n\n"_s).repeated(8'000 / divisor); };
        // One head of 30,000 cells above 10,000 rows of a single cell. Filling each row up to the
        // width of the head would make 300 million cells.
        const auto wide = [](int divisor) {
            return u"|"_s + QString(u"a|"_s).repeated(30'000 / divisor) + u"\n|-|\n"_s + QString(u"|a\n"_s).repeated(10'000 / divisor);
        };
        for (const std::function<QString(int)> &made : {std::function<QString(int)>(lines), std::function<QString(int)>(wide)}) {
            QVERIFY(costsLinearTime([&made](int divisor) {
                const QString text = made(divisor);
                const TableDocument::Display shown = TableDocument::display(text);
                // The way back is part of the timed work, so both directions have to be linear.
                QCOMPARE(TableDocument::markdown(shown.text, shown.originals), text);
            }));
        }
    }
};

QTEST_GUILESS_MAIN(TableDocumentTest)
#include "TableDocumentTest.moc"
