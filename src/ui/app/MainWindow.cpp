/*
 * Builds the main window and keeps its columns in step with the window's width and the stored
 * settings. A choice of columns or inspector is written to the settings, and their change signal
 * leads back here, where the layout is fitted and applied. ColumnLayout tells what was chosen from
 * what is shown at the present width, while the widths that the user dragged are kept apart from
 * those that fit. The note's pages and the files' pages share their places in the window, and the
 * list's place decides which are seen.
 */
#include "ui/app/MainWindow.h"

#include "base/AppSettings.h"
#include "core/workspace/Workspace.h"
#include "ui/app/AppMenus.h"
#include "ui/app/ColumnSplitter.h"
#include "ui/app/EditorArea.h"
#include "ui/app/EditorHeader.h"
#include "ui/app/ImportSheet.h"
#include "ui/app/StatusBar.h"
#include "ui/app/WindowInFront.h"
#include "ui/app/WindowParts.h"
#include "ui/app/WorkspaceChooser.h"
#include "ui/attachments/FileInspector.h"
#include "ui/attachments/FilterList.h"
#include "ui/attachments/Gallery.h"
#include "ui/commands/KeysAhead.h"
#include "ui/desktop/ScreenFit.h"
#include "ui/desktop/SteadySize.h"
#include "ui/desktop/WindowFrame.h"
#include "ui/inspector/InspectorPanel.h"
#include "ui/navigation/NoteListColumn.h"
#include "ui/navigation/PlaceTitle.h"
#include "ui/navigation/SidebarColumn.h"

#include <QCloseEvent>
#include <QJsonArray>
#include <QMenuBar>
#include <QStackedWidget>
#include <QVBoxLayout>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace {

constexpr QSize leastSize{832, 480};
constexpr QSize leastTile{640, 273}; ///< the list and the editor, with a few lines
constexpr QSize firstSize{1280, 800};

QWidget *column(QWidget *content, ColumnLayout::Width width)
{
    content->setMinimumWidth(width.least);
    content->setMaximumWidth(width.most);
    return content;
}

/// What belongs to the open note, or in its place what belongs to all files, which is made when it is shown first.
QWidget *noteOrFiles(QWidget *ofNote, NoteList &list, const std::function<QWidget *()> &makeOfFiles)
{
    // Page 0 belongs to the note, page 1 to the files. A count of 1 means that the second is not
    // made yet, so makeOfFiles runs once at most.
    auto *pages = new QStackedWidget;
    pages->addWidget(ofNote);
    const auto showPlace = [pages, &list, makeOfFiles] {
        if (list.isAboutFiles() && pages->count() == 1)
            pages->addWidget(makeOfFiles());
        pages->setCurrentIndex(list.isAboutFiles() ? 1 : 0);
    };
    QObject::connect(&list, &NoteList::placeChanged, pages, showPlace);
    // The list may be about files already, and no signal would tell of that.
    showPlace();
    return pages;
}

// The function that makes the gallery is kept and runs later, so the workspace and the gallery
// model must outlive the column.
QWidget *editorColumn(Workspace &workspace, GalleryModel &gallery)
{
    auto *column = new QWidget;
    auto *layout = new QVBoxLayout(column);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(new EditorHeader(workspace));
    layout->addWidget(noteOrFiles(new EditorArea(workspace), workspace.list(), [&] { return new Gallery(workspace, gallery); }), 1);
    return column;
}

} // namespace

