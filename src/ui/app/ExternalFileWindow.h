#pragma once

#include "base/FileDescriptor.h"
#include "core/session/DocumentSession.h"
#include "ui/commands/Commands.h"

#include <QMainWindow>

class InspectorPanel;
class QSplitter;
class StatusBar;

/// A Markdown file from outside the workspace, in a window of its own. It is saved like a note, and no list knows of it.
class ExternalFileWindow : public QMainWindow, public CommandTarget {
    Q_OBJECT
public:
    explicit ExternalFileWindow(std::unique_ptr<DocumentSession> session);
    ~ExternalFileWindow() override;

    DocumentSession &session() const { return *m_session; }
    /// Shown first where none of these lies exactly.
    void keepApartFrom(const QList<ExternalFileWindow *> &others);
    void bringForward();
    /// Shows what others wrote. A file that is read for long, as a large log that grows, rests ten times as long after it.
    void lookForChanges();

    bool performCommand(Command command) override;
    std::optional<CommandState> commandState(Command command) const override;

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    QWidget *makeHeader();
    void showInspector();
    /// Says when the file is changed by others.
    void watch();
    /// Until everything is saved or kept elsewhere, without waiting for it. Then the window goes for good.
    void putAway();
    void askBeforeLosing();

    const std::unique_ptr<DocumentSession> m_session;
    QSplitter *m_columns;
    StatusBar *m_status;
    InspectorPanel *m_inspector = nullptr; ///< made when it is shown first
    const FileDescriptor m_changes; ///< tells what happens in the file's folder
    bool m_isLooking = false, m_isAskedToLook = false;
    bool m_isClosing = false; ///< unless it is brought back
};
