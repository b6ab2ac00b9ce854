#pragma once

#include <QHashFunctions>
#include <QString>

class NoteSummary;

/// A condition that the search field holds besides text.
struct SearchToken {
    enum class Kind { HasAttachment, HasOpenTasks, HasTag, Tag };

    Kind kind = Kind::HasAttachment;
    QString key;     ///< of a tag: lower case
    QString display; ///< of a tag: as shown

    static SearchToken tag(const QString &key, const QString &display) { return {Kind::Tag, key, display}; }

    bool matches(const NoteSummary &note) const;

    friend bool operator==(const SearchToken &, const SearchToken &) = default;
};

inline size_t qHash(const SearchToken &token, size_t seed = 0)
{
    return qHashMulti(seed, int(token.kind), token.key, token.display);
}
