#pragma once

#include "core/notes/AttachmentRef.h"
#include "ui/media/FileThumbnail.h"

#include <QDeadlineTimer>
#include <QHash>
#include <QObject>

#include <optional>

class NoteSummary;

/// The pictures of the notes' first attachments, for the rows of notes.
class NoteThumbnails : public QObject {
    Q_OBJECT
public:
    /// Whether the user wants to see them.
    static bool areShown();
    static void setShown(bool shown);

    explicit NoteThumbnails(QObject *parent = nullptr);

    /// Answers at once; nothing for a note that is to have no picture. `side`: of the box for it, in device pixels.
    std::optional<FileThumbnail> thumbnail(const NoteSummary &note, int side);

signals:
    /// There are others now.
    void changed();

private:
    /// Where a note of a folder refers to.
    using Place = std::pair<QString, AttachmentRef>;
    struct Found {
        std::optional<QString> file; ///< nothing while it isn't known, and where there is none
        bool isKnown = false;
        QDeadlineTimer again; ///< when it is looked for anew; over at first
    };
    const Found &find(const Place &place);

    QHash<Place, Found> m_files;
};
