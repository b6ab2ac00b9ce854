#pragma once

#include "core/interchange/HtmlReader.h"

#include <QHash>
#include <QSet>

/// The footnotes of a page: a link with a number leads to each, and another one from there back. That is how word processors
/// write them, too.
class LinkedFootnotes {
public:
    explicit LinkedFootnotes(QStringView html);

    /// The footnote that a link leads to, counted from 1; 0 for any other link.
    int citedBy(const HtmlTag &link) const { return m_numbers.value(target(link)); }
    /// The footnote that an element holds, or begins.
    int heldBy(const HtmlTag &tag) const;
    /// Whether a link only shows a number, or a sign that leads back.
    bool isSign(const HtmlTag &link) const { return citedBy(link) > 0 || m_marks.contains(target(link)); }

private:
    static QString target(const HtmlTag &link);

    QHash<QString, int> m_numbers; ///< by what the page calls the footnote
    QSet<QString> m_marks;         ///< what it calls the places that cite them
};
