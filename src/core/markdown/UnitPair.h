#pragma once

#include <QStringView>

/// Looks for two units side by side, such as "[[". A quick first look at ten thousand notes: many times faster than a search
/// for a text.
namespace UnitPair {

inline bool occursIn(QStringView text, char16_t first, char16_t second)
{
    for (qsizetype at = text.indexOf(first); at >= 0 && at + 1 < text.size(); at = text.indexOf(first, at + 1)) {
        if (text[at + 1] == second)
            return true;
    }
    return false;
}

inline bool hasWikiLink(QStringView text) { return occursIn(text, u'[', u'['); }
inline bool hasLink(QStringView text) { return occursIn(text, u']', u'('); }
inline bool hasImage(QStringView text) { return occursIn(text, u'!', u'['); }

} // namespace UnitPair
