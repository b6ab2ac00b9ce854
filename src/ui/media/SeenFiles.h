#pragma once

#include "base/Answer.h"
#include "base/NextLook.h"
#include "ui/media/ShownFile.h"

#include <QHash>
#include <QObject>
#include <QSet>
#include <QTimer>

#include <optional>

/// What files were like when they were last looked at.
///
/// Whoever paints or lays out asks for the same files again and again, and a drive may take its time: so the answer comes from
/// memory, the file is looked at again in the background, and `changed` tells when it is another one. For the main thread.
class SeenFiles : public QObject {
    Q_OBJECT
public:
    static SeenFiles &shared();
    explicit SeenFiles(QObject *parent = nullptr);

    struct File {
        bool exists = false; ///< folders and the like do, too
        std::optional<ShownFile::Version> version; ///< nothing for what is no file
        friend bool operator==(const File &, const File &) = default;
    };
    /// Nothing while nobody has seen it yet; most are seen at once.
    std::optional<File> file(const QString &path);
    /// Its drive fails or is away. As long as that lasts, it is asked again now and then, and what was seen before holds.
    bool isRefused(const QString &path) const { return m_refused.contains(path); }
    std::optional<ShownFile::Version> version(const QString &path) { return file(path).value_or(File()).version; }
    bool isMissing(const QString &path);
    /// Files may have changed, or come.
    void lookAgain();

    /// Takes its time; any thread may call it. Nothing while the drive refuses to say.
    static std::optional<File> look(const QString &path);
    /// Somebody else has just looked.
    void tell(const QString &path, const std::optional<File> &file);
    /// Somebody couldn't read it: its drive may fail, though it still knows the file, or the file is gone.
    void doubt(const QString &path);

signals:
    void changed(const QString &path);

private:
    void lookLater(const QString &path);
    void lookAtDue();
    /// Each folder by itself: its drive may be silent.
    void lookInto(const QString &folder, const QStringList &files);
    /// Answers whether that is news.
    bool take(const QString &path, const std::optional<File> &file);

    QHash<QString, File> m_known;
    QHash<QString, Answer> m_first; ///< looks at files that nobody has seen yet
    QSet<QString> m_due;
    QSet<QString> m_refused;
    QSet<QString> m_doubted;
    QSet<QString> m_foldersInHand; ///< that somebody is looking into
    QTimer m_pause;
    NextLook m_nextLook; ///< at what was refused
};
