/*
 * Declares the dialogs' link to a window that may be missing, hidden or replaced while the program
 * runs; each question looks up its parent when it is asked.
 */
#pragma once

#include "core/workspace/WorkspaceQuestions.h"

#include <QPointer>
#include <QWidget>

/// Asks the user over the window, or by itself while that is hidden.
class WindowQuestions : public WorkspaceQuestions {
public:
    explicit WindowQuestions(QWidget *window = nullptr) : m_window(window) {}
    void setWindow(QWidget *window) { m_window = window; }

    int ask(const Question &question) override;
    void ask(const Question &question, std::function<void(int)> then) override;
    void askName(const QString &title, const QString &name, std::function<void(const QString &name)> then) override;
    std::optional<QString> chooseFolder(const QString &message, const QString &acceptButton) override;

private:
    QWidget *parent() const { return m_window && m_window->isVisible() ? m_window.data() : nullptr; }

    // Becomes null by itself when the window is destroyed, so that parent() then answers nullptr
    // instead of a dangling pointer.
    QPointer<QWidget> m_window;
};
