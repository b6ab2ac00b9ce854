/*
 * Checks the inspector beside a note: outline, backlinks and facts, along with the helpers that
 * prepare their text. initTestCase() writes a small folder of notes and opens it in one workspace
 * and one panel, which the later tests share. They therefore depend on their order: the first
 * expects that no note is open yet, and each finds the panel in the mode the one before left.
 * Tests act through choose() and read the result through rows(), waiting where the answer comes
 * from the background.
 */
#include "base/Settings.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/MemoryEditor.h"
#include "ui/inspector/BacklinkList.h"
#include "ui/inspector/FactText.h"
#include "ui/inspector/InspectorPanel.h"
#include "ui/inspector/NoteInfoPanel.h"
#include "ui/inspector/PanelList.h"

#include <QAbstractButton>
#include <QLabel>
#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

/// Beside the open note 計画, to which two notes of one name and one of the trash link.
class InspectorTest : public QObject {
    Q_OBJECT

    QTemporaryDir m_folder;
    NoQuestions m_nobody;
    MemoryEditor *m_editor = nullptr;
    std::unique_ptr<Workspace> m_workspace;
    // Built on the workspace, so it's declared after it and goes before it.
    std::unique_ptr<InspectorPanel> m_panel;

    // Makes the folders in the name first, as opening a file doesn't create them. A QVERIFY that
    // fails here marks the test as failed but returns from this method alone; the caller goes on.
    void write(const QString &name, const QString &text)
    {
        QVERIFY(QDir(m_folder.path()).mkpath(QFileInfo(name).path()));
        QFile file(m_folder.filePath(name));
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(text.toUtf8());
    }
    // Finds the button by its accessible name, and so also checks that assistive technology is
    // told that name. A missing one fails the test but doesn't end the caller.
    void choose(const QString &title)
    {
        for (auto *button : m_panel->findChildren<QAbstractButton *>()) {
            if (button->accessibleName() == title)
                return button->click();
        }
        QFAIL("no such panel");
    }
    // The rows of the visible lists as they are read aloud, with a bar between them. Nothing comes
    // from a hidden list, so the result is empty in a mode without lists, and two rows have one
    // bar.
    QString rows() const
    {
        QStringList texts;
        for (const auto *list : m_panel->findChildren<PanelList *>()) {
            for (int row = 0; list->isVisible() && row < list->model()->rowCount(); ++row)
                texts.append(list->model()->index(row, 0).data(Qt::AccessibleTextRole).toString());
        }
        return texts.join(u'|');
    }

private slots:
    void initTestCase()
    {
        // Left over from an earlier run, these could open another folder or start the panel in
        // another mode.
        for (const char *key : {"workspace.rootPath", "inspector.mode"})
            Settings::shared().remove(QString::fromLatin1(key));
        write(u"計画.md"_s, u"# 計画\n\n## 春\n種をまく\n### 苗\n"_s);
        write(u"a/メモ.md"_s, u"# メモ\n- [ ] [[計画]]を見る\n"_s);
        write(u"メモ.md"_s, u"# メモ\n> [[計画#春|春の話]]\n"_s);
        write(u".trash/古い.md"_s, u"# 古い\n[[計画]]\n"_s);
        m_workspace = std::make_unique<Workspace>(m_nobody);
        // Set before the first note is opened, since that is when an editor is needed.
        m_workspace->openNotes().editorFactory = MemoryEditor::factory(m_editor);
        QVERIFY(m_workspace->openFolder(m_folder.path()));
        // Four notes were written, but the one in the trash doesn't count as active.
        QTRY_COMPARE(m_workspace->library().activeCount(), 3);
        m_panel = std::make_unique<InspectorPanel>(*m_workspace);
        m_panel->resize(220, 600);
        m_panel->show();
    }
    void cleanupTestCase()
    {
        // The panel holds on to the workspace it was made with, so it has to go first.
        m_panel.reset();
        m_workspace.reset();
    }

    void tellsOfTheOpenNote()
    {
        // No note has been opened yet, so there is nothing to outline.
        QCOMPARE(rows(), QString());
        m_workspace->openNotes().open(m_folder.filePath(u"計画.md"_s));
        QTRY_COMPARE(rows(), u"計画|春|苗"_s);
        choose(u"バックリンク"_s);
        // The line as it's read: the list mark, the box and the brackets are gone.
        QTRY_VERIFY(rows().contains(u"計画を見る"_s));
        QCOMPARE(rows().count(u'|'), 1); // nothing from the trash
        // A row gives the linking note's title and then the context, in which a link with a text
        // of its own shows that text.
        QVERIFY(rows().contains(u"メモ、春の話"_s));
        choose(u"情報"_s);
        QCOMPARE(rows(), QString());
        // Labels count if they are visible; the longer facts are in FactText, whose text is taken
        // as a plain string.
        const auto facts = [this] {
            QStringList facts;
            for (const QLabel *label : m_panel->findChildren<QLabel *>()) {
                if (label->isVisible())
                    facts.append(label->text());
            }
            for (const FactText *text : m_panel->findChildren<FactText *>())
                facts.append(text->toPlainText());
            return facts;
        };
        QTRY_VERIFY2(facts().contains(u"約 1 分"_s), qPrintable(facts().join(u'|'))); // they are counted in the background
        QVERIFY(facts().contains(u"計画.md"_s));
    }

