#pragma once

#include "base/RescueCopy.h"
#include "base/SerialQueue.h"

#include <QString>
#include <QStringList>

#include <memory>

/// Keeps the text of an open note safe while its file can't take it, without touching that file's disk or holding anybody up.
/// What is kept when this object goes stays for the next start.
class UnsavedText {
public:
    /// Soon, or after a delay, in the background. `replaced`: what the file holds as long as nobody else changes it.
    /// `nearby`: for a file that is still to be made.
    SerialQueue::Work keep(const QString &file, const QString &text, const QStringList &replaced, std::chrono::milliseconds delay = {},
                           const std::optional<NearbyFile> &nearby = {});
    /// Takes room for a text of this length, for the time when the disk is full.
    void reserve(qsizetype length);
    /// The file holds the text, or nobody wants it any more.
    void remove();
    /// Waits for both. Answers errno's reason why the text could not be kept, else 0.
    int finish() const;
    /// In which all this is done.
    static SerialQueue &queue();

private:
    struct Kept;
    std::shared_ptr<Kept> m_kept;
    bool m_wasKept = false; ///< else there is nothing to wait for
};