// The members are initialized in the order of their declaration: m_gallery must stay before
// m_editor, whose making takes it.
MainWindow::MainWindow(Workspace &workspace)
    : m_workspace(workspace)
    , m_gallery(workspace)
    , m_layout(AppSettings::columnLayout.value())
    , m_columns(new ColumnSplitter)
    , m_editor(editorColumn(workspace, m_gallery))
{
    new ScreenFit(*this, leastSize, leastTile);
    AppMenus::fill(*menuBar(), workspace, [this] { bringForward(); });
    connect(&workspace.imports(), &Imports::progressChanged, this, [this] {
        if (!m_importSheet)
            m_importSheet = new ImportSheet(m_workspace.imports(), this);
    });

    // The order of adding gives the indexes used throughout the class: 0 sidebar, 1 list, 2
    // editor, and 3 the inspector once it is made.
    m_columns->addWidget(column(new SidebarColumn(workspace), ColumnLayout::sidebar));
    auto *list = new NoteListColumn(workspace);
    list->setFileList(new FilterList(m_gallery));
    m_columns->addWidget(column(list, ColumnLayout::noteList));
    m_columns->addWidget(m_editor);
    m_columns->setStretchFactor(2, 1); // the other two keep their width
    setCentralWidget(m_columns);
    m_columns->widget(1)->setFocus(); // the arrow keys lead from note to note
    // First the window's size and the remembered widths, then the inspector, then the columns:
    // their widths depend on both.
    restoreLayout();
    applyInspector();
    applyColumns();

    connect(m_columns, &QSplitter::splitterMoved, this, [this] {
        const QList<int> widths = m_columns->sizes(); // a hidden column has none
        m_sidebarWidth = widths.at(0) ? widths.at(0) : m_sidebarWidth;
        m_listWidth = widths.at(1) ? widths.at(1) : m_listWidth;
        // Without an inspector there may be no fourth entry to read, and a hidden one would give a
        // width of zero.
        m_inspectorWidth = hasInspector() ? widths.at(3) : m_inspectorWidth;
    });
    connect(&workspace.openNotes(), &OpenNotes::activeTitleChanged, this, &MainWindow::updateTitle);
    connect(&workspace.list(), &NoteList::placeChanged, this, &MainWindow::updateTitle);
    connect(&workspace, &Workspace::rootChanged, this, &MainWindow::updateChooser);
    connect(&workspace, &Workspace::restored, this, &MainWindow::updateChooser);
    connect(&workspace, &Workspace::listRequested, this, &MainWindow::showList);
    connect(&Settings::shared(), &Settings::changed, this, [this](const QString &key) {
        if (key == AppSettings::columnLayout.key) {
            m_layout.choose(AppSettings::columnLayout.value());
            makeRoomForChosen();
        } else if (key == AppSettings::showsInspector.key) {
            applyInspector();
        } else {
            return;
        }
        // Comes after either change, since the fit depends on whether the inspector is shown by
        // now.
        m_layout.fit(width(), hasInspector());
        applyColumns();
    });
    updateTitle();
    new WindowParts(*this, [this] { return parts(); });
}

void MainWindow::restoreLayout()
{
    WindowFrame::restore(*this, AppSettings::windowFrame, firstSize);
    new SteadySize(*this);
    const QJsonArray stored = AppSettings::columnWidths.value();
    // At the first start the array is empty: at() then gives an undefined value, and toInt()
    // answers the width that the member already has.
    m_sidebarWidth = stored.at(0).toInt(m_sidebarWidth);
    m_listWidth = stored.at(1).toInt(m_listWidth);
    m_inspectorWidth = stored.at(2).toInt(m_inspectorWidth);
}

void MainWindow::storeLayout() const
{
    WindowFrame::store(*this, AppSettings::windowFrame);
    // restoreLayout() reads the three by position, so the order here must stay the same as there.
    AppSettings::columnWidths.set({m_sidebarWidth, m_listWidth, m_inspectorWidth});
}

void MainWindow::setColumns(ColumnLayout::Columns columns)
{
    if (AppSettings::columnLayout.value() != columns)
        return AppSettings::columnLayout.set(columns); // and hears of it
    // Reached only when the stored choice is the same already, so the steps of the settings'
    // handler are taken here directly.
    m_layout.choose(columns);
    makeRoomForChosen(); // they were chosen before, but the window was too narrow
    m_layout.fit(width(), hasInspector());
    applyColumns();
}

void MainWindow::showList()
{
    // The list can be missing for two reasons. Either the user chose the editor alone, and then
    // the choice itself changes, or the window is too narrow for the chosen columns, and then only
    // the inspector goes.
    if (m_layout.chosen() == ColumnLayout::Columns::EditorOnly)
        setColumns(ColumnLayout::Columns::ListAndEditor);
    else if (m_layout.shown() == ColumnLayout::Columns::EditorOnly)
        setInspectorShown(false); // it took the list's place
}

void MainWindow::setInspectorShown(bool shown) { AppSettings::showsInspector.set(shown); }

void MainWindow::applyInspector()
{
    const bool isShown = AppSettings::showsInspector.value();
    // Made last and added at the end, so the indexes of the other columns stay. Later calls only
    // show or hide it.
    if (isShown && !m_inspector) {
        const auto ofFiles = [this] { return new FileInspector(m_workspace, m_gallery); };
        m_inspector = column(noteOrFiles(new InspectorPanel(m_workspace), m_workspace.list(), ofFiles), ColumnLayout::inspector);
        m_columns->addWidget(m_inspector);
    }
    if (m_inspector)
        m_inspector->setVisible(isShown);
    m_editor->setMinimumWidth(ColumnLayout::leastEditor(isShown));
}

