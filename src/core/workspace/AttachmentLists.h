#pragma once

#include "core/notes/AttachmentFile.h"
#include "core/notes/NoteSummary.h"
#include "core/notes/RecognisedTexts.h"
#include "core/notes/SearchText.h"
#include "core/notes/ViewOptions.h"

#include <array>
#include <optional>

/// Which attachments somebody wants to see: all, those of one type, or those that nobody needs.
enum class AttachmentFilter { All, Image, Pdf, Video, Audio, Other, Unused, Trash };

namespace AttachmentFilters {

/// In the order of the sidebar; the types come before the last two.
inline constexpr std::array all{AttachmentFilter::All,   AttachmentFilter::Image, AttachmentFilter::Pdf,    AttachmentFilter::Video,
                                AttachmentFilter::Audio, AttachmentFilter::Other, AttachmentFilter::Unused, AttachmentFilter::Trash};
/// As shown.
QString label(AttachmentFilter filter);
/// The type of a file by its name.
AttachmentFilter type(const QString &name);

} // namespace AttachmentFilters

struct ListedAttachment {
    AttachmentFile file;
    bool isRecognisedHit = false; ///< the search found words in what it shows

    friend bool operator==(const ListedAttachment &, const ListedAttachment &) = default;
};

/// All that decides what the gallery lists.
struct AttachmentSource {
    QList<AttachmentFile> files;
    QList<AttachmentFile> trashed;
    /// What may use the files; nothing while that isn't known, and then no file counts as unused.
    std::optional<QList<NoteSummary>> notes;
    QStringList attachmentFolders = {};
    ViewOptions order;
    SearchText::Query query;
    RecognisedTexts recognised;
};

/// The attachments under each filter, searched and in order. A copy costs next to nothing.
class AttachmentLists {
public:
    /// Takes its time with many files. Safe from every thread.
    static AttachmentLists make(const AttachmentSource &source);

    const QList<ListedAttachment> &under(AttachmentFilter filter) const { return m_lists[size_t(filter)]; }

    friend bool operator==(const AttachmentLists &, const AttachmentLists &) = default;

private:
    std::array<QList<ListedAttachment>, AttachmentFilters::all.size()> m_lists;
};
