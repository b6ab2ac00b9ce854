#pragma once

#include "base/Answer.h"
#include "ui/media/ShownFile.h"

#include <QHash>
#include <QObject>
#include <QSet>
#include <QThreadPool>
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
    ~SeenFiles() override;

    struct File {
        bool exists = false; ///< folders and the like do, too
        std::optional<ShownFile::Version> version; ///< nothing for what is no file
        friend bool operator==(const File &, const File &) = default;
    };
    /// Nothing while nobody has seen it yet; most are seen at once.
    std::optional<File> file(const QString &path);
    std::optional<ShownFile::Version> version(const QString &path) { return file(path).value_or(File()).version; }
    bool isMissing(const QString &path);
    /// Files may have changed, or come.
    void lookAgain();

    /// Takes its time; any thread may call it.
    static File look(const QString &path);
    /// Somebody else has just looked.
    void tell(const QString &path, const File &file);

signals:
    void changed(const QString &path);

private:
    void lookAtDue();

    QHash<QString, File> m_known;
    QHash<QString, Answer> m_first; ///< looks at files that nobody has seen yet
    QSet<QString> m_due;
    bool m_isLooking = false;
    QTimer m_pause;
    QThreadPool m_threads; // last: its threads end before the rest goes
};
