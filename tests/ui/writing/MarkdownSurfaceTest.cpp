/*
 * Runs editing commands and typed text against a Markdown surface without an editor around it.
 * CellText holds the text with its flow, structure and blocks, and Cell gives the surface access
 * to them. Cell turns the marks "‸" of a row into the selection, the steps are carried out one by
 * one, and the result is compared as text with the marks put in again.
 */
#include "ui/writing/EditorStyle.h"
#include "ui/writing/MarkdownSurface.h"

#include <QRegularExpression>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

/// A text that stands alone, as a table's cell does: no editor, no scroll area, every line alike.
struct CellText : FlowClient {
    StyledParagraph paragraph(TextRange line) override { return {store.view(line).toString(), {style.body, style.text}}; }

    EditorStyle style;
    TextStore store;
    // Members are initialised from top to bottom, and flow and blocks take references to what
    // stands above them, so the order matters.
    TextFlow flow{store, *this};
    DocumentStructure structure;
    DrawnBlocks blocks{store, structure};
};

class Cell : public MarkdownSurface {
public:
    Cell(CellText &cell, const QString &marked)
        : MarkdownSurface(cell.store, cell.flow)
        , m_cell(cell)
    {
        // Connected before setText(), so that the structure is built for the first text as well as
        // after later edits.
        connect(&cell.store, &TextStore::edited, this, [this] { m_cell.structure = DocumentStructure(text()); });
        cell.store.setText(QString(marked).remove(u'‸'));
        applyStyle();
        // For "‸ab‸ c" the marks are at 0 and 3; the second loses one place to the first, which
        // gives the range 0 to 2. With a single mark max() brings the end back to the start, an
        // empty selection.
        const qsizetype first = marked.indexOf(u'‸');
        setSelectedRange(TextRange::between(first, std::max(first, marked.lastIndexOf(u'‸') - 1)));
    }

    const EditorStyle &editorStyle() const override { return m_cell.style; }
    const DocumentStructure &structure() const override { return m_cell.structure; }
    DrawnBlocks &blocks() const override { return m_cell.blocks; }
    std::optional<InlineSpan> linkAt(qsizetype) const override { return {}; }

private:
    // Not owned: the CellText has to outlive the surface.
    CellText &m_cell;
};

} // namespace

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
        row("a blank goes before it", u"a‸"_s, u"mdBold mdItalic \"␣\" \"x\""_s, u"a ***x‸***"_s);
        row("another place lets it go", u"ab‸"_s, u"mdBold moveLeft \"x\""_s, u"ax‸b"_s);
        row("not in code", u"`a‸b`"_s, u"mdBold \"x\""_s, u"`ax‸b`"_s);
        row("a selection", u"‸ab‸ c"_s, u"mdHighlight"_s, u"==‸ab‸== c"_s);
        // The new item starts unticked, and undo takes back only the typed "b", not the tab.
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
        CellText content;
        Cell cell(content, text);
        // Splits only at a blank followed by a small letter or a quote. A typed blank is written
        // "␣", because a real one before the closing quote would split the step.
        for (QString step : steps.split(QRegularExpression(u" (?=[a-z\"])"_s))) {
            if (step.startsWith(u'"'))
                cell.insertText(step.remove(u'"').replace(u'␣', u' '));
            else
                QVERIFY(cell.performCommand(*CommandTable::named(step)));
        }
        QString shown = cell.text();
        // The end mark goes in first, so that the place of the start still holds.
        if (const TextRange range = cell.selectedRange(); !range.isEmpty())
            shown.insert(range.end(), u'‸');
        QCOMPARE(shown.insert(cell.selectedRange().location, u'‸'), expected);
    }
};

QTEST_MAIN(MarkdownSurfaceTest)
#include "MarkdownSurfaceTest.moc"
