#pragma once

#include "base/SerialQueue.h"
#include "core/workspace/FileWish.h"

#include <QTimer>

/// What the drive has yet to do with notes and folders, written down among the program's own data: when the program ends before
/// that, the next start asks for it again.
class WishRecord {
public:
    WishRecord();

    /// For this workspace from now on. Answers what was left there.
    QList<FileWish> open(const QString &root);
    /// Hardly any drive takes so long that something has to be written.
    void set(const QList<FileWish> &waiting);
    /// Now: the program is about to end.
    void flush();

private:
    void write();

    QString m_root;
    QList<FileWish> m_waiting;
    bool m_isWritten = false;
    QTimer m_soon;
    SerialQueue m_queue{QStringLiteral("WishRecord")};
};
