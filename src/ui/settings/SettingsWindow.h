#pragma once

#include "base/Choices.h"

#include <QDialog>

class QTabWidget;
class SettingsForm;
class Workspace;

/// The program's settings. Each one works as soon as it is chosen.
class SettingsWindow : public QDialog {
    Q_OBJECT
public:
    SettingsWindow(Workspace &workspace, QWidget *parent);

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    void addPage(SettingsPage name, const QString &symbol, QWidget *page);
    QWidget *generalPage();
    QWidget *editorPage();
    QWidget *filesPage();
    void chooseAttachmentsFolder();
    /// Empty when none was chosen.
    QString askForFolder();
    /// As high as the page needs, and the screen allows.
    void fitPage();

    Workspace &m_workspace;
    QTabWidget *m_pages;
};
