#pragma once

#include "core/markdown/Mentions.h"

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

    struct Found;
    /// All references of a note's text.
    static Found find(QStringView text, const QList<Mention> &mentions);
    static Found find(QStringView text);
    static std::optional<AttachmentRef> first(QStringView text);
    static QStringList names(QStringView text);

    friend bool operator==(const AttachmentRef &, const AttachmentRef &) = default;
};

struct AttachmentRef::Found {
    std::optional<AttachmentRef> first; ///< the earliest one stands for the note in lists
    /// The names of all files that the text names in any way, composed and in lower case, each once.
    QStringList names;
};

inline AttachmentRef::Found AttachmentRef::find(QStringView text) { return find(text, Mentions::all(text)); }
inline std::optional<AttachmentRef> AttachmentRef::first(QStringView text) { return find(text).first; }
inline QStringList AttachmentRef::names(QStringView text) { return find(text).names; }

inline size_t qHash(const AttachmentRef &reference, size_t seed = 0)
{
    return qHashMulti(seed, int(reference.kind), reference.target);
}
