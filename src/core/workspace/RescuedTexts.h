#pragma once

#include "base/SerialQueue.h"

#include <QObject>

class WorkspaceQuestions;

/// Texts that were never saved, since the program was killed, or their file or disk was gone when they were closed.
class RescuedTexts : public QObject {
    Q_OBJECT
public:
    explicit RescuedTexts(WorkspaceQuestions &questions) : m_questions(questions) {}

    /// Puts what is left into files that people find, and says once where they are. `root`: the open folder, where they lie
    /// beside their notes.
    void bringBack(const QString &root);

private:
    WorkspaceQuestions &m_questions;
    SerialQueue m_queue{QStringLiteral("Vantu.rescued")};
};