void MainWindow::makeRoomForChosen()
{
    // Runs after choose() and before fit(): it measures the new choice, and fit() must be told
    // whether the inspector is still there.
    if (hasInspector() && width() < ColumnLayout::fitWidth(m_layout.chosen(), true))
        setInspectorShown(false);
}

void MainWindow::applyColumns()
{
    m_columns->widget(0)->setVisible(m_layout.shown() == ColumnLayout::Columns::All);
    m_columns->widget(1)->setVisible(m_layout.shown() != ColumnLayout::Columns::EditorOnly);
    applyWidths();
}

void MainWindow::applyWidths()
{
    // The room limits the wish, but the column's own limits win. With limits of 200 and 400, a
    // wish of 300 in a room of 250 gives 250, and in a room of 150 it gives 200.
    const auto fit = [](int wanted, int room, ColumnLayout::Width width) { return std::clamp(std::min(wanted, room), width.least, width.most); };
    const bool hasSidebar = m_layout.shown() == ColumnLayout::Columns::All;
    const int inspector = hasInspector() ? m_inspectorWidth : 0;
    const int room = width() - ColumnLayout::leastEditor(hasInspector()) - inspector;
    // If the room is 600, the sidebar wants 220 and the list 420, the list gets 380 and the
    // sidebar its full 220, as long as their limits allow it. The sidebar shrinks only when the
    // list is at its least width.
    const int list = fit(m_listWidth, room - (hasSidebar ? m_sidebarWidth : 0), ColumnLayout::noteList);
    const int sidebar = fit(m_sidebarWidth, room - list, ColumnLayout::sidebar);
    // The editor takes what is left. QSplitter ignores the fourth size while there is no
    // inspector.
    m_columns->setSizes({sidebar, list, width() - list - (hasSidebar ? sidebar : 0) - inspector, inspector});
}

void MainWindow::updateTitle()
{
    const QString title = m_workspace.list().isAboutFiles() ? placeTitle(m_workspace.list().place()) : m_workspace.openNotes().activeTitle();
    setWindowTitle(title.isEmpty() ? u"Vantu"_s : title);
}

/// Without a folder nothing else can be done here.
void MainWindow::updateChooser()
{
    // While the workspace is being restored, the columns are disabled but nobody is asked for a
    // folder yet; the restored signal leads here again.
    const bool isNeeded = m_workspace.root().isEmpty() && !m_workspace.isRestoring();
    m_columns->setEnabled(!m_workspace.root().isEmpty());
    if (!isNeeded && m_chooser) {
        m_chooser->deleteLater();
        m_chooser = nullptr;
    } else if (isNeeded && !m_chooser) {
        m_chooser = new WorkspaceChooser(m_workspace, *m_columns);
        m_chooser->show();
    }
}

void MainWindow::bringForward()
{
    updateChooser();
    // Keys are led here only if this window is the one that came to the front, not another that
    // bringToFront() answers.
    if (bringToFront(*this) == this)
        KeysAhead::leadTo(this);
}

void MainWindow::leaveNote()
{
    // A hidden list cannot take the keyboard, so nothing changes then.
    if (QWidget *list = m_columns->widget(1); list->isVisible())
        list->setFocus();
}

void MainWindow::askAboutConflict() { findChild<StatusBar *>()->showConflict(); }

// Gathered anew at each call, because the inspector may be made long after the constructor has
// handed this function on.
QWidgetList MainWindow::parts() const
{
    QWidgetList parts{m_columns->widget(0), m_columns->widget(1)};
    parts += m_editor->findChildren<QWidget *>(Qt::FindDirectChildrenOnly);
    parts.append(findChild<StatusBar *>());
    if (m_inspector)
        parts.append(m_inspector);
    return parts;
}

void MainWindow::resizeEvent(QResizeEvent *event)
{
    QMainWindow::resizeEvent(event);
    // Only what is shown follows the width. The choice stays, so a wider window can bring the
    // columns back.
    m_layout.fit(width(), hasInspector());
    applyColumns();
}

void MainWindow::closeEvent(QCloseEvent *event)
{
    // Ignored, so that Qt does not close the window itself. The signal comes last, when the layout
    // is stored and the window hidden.
    event->ignore();
    storeLayout();
    hide();
    if (QWindow *const window = windowHandle())
        window->setPosition(window->position()); // where it opens again; else the desktop finds it another place
    emit closed();
}
