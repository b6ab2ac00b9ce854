#pragma once

#include <QHashFunctions>
#include <QStringList>

#include <optional>

/// A reference from a note's text to a file that belongs to it: a picture, a document, a recording. Never a web address.
struct AttachmentRef {
    enum class Kind {
        Image, ///< a Markdown image
        Embed, ///< a wiki embed, or a wiki link to a PDF
        File,  ///< a Markdown link to a document or a recording
    };

    Kind kind = Kind::Image;
    QString target; ///< as written

    /// The earliest reference, which stands for the note in lists.
    static std::optional<AttachmentRef> first(QStringView text);
    /// The lower-case file names of all references, each once: images, embeds, linked files, then PDFs in wiki links.
    static QStringList names(QStringView text);

    friend bool operator==(const AttachmentRef &, const AttachmentRef &) = default;
};

inline size_t qHash(const AttachmentRef &reference, size_t seed = 0)
{
    return qHashMulti(seed, int(reference.kind), reference.target);
}
