/*
 * Checks, without showing anything on the screen, that the two ends of the new-note button give
 * different tooltips and that the sidebar cannot be dragged too narrow for its buttons.
 */
#include "base/InterfaceText.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/MemoryEditor.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"
#include "ui/app/MainWindow.h"
#include "ui/app/NewNoteButton.h"

#include <QApplication>
#include <QHelpEvent>
#include <QSplitter>
#include <QTemporaryDir>
#include <QToolTip>

using namespace Qt::StringLiterals;

void Sections::windowParts()
{
    // Declared first, so the folder is removed only after the window, the button and the workspace
    // are gone.
    const QTemporaryDir folder;
    NoQuestions nobody;
    MemoryEditor *editor = nullptr;
    Workspace workspace(nobody);
    workspace.openNotes().editorFactory = MemoryEditor::factory(editor);
    workspace.openFolder(folder.path());

    NewNoteButton button(workspace);
    button.setAttribute(Qt::WA_DontShowOnScreen);
    button.show();
    const auto tip = [&button](int x) {
        const QPoint place(x, button.height() / 2);
        QHelpEvent event(QEvent::ToolTip, place, button.mapToGlobal(place));
        QApplication::sendEvent(&button, &event);
        return QToolTip::text();
    };
    // QToolTip holds one text for the whole application, so each tip is read right after its own
    // event; the braces evaluate the left one first.
    SelfTest::same(u"新規メモ分割ボタンのツールチップを左と ⌄ で別々に設定できる"_s, QStringList{tip(4), tip(button.width() - 3)},
                   QStringList{u"新規メモ（Ctrl+N）"_s, interfaceText(u"テンプレートから新規メモ")});
    QToolTip::hideText();

    MainWindow window(workspace);
    window.setAttribute(Qt::WA_DontShowOnScreen);
    window.resize(1200, 700);
    window.show();
    QApplication::processEvents();
    auto *columns = window.findChild<QSplitter *>();
    if (!columns)
        throw SelfTest::Missing(u"The window's columns"_s);
    QList<int> widths = columns->sizes();
    // Asks for less than the sidebar needs. The splitter holds to the column's minimum, so the
    // width read back below is that minimum and not 120.
    widths[0] = 120;
    columns->setSizes(widths);
    QApplication::processEvents();
    const int width = columns->sizes().at(0);
    SelfTest::report(u"サイドバーは上の部品（新規フォルダ・開閉）が収まる幅より狭くならず、ツールバーがあふれない"_s, width >= 184 && width <= 215, QString::number(width));
}
