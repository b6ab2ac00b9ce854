/*
 * Serves the list's rows to the view as pointers into the `VisibleList` it holds. `show` swaps in
 * a new list and either steps over to it through single removals and insertions or resets the
 * model, and its answer tells which. Folder labels and unsaved marks rest on state that is set
 * separately, so they are worked out anew whenever a row is asked for.
 */
#include "ui/navigation/NoteListModel.h"

#include "base/DateText.h"
#include "base/InterfaceText.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

constexpr int mostSteps = 6;

template <typename Rows> QList<qint64> ids(const Rows &rows)
{
    QList<qint64> ids;
    ids.reserve(qsizetype(rows.size()));
    for (const NoteListItem *item : rows)
        ids.append(item->id);
    return ids;
}

/// All that the row shows, as it is read aloud.
QString spokenText(const NoteListItem &item, const QString &folder)
{
    if (item.kind == NoteListItem::Kind::Header)
        return item.title;
    QStringList parts{item.note->title};
    if (item.pinned)
        parts.append(interfaceText(u"ピン留め"));
    parts.append({item.note.excerpt(), DateText::list(item.note->modified.dateTime()), folder});
    // Empty parts go, so that a note without an excerpt or a folder label gives no doubled
    // separators.
    parts.removeAll(QString());
    return parts.join(u"、"_s);
}

} // namespace

std::optional<RowChanges> NoteListModel::show(const VisibleList &list, bool mayStep)
{
    VisibleList old = std::exchange(m_list, list);
    Rows rows;
    rows.reserve(size_t(m_list.items.size()));
    for (const NoteListItem &item : std::as_const(m_list.items))
        rows.push_back(&item);

    std::optional<RowChanges> changes;
    if (mayStep && !rows.empty() && !m_rows.empty())
        changes = RowChanges::between(ids(m_rows), ids(rows), mostSteps);
    if (changes) {
        step(*changes, rows);
        emit dataChanged(index(0), index(rowCount() - 1));
    } else {
        beginResetModel();
        m_rows = std::move(rows);
        endResetModel();
    }
    // By now `m_rows` points into the new list on both paths. Until then the old one had to stay
    // alive, since `step` starts from its rows.
    m_released.async([old = std::move(old)] {});
    return changes;
}

void NoteListModel::step(const RowChanges &changes, const Rows &rows)
{
    // From the back, so that the lower numbers stay valid: from a b c d to a x c, 3 goes, then 1,
    // which leaves a c.
    for (auto row = changes.removed.rbegin(); row != changes.removed.rend(); ++row) {
        beginRemoveRows({}, *row, *row);
        m_rows.erase(m_rows.begin() + *row);
        endRemoveRows();
    }
    // These are places in the new list and need ascending order: x enters at 1, between a and c.
    for (const int row : changes.inserted) {
        beginInsertRows({}, row, row);
        m_rows.insert(m_rows.begin() + row, rows[size_t(row)]);
        endInsertRows();
    }
    m_rows = rows; // the others may show something else now
}

bool NoteListModel::isUnsaved(const NoteListItem &item) const
{
    return item.kind == NoteListItem::Kind::Note && m_unsaved.contains(item.note->path);
}

QString NoteListModel::folderLabel(const NoteListItem &item) const
{
    if (item.kind != NoteListItem::Kind::Note)
        return {};
    const NoteFacts &note = item.note.facts();
    const QString folder = QDir::cleanPath(note.path.first(note.below) + note.folder); // a slow drive may have yet to move it there
    // Without a slash `lastIndexOf` gives -1, and the whole path is the label.
    return folder == m_homeFolder ? QString() : folder.mid(folder.lastIndexOf(u'/') + 1);
}

QVariant NoteListModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid())
        return {};
    const NoteListItem &item = this->item(index.row());
    const bool isNote = item.kind == NoteListItem::Kind::Note;
    switch (role) {
    case Qt::DisplayRole: return isNote ? item.note->title : item.title;
    case Qt::AccessibleTextRole: return spokenText(item, folderLabel(item)) + (isUnsaved(item) ? u"、"_s + interfaceText(u"まだ保存されていません") : QString());
    default: return {};
    }
}

Qt::ItemFlags NoteListModel::flags(const QModelIndex &index) const
{
    return isNote(index.row()) ? Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled | Qt::ItemNeverHasChildren : Qt::NoItemFlags;
}
