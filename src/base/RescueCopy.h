#pragma once

#include "base/FileDescriptor.h"
#include "base/FileTime.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <optional>
#include <vector>

/// By it, a folder is known again wherever its disk is mounted the next time.
struct NearbyFile {
    QString path;
    FileTime modified;

    friend bool operator==(const NearbyFile &, const NearbyFile &) = default;
};

/// A text that isn't safely in its file, kept among the program's own data until it is. Nobody but the user can read it.
///
/// It outlives this object, so that the next start finds what a killed program, or a drive that went away, has left.
class RescueCopy {
public:
    RescueCopy();
    /// A name that was used before stands for the same copy.
    explicit RescueCopy(const QString &name) : m_name(name) {}

    /// Brings the copy up to date, or makes one: the disk has it when this returns. Answers 0 or errno; an older copy stays then.
    /// `replaced`: as long as the file holds one of these texts, nobody else has changed it. `nearby`: for a file that is still to be
    /// made.
    int keep(const QString &file, const QByteArray &text, const QStringList &replaced = {}, const std::optional<NearbyFile> &nearby = {});
    /// The file holds the text, or it lies elsewhere.
    void remove();

    struct Left;
    /// Copies whose program has ended, or let go of them.
    static std::vector<Left> left();
    /// Of all in this program, before it ends: a thread that waits for a drive outlasts it, and would hold them as long. For signal
    /// handlers, too.
    static void letGo();

private:
    QString m_name;
    FileDescriptor m_open; ///< locked as long as somebody takes care of it
};

struct RescueCopy::Left {
    QString file; ///< that should have held the text
    QByteArray text;
    QByteArray replaced; ///< what stands for the texts that it may take the place of
    RescueCopy copy;
    QString disk = {}; ///< as `MountedDisks::holding` told then
    std::optional<NearbyFile> nearby = {};

    bool mayReplace(const QString &text) const;
};
