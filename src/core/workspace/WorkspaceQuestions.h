#pragma once

#include "base/FileError.h"

#include <QString>
#include <QStringList>

#include <functional>
#include <optional>

/// A question with buttons, or a message with one.
struct Question {
    QString message;
    QString detail;
    QStringList buttons;  ///< in this order, the first one leading
    int destructive = -1; ///< the button that loses something
    int onDismissal = -1; ///< the answer when the question is closed without a button; -1: the last button
    bool isWarning = true;
};

/// What the workspace asks the user. The window answers; in a tool nobody does, and the cautious answer holds.
class WorkspaceQuestions {
public:
    virtual ~WorkspaceQuestions() = default;

    /// Answers the number of the button once it is chosen; the event loop runs meanwhile.
    virtual int ask(const Question &question) = 0;
    /// The same without waiting: a sheet on the window. `then` isn't called when the window goes first.
    virtual void ask(const Question &question, std::function<void(int button)> then) = 0;
    /// Says that something could not be done, and why.
    void tell(const QString &message, const FileError &error);
    /// Nobody loses text without having agreed to it. `files`: whose text is nowhere but in the program; `consequence`: what would
    /// lose it. The second button does that all the same.
    bool mayLose(const QStringList &files, const QString &consequence, const QStringList &buttons);
    /// A new name for something, from a sheet with the present one. `then` is only called when the user agrees.
    virtual void askName(const QString &title, const QString &name, std::function<void(const QString &name)> then) = 0;
    /// A folder to keep notes in; nothing when the panel is cancelled.
    virtual std::optional<QString> chooseFolder(const QString &message, const QString &acceptButton) = 0;
};

/// Nobody is there: answers as if each question were closed.
class NoQuestions : public WorkspaceQuestions {
public:
    int ask(const Question &question) override
    {
        return question.onDismissal >= 0 ? question.onDismissal : int(question.buttons.size()) - 1;
    }
    void ask(const Question &question, std::function<void(int)> then) override { then(ask(question)); }
    void askName(const QString &, const QString &, std::function<void(const QString &)>) override {}
    std::optional<QString> chooseFolder(const QString &, const QString &) override { return {}; }
};
