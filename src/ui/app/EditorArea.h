#pragma once

#include <QStackedWidget>

class DocumentSession;
class StatusBar;
class ThemedLabel;
class Workspace;

/// The open note with its status below it, or a word on why there is none.
class EditorArea : public QStackedWidget {
    Q_OBJECT
public:
    explicit EditorArea(Workspace &workspace, QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    void showActiveNote();
    void showEditor(DocumentSession &session);
    void tellOfOtherQuestions();
    void explainEmptiness();

    Workspace &m_workspace;
    QWidget *m_note;
    /// Editors of closed notes leave it by themselves.
    QStackedWidget *m_editors;
    StatusBar *m_status;
    ThemedLabel *m_message;
};
