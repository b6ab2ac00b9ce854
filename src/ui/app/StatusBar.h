#pragma once

#include "core/session/DocumentSession.h"

#include <QPointer>
#include <QTimer>
#include <QWidget>

class AlertDialog;
class QLabel;

/// Below the editor: whether the open note is saved, when it was last changed, and how long it is.
class StatusBar : public QWidget {
    Q_OBJECT
public:
    explicit StatusBar(QWidget *parent = nullptr);

    void setSession(DocumentSession *session);
    /// Another open note whose text can't get into its file, if there is one.
    void setOtherUnsaved(DocumentSession *note);
    /// Asks how to settle the note's conflict, if there is one.
    void showConflict();

signals:
    void otherUnsavedPressed(const QString &file);

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    class Warning;

    void refresh();
    /// The first to go when there is little room.
    void fitDate();
    void conflictChanged();

    QPointer<DocumentSession> m_session;
    QPointer<DocumentSession> m_otherUnsaved;
    Warning *m_warning;
    QLabel *m_date;
    QLabel *m_length;
    QPointer<AlertDialog> m_conflict;
    QTimer m_clock;
};
