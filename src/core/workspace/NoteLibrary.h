#pragma once

#include "core/notes/FileNode.h"
#include "core/notes/NoteSummary.h"
#include "core/notes/TagNode.h"

#include <QHash>
#include <QObject>
#include <QSet>

/// All notes, folders and tags of the open workspace folder, and how many there are of each.
///
/// A signal comes only when the value really changed, always on the main thread.
class NoteLibrary : public QObject {
    Q_OBJECT
public:
    explicit NoteLibrary(QObject *parent = nullptr);

    const QList<NoteSummary> &notes() const { return m_notes; }
    /// The notes in the templates folder.
    const QList<NoteSummary> &templates() const { return m_templates; }
    const QList<FileNode> &folders() const { return m_folders; }
    const QList<TagNode> &tags() const { return m_tags; }

    /// Notes that are not archived, trashed or templates.
    int activeCount() const { return m_activeCount; }
    int taskCount() const { return m_taskCount; }
    int unfiledCount() const;
    int pinnedCount() const;
    /// Of a folder, with the notes of its subfolders or without.
    int folderCount(const QString &folder, bool withSubfolders) const;
    int tagCount(const QString &tag) const { return m_tagCounts.value(tag); }

    /// From opening a folder until its first scan has ended.
    bool isLoading() const { return m_isLoading; }

signals:
    void notesChanged();
    void foldersChanged();
    void tagsChanged();
    /// Any of the counts, or the templates.
    void countsChanged();
    void loadingChanged();

private:
    QList<NoteSummary> m_notes;
    QList<NoteSummary> m_templates;
    QList<FileNode> m_folders;
    QList<TagNode> m_tags;
    QHash<QString, int> m_tagCounts;
    int m_activeCount = 0;
    int m_taskCount = 0;
    bool m_isLoading = false;
};
