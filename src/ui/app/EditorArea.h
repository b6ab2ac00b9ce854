#pragma once

#include <QStackedWidget>

class NoteView;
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
    void tellOfOtherUnsaved();
    void explainEmptiness();

    Workspace &m_workspace;
    NoteView *m_note;
    ThemedLabel *m_message;
};
