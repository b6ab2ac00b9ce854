/*
 * Checks how DocumentStructure sorts the lines of a text into kinds and blocks. Most expectations
 * are written in a short form, which shortForm builds from each StructureLine, so one string shows
 * kind, marker, list level and membership of all lines. Further tests look at the lookups for
 * callouts, code blocks, sections and footnotes. The last ones compare structures that are updated
 * edit by edit with fresh ones, and make sure that reading takes linear time.
 */
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/TitleLine.h"
#include "tests/core/markdown/LinearTime.h"

#include <QRandomGenerator>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

DocumentStructure structureOf(const QString &text)
{
    return DocumentStructure(text, TitleLine::frontMatterEnd(text));
}

/// A line in short: its kind with level and marker, then what it belongs to.
QString shortForm(const StructureLine &line)
{
    // Indexed by the type of the kind, so the order has to match the enumeration.
    static const char *const names[] = {"h", "bullet", "ordered", "task", "quote", "note", "blank", "body", "fence", "code", "rule", "images", "row", "align"};
    const StructureLineKind &kind = line.kind;
    QString text = QLatin1StringView(names[kind.type]);
    if (kind.level)
        text += QString::number(kind.level);
    if (kind.checked)
        text += u'x';
    // The marker is the number of units before the text, indentation included: "    - b" gives
    // bullet/6, and with its list level bullet/6>1.
    if (kind.marker)
        text += u'/' + QString::number(kind.marker);
    if (line.level)
        text += u'>' + QString::number(line.level);
    // Table, code block and callout are optionals that count from 0, so their first number is
    // printed too, while a level of 0 is left out. A quote gives its depth and, if there is a list
    // in it, that list's level behind a plus: quote/6q1+1.
    if (line.table)
        text += u"t%1"_s.arg(*line.table);
    if (line.codeBlock)
        text += u"c%1"_s.arg(*line.codeBlock);
    if (line.callout)
        text += u"!%1"_s.arg(*line.callout);
    if (line.quote)
        text += u"q%1"_s.arg(line.quote->depth) + (line.quote->list ? u"+%1"_s.arg(line.quote->listLevel) : QString());
    return text;
}

QString shortForm(const QString &text, Dialect dialect = Dialect::Full)
{
    QStringList lines;
    for (const StructureLine &line : DocumentStructure(text, TitleLine::frontMatterEnd(text), {}, dialect).lines)
        lines.append(shortForm(line));
    return lines.join(u' ');
}

} // namespace