    void longNamesShowToTheirEnd()
    {
        FactText text(m_panel->font(), QPalette::WindowText);
        text.tell(u"計画.md"_s);
        const int line = text.heightForWidth(200);
        // A word of 93 characters without a space: it has to be broken inside to fit the width,
        // and takes at least three lines.
        text.tell(QString(90, u'm') + u".md"_s);
        QVERIFY(text.heightForWidth(200) >= 3 * line);
        text.resize(200, text.heightForWidth(200));
        text.show();
        // Laid out at its final size, the text may not reach past the widget, or its end would be
        // cut off.
        QVERIFY(text.document()->size().width() <= 200 && text.document()->size().height() <= text.height());
    }

    void outlineFollowsTheText()
    {
        QString text = u"# 本\n"_s;
        // With the title this makes 91 rows, so chapter 90 is in row 90, far below what fits in
        // the panel.
        for (int chapter = 1; chapter <= 90; ++chapter)
            text += u"## %1\n"_s.arg(chapter);
        write(u"本.md"_s, text);
        m_workspace->openNotes().open(m_folder.filePath(u"本.md"_s));
        // The test before left the panel on the facts, where there is no list to read.
        choose(u"目次"_s);
        QTRY_VERIFY(rows().endsWith(u"|90"_s));
        NoteOutline &outline = m_workspace->openNotes().active()->outline();
        // The last line, "## 90" with its line break, is six characters long, so this range covers
        // that heading alone. The list must then scroll by itself until its row can be seen.
        outline.viewportChanged(text.size() - 6, text.size());
        const auto *list = m_panel->findChild<PanelList *>();
        QVERIFY(outline.currentHeading());
        QVERIFY(list->viewport()->rect().contains(list->visualRect(list->model()->index(90, 0)).center()));
    }

    void readingTakesItsTime()
    {
        // Five hundred to a minute, rounded up, so that 501 already takes two. Nothing to read
        // gives no time at all rather than zero.
        QCOMPARE(NoteInfoPanel::readingMinutes(0), std::nullopt);
        QCOMPARE(NoteInfoPanel::readingMinutes(500), std::optional(1));
        QCOMPARE(NoteInfoPanel::readingMinutes(501), std::optional(2));
    }

    void contextsShowWhatIsRead_data()
    {
        QTest::addColumn<QString>("line");
        QTest::addColumn<QString>("shown");
        // The line is also the name of its row, so a failure shows which one it was. In the
        // expected text, angle brackets stand around what must be a link.
        const auto row = [](const char *line, const char *shown) { QTest::newRow(line) << QString::fromUtf8(line) << QString::fromUtf8(shown); };
        row("- [ ] see [[Plan|the plan]] and [[Budget#Q1]]", "see <the plan> and <Budget#Q1>");
        // One mark is taken from the front, so the list's dash stays behind the quote's.
        row("> - item [[Note]]", "- item <Note>");
        row("## Heading with [[Note]]", "Heading with <Note>");
        // An embedded file leaves its name without being a link, and brackets inside code stay as
        // they are.
        row("see ![[Image]] `[[A]]` **[b](c.md)**", "see Image [[A]] <b>");
        // With nothing after the bar, the note's name is shown.
        row("[[Note|]]", "<Note>");
        row("12) [[A]][[B]]", "<A><B>");
    }
    void contextsShowWhatIsRead()
    {
        QFETCH(QString, line);
        const BacklinkList::Context context = BacklinkList::context(line);
        QString shown = context.text;
        // From the last link to the first, and in each the end before the start, so that no
        // insertion shifts a place still to be used. With "AB" and links at 0 and 1 it goes "AB>",
        // "A<B>", "A><B>", "<A><B>".
        for (auto link = context.links.rbegin(); link != context.links.rend(); ++link)
            shown.insert(link->end(), u'>').insert(link->location, u'<');
        QTEST(shown, "shown");
    }
};

QTEST_MAIN(InspectorTest)
#include "InspectorTest.moc"
