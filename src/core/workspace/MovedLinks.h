#pragma once

#include "base/FileMover.h"
#include "core/markdown/WikiLinks.h"
#include "core/notes/NoteSummary.h"

#include <QSet>

#include <optional>

/// How links in notes follow items that were renamed or moved in one go, which has happened already.
class MovedLinks {
public:
    enum class Scope {
        AllNotes,   ///< links to the items follow, and so do the links in moved notes
        MovedNotes, ///< the items left their place: what others say about them stays
    };
    /// `title`: what the first heading of a renamed note says from now on.
    MovedLinks(const QList<FileMover::Moved> &moves, Scope scope, const QString &title = {});

    /// Finds out which links by name follow, from all notes of the workspace.
    void setNotes(const QList<NoteSummary> &notes);

    /// Whether links of this note may have to follow. `linkKeys` is what its summary says.
    bool concern(const QString &note, const QStringList &linkKeys) const;
    enum class Follow {
        AllLinks,
        DeadLinks, ///< those that lead nowhere now, for texts that may have followed already
    };
    /// The text of a note, as it was before the move, for the place where the note lies now; nothing when it stays as it is.
    /// Asked again about its own answer it could be wrong, unless only `DeadLinks` follow.
    std::optional<QString> followed(const QString &text, const QString &note, Follow follow = Follow::AllLinks) const;
    /// Only for links by name, which can be asked again.
    std::optional<QString> renamed(const QString &text, const QString &note) const;

private:
    struct Item {
        WikiLinks::Move move;
        bool isAttachment;
        QString oldKey;
        std::optional<QString> newName; ///< for links by name; nothing when those stay as they are
    };

    const Item *itemWith(const QString &note) const;

    QList<Item> m_items;
    Scope m_scope;
    QString m_title;
};
