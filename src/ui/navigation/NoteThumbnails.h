#pragma once

#include <QImage>

#include <optional>

class NoteSummary;

/// A small picture of an attachment.
struct NoteThumbnail {
    enum class Kind { Photo, Document, Icon };

    QImage image;
    Kind kind = Kind::Photo;
};

/// Where the rows of notes get the pictures of their first attachments.
class NoteThumbnails {
public:
    virtual ~NoteThumbnails() = default;

    /// At once: nothing while there isn't one yet.
    virtual std::optional<NoteThumbnail> thumbnail(const NoteSummary &note) = 0;
};
