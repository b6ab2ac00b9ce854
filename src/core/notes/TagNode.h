#pragma once

#include <QList>
#include <QString>

class NoteSummary;

/// A tag as the sidebar shows it: "仕事/議事録" is nested below "仕事".
struct TagNode {
    QString id;   ///< the whole tag in lower case
    QString name; ///< its last part, as the first note has it, by their paths
    QList<TagNode> children;

    /// The tags of all notes, each level in the order of names.
    static QList<TagNode> tree(const QList<NoteSummary> &notes);

    friend bool operator==(const TagNode &left, const TagNode &right);
};
