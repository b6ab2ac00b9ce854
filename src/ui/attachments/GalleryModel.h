#pragma once

#include "base/SerialQueue.h"
#include "core/workspace/AttachmentLists.h"

#include <QObject>
#include <QStringList>

#include <optional>

class Workspace;

/// What the gallery shows of the attachments, and which of them the user has selected.
///
/// There is one for the window. The tiles, the list of filters and the inspector beside them look at it, and nobody else keeps a
/// filter or a selection. It works only while the sidebar's place is that of the attachments; filter and selection stay
/// meanwhile.
///
/// The lists are made in the background: they follow a moment after the search, the order or the files.
class GalleryModel : public QObject {
    Q_OBJECT
public:
    /// `workspace` lives longer.
    explicit GalleryModel(Workspace &workspace, QObject *parent = nullptr);

    /// Whether the window shows the attachments at present.
    bool isOpen() const;

    AttachmentFilter filter() const { return m_filter; }
    /// What the new filter doesn't list is no longer selected.
    void setFilter(AttachmentFilter filter);
    /// How many files there are under a filter, as far as the search lets them through.
    int count(AttachmentFilter filter) const { return int(m_lists.under(filter).size()); }
    /// Those under the chosen filter, in order.
    const QList<ListedAttachment> &files() const { return m_lists.under(m_filter); }
    /// The folded terms that the files were searched for.
    const QStringList &searchTerms() const { return m_question.query.include; }
    /// Before the files of the folder are known.
    bool isLoading() const { return m_isLoading; }

    /// The paths of the selected files. What isn't listed any more is never among them.
    const QStringList &selection() const { return m_selection; }
    /// In the order of the list.
    void select(const QStringList &paths);
    QList<AttachmentFile> selectedFiles() const;
    /// When exactly one is selected.
    std::optional<AttachmentFile> selectedFile() const;
    /// The one to select when these are gone: the next, else the one before; empty without any.
    QString fileAfterSelection() const;
    /// What they take on the disk together.
    qint64 selectedBytes() const;
    /// The notes that use the only selected file. `Workspace::attachments` says whether all uses are known.
    const QList<NoteSummary> &notesUsingSelectedFile() const { return m_users; }

signals:
    void filterChanged();
    /// The files under any of the filters, and with them the counts. `isOtherSearch`: they answer another search, or stand in
    /// another order.
    void listsChanged(bool isOtherSearch);
    void selectionChanged();
    /// Other notes use the selected file, or it is known now whether any does.
    void usersChanged();

private:
    /// What the lists answer.
    struct Question {
        SearchText::Query query;
        ViewOptions order;
        friend bool operator==(const Question &, const Question &) = default;
    };
    void update();
    void take(const AttachmentLists &lists, const Question &question);
    void reduceSelection();
    void findUsers();

    Workspace &m_workspace;
    AttachmentFilter m_filter = AttachmentFilter::All;
    AttachmentLists m_lists;
    Question m_question;
    bool m_isLoading = true;
    QStringList m_selection;
    QList<NoteSummary> m_users;
    bool m_isEveryUseKnown = false;

    int m_updates = 0;
    SerialQueue::Work m_work;
    SerialQueue m_queue{QStringLiteral("GalleryModel")};
};
