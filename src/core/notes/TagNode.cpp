/*
 * Builds the tree of tags in two steps. `tree` first sorts each part of each tag into nested maps
 * by its lower-case form, which merges spellings; `nodes` then turns the maps into lists, level by
 * level, and orders them by the names shown. The maps hold views of the notes' paths, so the notes
 * must stay until it is done.
 */
#include "core/notes/TagNode.h"

#include "base/NameOrder.h"
#include "core/notes/NoteSummary.h"

#include <QMap>

namespace {

struct Level {
    QString name;
    QStringView note = {}; ///< the first one, by its path, decides on the spelling
    QMap<QString, Level> below; ///< by lower-case name
};

QList<TagNode> nodes(const QMap<QString, Level> &level, const QString &prefix)
{
    QList<TagNode> nodes;
    for (auto entry = level.begin(); entry != level.end(); ++entry) {
        const QString id = prefix + entry.key();
        nodes.append({id, entry->name, ::nodes(entry->below, id + u'/')});
    }
    // Names that compare as equal stay in the order of their lower-case keys, so the result is the
    // same each time.
    std::stable_sort(nodes.begin(), nodes.end(), [](const TagNode &left, const TagNode &right) {
        return NameOrder::isBefore(left.name, right.name);
    });
    return nodes;
}

} // namespace

QList<TagNode> TagNode::tree(const QList<NoteSummary> &notes)
{
    QMap<QString, Level> top;
    for (const NoteSummary &note : notes) {
        for (const QString &tag : note->tags) {
            QMap<QString, Level> *level = &top;
            for (const QStringView part : QStringView(tag).split(u'/', Qt::SkipEmptyParts)) {
                Level &found = (*level)[part.toString().toLower()];
                // The notes may come in any order: if "b.md" brings "work" and then "a.md" brings
                // "Work", the smaller path wins and the name becomes "Work".
                if (found.name.isEmpty() || QStringView(note->path) < found.note) {
                    found.name = part.toString();
                    found.note = note->path;
                }
                level = &found.below;
            }
        }
    }
    return nodes(top, {});
}

// Not defaulted: the compiler gives up on a type that holds a list of itself.
bool operator==(const TagNode &left, const TagNode &right)
{
    return left.id == right.id && left.name == right.name && left.children == right.children;
}
