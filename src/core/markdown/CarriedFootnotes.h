#pragma once

#include <QString>

/// Footnotes that go along with text from one note to another.
namespace CarriedFootnotes {

/// The notes that a part of a text cites without holding them, as Markdown.
QString citedIn(QStringView part, QStringView text);

struct Fitted {
    QString text;  ///< cites what it did, under names that are free where it goes
    QString notes; ///< for the end of the text that it goes into; none that is there already
};
/// `notes`: those that come along. What the text itself holds of the notes that it cites goes to the end, too.
Fitted fitted(const QString &text, const QString &notes, QStringView into);

} // namespace CarriedFootnotes
