#pragma once

#include "core/workspace/WorkspaceQuestions.h"

/// Answers every question with its first button or the name that is wanted, and remembers what was asked.
class Agreeing : public NoQuestions {
public:
    int ask(const Question &question) override
    {
        asked.append(question.message + u'|' + question.detail);
        return 0;
    }
    void ask(const Question &question, std::function<void(int)> then) override { then(ask(question)); }
    void askName(const QString &, const QString &, std::function<void(const QString &)> then) override { then(wantedName); }
    QStringList asked;
    QString wantedName;
};
