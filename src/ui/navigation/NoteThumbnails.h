#pragma once

#include <QImage>
#include <QObject>

#include <optional>

class NoteSummary;

/// A small picture of an attachment.
struct NoteThumbnail {
    enum class Kind { Photo, Document, Icon };

    QImage image; ///< none while it is on its way
    Kind kind = Kind::Photo;
};

/// Where the rows of notes get the pictures of their first attachments.
class NoteThumbnails : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    /// Answers at once; nothing for a note that is to have no picture.
    virtual std::optional<NoteThumbnail> thumbnail(const NoteSummary &note) = 0;

signals:
    /// More of them are there now.
    void loaded();
};
