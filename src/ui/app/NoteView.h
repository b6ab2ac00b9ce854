#pragma once

#include <QWidget>

class DocumentSession;
class QStackedWidget;
class StatusBar;

/// An open note with its status below it.
class NoteView : public QWidget {
    Q_OBJECT
public:
    explicit NoteView(QWidget *parent = nullptr);

    /// None is allowed: the last one goes on being shown until it goes itself.
    void setSession(DocumentSession *session);
    StatusBar &status() const { return *m_status; }

private:
    /// Editors of closed notes leave it by themselves.
    QStackedWidget *m_editors;
    StatusBar *m_status;
};
