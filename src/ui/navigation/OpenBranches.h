#pragma once

#include "base/FileMover.h"

#include <QSet>
#include <QString>

struct SidebarRow;

/// Which rows of the sidebar the user has opened. It is remembered for rows inside closed ones too, and for folders that
/// come back.
class OpenBranches {
public:
    OpenBranches();

    bool contains(const SidebarRow &row) const;
    void set(const SidebarRow &row, bool open);
    /// Folders stay as they are wherever they go.
    void moved(const QList<FileMover::Moved> &items);

private:
    bool m_allNotes, m_folders, m_tags;
    QSet<QString> m_openFolders;
    QSet<QString> m_openTags;
};
