/*
 * Sorts a folder's attachments into one list for each filter. The present files and those in the
 * trash are each searched and put in order once; the lists by type and the unused files are then
 * picked out of the finished list of present files, so they take over its order and its search
 * result. Everything comes from the source that is passed in, and no state is kept between calls.
 */
#include "core/workspace/AttachmentLists.h"

#include "base/InterfaceText.h"
#include "base/NameOrder.h"
#include "core/markdown/FileExtensions.h"

#include <QFileInfo>
#include <QSet>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// A term may stand in the folded name or in the text recognised for the file, and different terms
// may be found in different places. Every included term has to occur, and a single excluded one in
// either place drops the file.
bool passesSearch(const AttachmentFile &file, const AttachmentSource &source)
{
    if (source.query.isEmpty())
        return true;
    const QString name = SearchText::fold(file.name);
    const auto occurs = [&](const QString &term) { return name.contains(term) || source.recognised.contains(file.name, term); };
    return std::ranges::all_of(source.query.include, occurs) && std::ranges::none_of(source.query.exclude, occurs);
}

/// Files with the same value keep their order.
template <typename ValueOf> QList<ListedAttachment> listBy(ValueOf valueOf, const QList<AttachmentFile> &files, const AttachmentSource &source)
{
    // The value to sort by is worked out once for each file instead of at each comparison. The
    // pointers lead into `files`, which must not change before the list is built.
    std::vector<std::pair<std::invoke_result_t<ValueOf, const AttachmentFile &>, const AttachmentFile *>> found;
    for (const AttachmentFile &file : files) {
        if (passesSearch(file, source))
            found.emplace_back(valueOf(file), &file);
    }
    // For descending order the operands change places. Negating the comparison would call equal
    // values smaller than each other, which a sort doesn't allow, and reversing the result would
    // turn round files with the same value.
    std::stable_sort(found.begin(), found.end(), [ascending = source.order.ascending](const auto &left, const auto &right) {
        return ascending ? left.first < right.first : right.first < left.first;
    });
    QList<ListedAttachment> list;
    list.reserve(qsizetype(found.size()));
    for (const auto &[value, file] : found)
        list.append({*file, source.recognised.matches(file->name, source.query.include)});
    return list;
}

QList<ListedAttachment> list(const QList<AttachmentFile> &files, const AttachmentSource &source)
{
    switch (source.order.key) {
    case SortKey::Title: return listBy([](const AttachmentFile &file) { return NameOrder::Key(file.name); }, files, source);
    case SortKey::Modified: return listBy([](const AttachmentFile &file) { return file.modified; }, files, source);
    case SortKey::Created: return listBy([](const AttachmentFile &file) { return file.created; }, files, source);
    }
    return {};
}

// One set is enough for both, since a file is in use whether a note names it as an attachment or
// links to it.
QSet<QString> usedNames(const QList<NoteSummary> &notes)
{
    QSet<QString> names;
    for (const NoteSummary &note : notes) {
        names.unite({note->attachmentNames.begin(), note->attachmentNames.end()});
        names.unite({note->linkKeys.begin(), note->linkKeys.end()});
    }
    return names;
}

} // namespace

QString AttachmentFilters::label(AttachmentFilter filter)
{
    switch (filter) {
    case AttachmentFilter::All: return interfaceText(u"すべて");
    case AttachmentFilter::Image: return interfaceText(u"画像");
    case AttachmentFilter::Pdf: return QStringLiteral("PDF");
    case AttachmentFilter::Video: return interfaceText(u"動画");
    case AttachmentFilter::Audio: return interfaceText(u"オーディオ");
    case AttachmentFilter::Other: return interfaceText(u"その他");
    case AttachmentFilter::Unused: return interfaceText(u"メモで未使用");
    case AttachmentFilter::Trash: return interfaceText(u"ゴミ箱");
    }
    return {};
}

AttachmentFilter AttachmentFilters::type(const QString &name)
{
    // Only what follows the last dot counts, in small letters: "Scan.2.PDF" gives "pdf".
    const QString extension = QFileInfo(name).suffix().toLower();
    if (imageExtensions().contains(extension))
        return AttachmentFilter::Image;
    if (extension == "pdf"_L1)
        return AttachmentFilter::Pdf;
    if (videoExtensions().contains(extension))
        return AttachmentFilter::Video;
    return isAudio(extension) ? AttachmentFilter::Audio : AttachmentFilter::Other;
}

AttachmentLists AttachmentLists::make(const AttachmentSource &source)
{
    AttachmentLists lists;
    const auto under = [&lists](AttachmentFilter filter) -> QList<ListedAttachment> & { return lists.m_lists[size_t(filter)]; };
    under(AttachmentFilter::All) = list(source.files, source);
    under(AttachmentFilter::Trash) = list(source.trashed, source);
    const QSet<QString> used = source.notes ? usedNames(*source.notes) : QSet<QString>();
    // The list that is walked through doesn't grow meanwhile, because `type` answers neither All
    // nor Trash. A file that nobody uses is listed twice more, under its type and under Unused.
    for (const ListedAttachment &attachment : std::as_const(under(AttachmentFilter::All))) {
        under(AttachmentFilters::type(attachment.file.name)).append(attachment);
        if (source.notes && std::ranges::none_of(AttachmentFile::keys(attachment.file.path, source.attachmentFolders), [&used](const QString &key) { return used.contains(key); }))
            under(AttachmentFilter::Unused).append(attachment);
    }
    return lists;
}
