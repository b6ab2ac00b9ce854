#pragma once

#include "base/Setting.h"

#include <QPointer>
#include <QWidget>

class BacklinkList;
class DocumentSession;
class NoteInfoPanel;
class OutlineList;
class QStackedWidget;
class SegmentedPicker;
class ThemedLabel;
class Workspace;

/// Beside the editor: the open note's headings, the notes that link to it, or facts about it.
class InspectorPanel : public QWidget {
    Q_OBJECT
public:
    /// For the notes of a workspace.
    explicit InspectorPanel(Workspace &workspace, QWidget *parent = nullptr);
    /// For a file from elsewhere: nothing links to it.
    explicit InspectorPanel(DocumentSession &file, QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    using Mode = InspectorMode;

    InspectorPanel(Workspace *workspace, const Setting<Mode> &mode, QWidget *parent);
    void addMode(Mode mode);
    void readMode();
    void showSession(DocumentSession *session);
    void showMode();
    QString folder() const;

    Workspace *const m_workspace;
    const Setting<Mode> &m_storedMode;
    Mode m_mode = Mode::Outline;
    QPointer<DocumentSession> m_session;
    SegmentedPicker *m_picker;
    QStackedWidget *m_panels;
    OutlineList *m_outline;
    NoteInfoPanel *m_info;
    BacklinkList *m_backlinks = nullptr; ///< made when somebody looks: only then links are searched for
    ThemedLabel *m_message;
};
