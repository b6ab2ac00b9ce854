#pragma once

#include "core/session/DocumentSession.h"

#include <QPointer>
#include <QWidget>

class AlertDialog;
class QLabel;

/// Below the editor: whether the open note is saved, when it was last changed, and how long it is.
class StatusBar : public QWidget {
    Q_OBJECT
public:
    explicit StatusBar(QWidget *parent = nullptr);

    void setSession(DocumentSession *session);

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    class Warning;

    void refresh();
    /// The first to go when there is little room.
    void fitDate();
    void showConflict();
    void conflictChanged();

    QPointer<DocumentSession> m_session;
    Warning *m_warning;
    QLabel *m_date;
    QLabel *m_length;
    QPointer<AlertDialog> m_conflict;
};
