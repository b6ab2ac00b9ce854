#pragma once

#include "base/SerialQueue.h"

#include <QObject>

class Workspace;
class WorkspaceQuestions;

/// Texts that were never saved, since the program was killed, or their file or disk was gone when they were closed.
class RescuedTexts : public QObject {
    Q_OBJECT
public:
    explicit RescuedTexts(WorkspaceQuestions &questions) : m_questions(questions) {}

    /// Puts what is left into its files. Where these have changed since, it goes into others that people find, and they are told once
    /// where. `workspace` lives longer.
    void bringBack(Workspace &workspace);

private:
    WorkspaceQuestions &m_questions;
    SerialQueue m_queue{QStringLiteral("Vantu.rescued")};
};