class DocumentStructureTest : public QObject {
    Q_OBJECT

private slots:
    void kinds_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("lines");
        const auto row = [](const char *name, const QString &text, const QString &lines) { QTest::newRow(name) << text << lines; };
        row("empty", u""_s, u"blank"_s);
        // CRLF is one break and U+2029 ends a line as well, but U+2028 doesn't, so "b" and "c"
        // share a line. The text behind the last break counts as a line of its own, even when
        // empty.
        row("line ends", u"a\r\nb\u2028c\u2029\rd\n"_s, u"body body blank body blank"_s);
        // A lone # is a heading on the first line and plain text on the second. The row with front
        // matter shows that the first line behind it counts as such too.
        row("headings", u"#\n#\n####### x\n#x\n##\tx\n###"_s, u"h1/1 body body body h2/3 body"_s);
        row("spaces are text", u"   "_s, u"body>1"_s);
        row("items", u"- [x]\n- [x]y\n- [ ] a\n-\tx\n1) x\n123. x\n1.\n-"_s,
            u"taskx/5 bullet/2 task/6 bullet/2 ordered/3 ordered/5 body body"_s);
        row("rules", u"- - -\n  ***\na\n---\n--"_s, u"rule rule>1 body rule body"_s);
        // A lone > continues a quote but doesn't begin one: the second line belongs to the quote,
        // the fourth follows a body line and doesn't. A > without a space behind it is text, or no
        // further level.
        row("quotes", u"> a\n>\n>> a\n>\n>a\n> > x\n> >x\n>   - x\n> 1. x"_s,
            u"quote/2q1 quote/1q1 body body body quote/4q2 quote/2q1 quote/6q1+1 quote/5q1+0"_s);
        row("footnote definitions", u"[^1]: text\n[^a b]: x\n[^]: x"_s, u"note/6 body body"_s);
        // An alignment row needs a row above it, so the one behind the blank line is text. "| d |"
        // would belong to the second table, but the alignment row below it makes it the header of
        // a third.
        row("tables", u"| a |\n|---|\n| 1 |\n\n|---|\n| b |\n|:-:|\n| c |\n| d |\n|---|\n|:|"_s,
            u"rowt0 alignt0 rowt0 blank body rowt1 alignt1 rowt1 rowt2 alignt2 rowt2"_s);
        // Block 1 isn't closed by other signs or by a fence with text behind it, but a longer
        // fence closes it. A backtick behind the opening fence rules a fence out, and block 2
        // isn't closed by a shorter one.
        row("fences", u"```swift\n~~~\n``` x\n````\n```a`b\n~~~~\n~~~\n~~~~~"_s, u"fencec1 codec1 codec1 fencec1 body fencec2 codec2 fencec2"_s);
        // The less indented line f ends block 2 although no fence closes it, and "end" does the
        // same to block 4. Block 3 opens on the line of its item, which is still reported as a
        // bullet. Once "end" has closed the list, four spaces are too many for a fence, so that
        // line is text.
        row("code in lists", u"- a\n\t```\n\t- b\n\n\t```\n1. c\n    - d\n\n      ```\n      #e\n  f\n- ```js\n  - g\n  ```\n- h\n    ```\nend\n    ```\n- i"_s,
            u"bullet/2 fence>1c1 code>1c1 codec1 fence>1c1 ordered/3 bullet/6>1 blank fence>3c2 code>3c2 body>1 bullet/2 code>1c3 fence>1c3 "
            u"bullet/2 fence>2c4 body body>2 bullet/2"_s);
        row("code deeper in a list than needed", u"- a\n        ```\n        b\n        ```\n  c"_s, u"bullet/2 fence>4c1 code>4c1 fence>4c1 body>1"_s);
        // Signs for lists and inner quotes are code while a block is open. Block 2 belongs to the
        // item and ends with "> e", which isn't indented, and the end of the quote ends block 3.
        row("code in quotes", u"> ```\n> - a\n> > b\n>\n> ```\n> - c\n>   ```\n>   d\n> e\n> ```\nf"_s,
            u"quote/2c1q1 quote/2c1q1 quote/2c1q1 quote/1c1q1 quote/2c1q1 quote/4q1+0 quote/2c2q1 quote/2c2q1 quote/2q1 quote/2c3q1 body"_s);
        // Front matter takes the number 0, which is why blocks of code count from 1.
        row("front matter", u"---\ntitle: x\n---\n#"_s, u"fencec0 codec0 fencec0 h1/1"_s);
        row("images", u"![a](x.png) ![b](y.png)\n![a](x.png)\t![b](y.png)\n![a](b) c"_s, u"images body body"_s);
        // The first indented item sets the step: with four spaces, eight make level 2. After "end"
        // a new list begins and two spaces are enough again.
        row("list levels by four", u"- a\n    - b\n        - c\n\ttext\n\n    1. d\nend\n  - e"_s,
            u"bullet/2 bullet/6>1 bullet/10>2 body>1 blank ordered/7>1 body bullet/4>1"_s);
        row("list levels by three", u"- a\n   - b\n\t- c"_s, u"bullet/2 bullet/5>1 bullet/3>1"_s);
        // The marker covers "> [!WARNING]+ ", 14 units. Inner quotes aren't counted in a callout,
        // and [!TIP] on the second line of a quote doesn't make one.
        row("callouts", u"> [!WARNING]+ Title\n> text\n> - a\n> > b\n\n>[!x]\n\n> a\n> [!TIP]"_s,
            u"quote/14!0 quote/2!0 quote/4!0q1+0 quote/2!0 blank quote/5!1 blank quote/2q1 quote/2q1"_s);
    }

    void kinds()
    {
        QFETCH(QString, text);
        QTEST(shortForm(text), "lines");
    }

    void blocks()
    {
        const DocumentStructure callouts = structureOf(u"> [!WARNING]+ T\n> [!Custom]\n\n> [!Custom]"_s);
        const QList<CalloutBlock> expected{{0, 1, CalloutKind::Warning, u"WARNING"_s, {2, 11}}, {3, 3, {}, u"Custom"_s, {31, 9}}};
        QCOMPARE(callouts.callouts(), expected);

        const QString code = u"```Swift x\n```\n~~~\na\n~~~ b"_s;
        const DocumentStructure blocks(code);
        // The language is the first word behind the fence in lower case, and a block without one
        // gives an empty string.
        QCOMPARE((QStringList{blocks.codeLanguage(1), blocks.codeLanguage(2)}), (QStringList{u"swift"_s, QString()}));
        QCOMPARE(blocks.codeBlockLines(3), (LineSpan{2, 4}));
        QCOMPARE(blocks.lines[4].kind.type, StructureLineKind::Code);
        // The last line begins at 21. With text behind its signs it is code, unless that position
        // is passed as the closing fence, as happens while something is typed there.
        QCOMPARE(DocumentStructure(code, 0, 21).lines[4].kind.type, StructureLineKind::Fence);

        const QString sections = u"# A\n## B\na\n### C\n## D\n## E"_s;
        const DocumentStructure headings(sections);
        // The section of B runs from 9 to 17: it includes the deeper heading C and ends before D,
        // which has the same level. Empty sections and lines that are no headings give nothing.
        QCOMPARE(headings.sectionBody(1), (TextRange{9, 8}));
        QVERIFY(!headings.sectionBody(4) && !headings.sectionBody(5) && !headings.sectionBody(2));
        QCOMPARE(headings.lineIndex(9), 2);
        QCOMPARE(headings.lineIndex(8), 1);
    }

    void footnotes()
    {
        const DocumentStructure notes = structureOf(u"`[^a]` [^b] [^x]\n```\n[^c]\n```\n[^a]: see [^c]\n[^b]: 2\n[^c]:3\n[^d]:\n[^b]: again\n"_s);
        // Numbers follow the first citation: b in the text, then c within the note of a. Notes
        // that aren't cited come after them in the order of their lines. Marks in code don't
        // count, and x has no note and so no number.
        QCOMPARE(notes.footnoteNumbers, (QHash<QString, int>{{u"b"_s, 1}, {u"c"_s, 2}, {u"a"_s, 3}, {u"d"_s, 4}}));
        QCOMPARE(notes.footnoteFirstReference(u"b"_s), 7);
        QCOMPARE(notes.footnoteFirstReference(u"c"_s), 40);
        QVERIFY(!notes.footnoteFirstReference(u"a"_s) && !notes.footnoteFirstReference(u"x"_s));
        QCOMPARE(notes.footnoteLines(), (QHash<QString, qsizetype>{{u"a"_s, 4}, {u"b"_s, 5}, {u"c"_s, 6}, {u"d"_s, 7}}));
        QCOMPARE(notes.footnoteName(8), u"b"_s);
    }

    void theClassicDialectKnowsLess()
    {
        const QString text = u"---\na: b\n---\n> [!TIP] a\n > > b\n[^a]: c\n- d"_s;
        // Front matter, callouts, footnotes and the depth of quotes are unknown here; the two ---
        // are rules.
        QCOMPARE(shortForm(text, Dialect::Classic), u"rule body rule quote/2 quote/3 body bullet/2"_s);
    }

    /// Whatever an edit does, the lines that are taken over are those that a fresh reading gives.
    void editsEqualAFreshReading()
    {
        // The single line break is listed three times to make lines short and structures frequent.
        // The last ideograph takes two units, so an edit can cut it in half.
        const QStringList pieces{u"\n"_s, u"\n"_s, u"\n"_s, u"\r"_s, u"\r\n"_s, u"\u2029"_s, u"\u2028"_s, u"---\n"_s, u"a: b\n"_s, u"```"_s, u"```\n"_s, u"~~~"_s,
                                 u"> "_s, u">"_s, u"[!TIP]"_s, u"- "_s, u"  "_s, u"\t"_s, u"1. "_s, u"[ ] "_s, u"|a|\n"_s, u"|-|\n"_s, u"#"_s, u"# "_s,
                                 u"[^a]"_s, u"[^b]"_s, u"[^a]: "_s, u"[^b]: "_s, u"<!--"_s, u"-->"_s, u"`"_s, u"![a](b)"_s, u"字"_s, u"𠮷"_s, u"\uE001"_s};
        // A fixed seed makes each run go through the same texts and edits, so a failure can be
        // repeated.
        QRandomGenerator random(11);
        const auto randomText = [&](int longest) {
            QString text;
            for (int count = random.bounded(longest); count > 0; --count)
                text += pieces[random.bounded(pieces.size())];
            return text;
        };
        // The variable adds rounds to the 400; when it isn't set it counts as 0.
        const int rounds = qEnvironmentVariableIntValue("VANTU_FUZZ_ROUNDS") + 400;
        for (int round = 0; round < rounds; ++round) {
            QString text = randomText(round % 8 ? 60 : 3000); // long ones are read in sections
            // Blocks that are longer than those, with few other lines.
            const QStringList rows{u"> a\n"_s, u"|a|\n"_s, u"- a\n"_s, u"  - a\n"_s, u"a\n"_s, u"```\n"_s, u"> [!TIP]\n"_s, u"|-|\n"_s, u"\n"_s};
            const QString &row = rows[random.bounded(rows.size())];
            // In every sixteenth round 500 lines follow, about 59 of 60 of them the same, which
            // makes blocks long enough to reach across sections.
            for (int count = round % 16 ? 0 : 500; count > 0; --count)
                text += random.bounded(60) ? row : rows[random.bounded(rows.size())];
            const Dialect dialect = round % 5 ? Dialect::Full : Dialect::Classic;
            DocumentStructure structure(text, TitleLine::frontMatterEnd(text), {}, dialect);
            std::optional<qsizetype> closingFence;
            QList<MarkdownLine> lines = MarkdownParser::lines(text);
            for (int step = 0; step < 20; ++step) {
                const QString before = text;
                const qsizetype start = random.bounded(text.size() + 1);
                // At most nine units are removed, and not more than the text still has behind
                // start. The 1 is added because bounded excludes its upper limit.
                const qsizetype removed = random.bounded(std::min<qsizetype>(text.size() - start, 9) + 1);
                const QString inserted = randomText(4);
                text.replace(start, removed, inserted);
                const TextRange edited{start, inserted.size()};
                // Negative when more is removed than inserted: 2 units for 5 give -3. Positions
                // behind the edit move by it.
                const qsizetype change = inserted.size() - removed;
                // Mostly the same line goes on closing the block.
                if (closingFence && *closingFence > start)
                    *closingFence += change;
                if (random.bounded(5) == 0)
                    closingFence = structure.lines[random.bounded(structure.lines.size())].start;

                const qsizetype frontMatterEnd = TitleLine::frontMatterEnd(text);
                // The result replaces the structure it came from, and the lines below do the same,
                // so a mistake in one step is carried into the next ones of the 20.
                structure = structure.updated(text, edited, change, frontMatterEnd, closingFence);
                lines = MarkdownParser::lines(text, lines, edited, change);
                if (structure != DocumentStructure(text, frontMatterEnd, closingFence, dialect) || lines != MarkdownParser::lines(text))
                    QFAIL(qPrintable(u"%1 with %2 units at %3 replaced by %4"_s.arg(QDebug::toString(before)).arg(removed).arg(start).arg(QDebug::toString(inserted))));
            }
        }
    }

    void anyTextCostsLinearTime_data()
    {
        QTest::addColumn<QString>("text");
        QTest::newRow("nested quotes") << u"> "_s.repeated(10000);
        QTest::newRow("nested quotes on many lines") << u"> > > > > a\n"_s.repeated(10000);
        // Each piece opens or repeats something that could make the reader search ahead again and
        // again. They follow a definition, so that [^a] has a note, and are repeated behind a
        // second line.
        for (const QString &piece : {u"["_s, u"![a]("_s, u"![a]"_s, u"[^a]`"_s, u"[^a"_s, u"[[a"_s, u"*a *a "_s, u"~~"_s, u"- a\n"_s, u" - a\n\n"_s, u"|a|\n"_s, u"> [!a]\n"_s, u"`\n"_s})
            QTest::addRow("%s", qPrintable(piece)) << u"[^a]: x\n"_s + piece.repeated(60000 / piece.size()) + u"\n!"_s + piece.repeated(60000 / piece.size());
    }

    void anyTextCostsLinearTime()
    {
        QFETCH(QString, text);
        QVERIFY(costsLinearTime([&](int divisor) {
            // Cuts the text to a fraction, whose cost is then compared with that of the whole.
            const QString part = text.left(text.size() / divisor);
            const DocumentStructure structure(part);
        }));
    }
};

QTEST_GUILESS_MAIN(DocumentStructureTest)
#include "DocumentStructureTest.moc"
