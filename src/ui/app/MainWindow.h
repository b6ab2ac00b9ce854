#pragma once

#include "ui/app/ColumnLayout.h"
#include "ui/attachments/GalleryModel.h"

#include <QMainWindow>

class ImportSheet;
class QSplitter;
class Workspace;
class WorkspaceChooser;

/// The program's one window: places on the left, the notes beside them, the open note on the right.
///
/// Closing only hides it.
class MainWindow : public QMainWindow {
    Q_OBJECT
public:
    explicit MainWindow(Workspace &workspace);

    ColumnLayout::Columns columns() const { return m_layout.shown(); }
    /// The user's choice, which is remembered.
    void setColumns(ColumnLayout::Columns columns);
    void showList();
    bool hasInspector() const { return m_inspector && !m_inspector->isHidden(); }
    /// Remembered, too.
    void setInspectorShown(bool shown);
    void bringForward();
    /// The note that was written in is gone: the keyboard goes to the list.
    void leaveNote();
    /// Asks how to settle the shown note's conflict, if there is one.
    void askAboutConflict();
    /// Remembers size and columns for the next start.
    void storeLayout() const;

signals:
    void closed();

protected:
    void resizeEvent(QResizeEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    void restoreLayout();
    void applyColumns();
    void applyInspector();
    /// The columns that were just chosen go before the inspector.
    void makeRoomForChosen();
    /// The user's widths as far as the editor keeps its room: the list gives way first.
    void applyWidths();
    void updateTitle();
    void updateChooser();
    QWidgetList parts() const;

    Workspace &m_workspace;
    GalleryModel m_gallery;
    ColumnLayout m_layout;
    QSplitter *m_columns;
    QWidget *m_editor;
    QWidget *m_inspector = nullptr; ///< made when it is shown first
    int m_sidebarWidth = ColumnLayout::sidebar.ideal;
    int m_listWidth = ColumnLayout::noteList.ideal;
    int m_inspectorWidth = ColumnLayout::inspector.ideal;
    WorkspaceChooser *m_chooser = nullptr;
    ImportSheet *m_importSheet = nullptr; ///< made for the first import
};
