#pragma once

#include "base/FileDescriptor.h"
#include "base/NextLook.h"
#include "base/SerialQueue.h"

#include <QObject>
#include <QStringList>

#include <memory>

class Workspace;
class WorkspaceQuestions;

/// Texts that were never saved, since the program was killed, or their file or disk was gone when they were closed.
class RescuedTexts : public QObject {
    Q_OBJECT
public:
    explicit RescuedTexts(WorkspaceQuestions &questions) : m_questions(questions) {}

    /// Puts what is left into its files, but for those of a folder that is still missed, and new notes of folders that were open
    /// lately: another call, when that one is open, finds them. Where files have changed since, it goes into others that people find,
    /// and they are told once where. What a failing drive doesn't take now is tried again, and so is what waits for a disk that is away,
    /// whenever one comes. `workspace` lives longer.
    void bringBack(Workspace &workspace);

private:
    void tellOfWaiting(QStringList texts);

    WorkspaceQuestions &m_questions;
    FileDescriptor m_diskSignal; ///< tells that disks come or go
    QStringList m_toldOf; ///< texts that wait for a disk
    NextLook m_nextTry;
    std::shared_ptr<void> m_heldBack; ///< what was asked for with files, until the texts are in theirs
    SerialQueue m_queue{QStringLiteral("Vantu.rescued")};
};
