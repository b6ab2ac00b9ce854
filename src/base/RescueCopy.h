#pragma once

#include "base/FileDescriptor.h"
#include "base/FileTime.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <memory>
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
    /// made. `overwritten`: what the file held before the text is written over it.
    int keep(const QString &file, const QByteArray &text, const QStringList &replaced = {}, const std::optional<NearbyFile> &nearby = {},
             const std::optional<QByteArray> &overwritten = {});
    /// Takes room for copies of this size as long as this object lives: by the time they are needed, the disk may be full. False when it
    /// is already, or can't.
    bool reserve(qint64 bytes);
    /// The file holds the text, or it lies elsewhere.
    void remove();

    struct Left;
    /// Copies whose program has ended, or let go of them.
    static std::vector<Left> left();
    /// Of all in this program, before it ends: a thread that waits for a drive outlasts it, and would hold them as long. For signal
    /// handlers, too.
    static void letGo();

private:
    /// A file that nobody needs but for its room.
    struct Spare {
        QByteArray path;
        FileDescriptor file;
        ~Spare();
    };
    int write(const QByteArray &whole);
    bool writeOverSpare(const QByteArray &whole);

    QString m_name;
    FileDescriptor m_open; ///< locked as long as somebody takes care of it
    std::vector<std::unique_ptr<Spare>> m_spares;
};

struct RescueCopy::Left {
    QString file; ///< that should have held the text
    QByteArray text;
    QByteArray replaced; ///< what stands for the texts that it may take the place of
    RescueCopy copy;
    QString disk = {}; ///< as `MountedDisks::holding` told then
    std::optional<NearbyFile> nearby = {};
    std::optional<QByteArray> overwritten = {}; ///< what the file held before the text was written over it

    bool mayReplace(const QString &text) const;
    /// Whether a file holds pieces of the text and of what that was written over, and nobody else's.
    bool isTorn(const QByteArray &contents) const;
};
