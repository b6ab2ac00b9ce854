#pragma once

#include "base/Pattern.h"
#include "core/markdown/EditResult.h"
#include "core/markdown/StructureLine.h"

#include <QHash>

/// Footnotes: a reference in the text, and its note at the end.
namespace FootnoteEditing {

/// The start of a note. 1: the name.
const Pattern &definition();

struct Note {
    QString name;
    LineSpan lines; ///< indented ones go on with it, also behind blank ones
};
/// All notes of a text.
QList<Note> notes(const QList<QStringView> &lines);

/// Puts notes below those that a text has.
TextReplacement appended(const QString &notes, QStringView text);

/// A new footnote in two parts. Replace the tail first; `at` never lies behind its start.
struct NewFootnote {
    qsizetype at = 0;
    QString reference;
    TextReplacement tail; ///< to the end of the text; the caret belongs behind it
};
std::optional<NewFootnote> insertParts(TextRange selection, QStringView text, bool hasTitle);
std::optional<EditResult> insert(TextRange selection, QStringView text, bool hasTitle);

struct MissingNote {
    QString name;
    TextReplacement tail;
};
/// The missing note of a reference that was just typed and ends at `end`. `existingNotes`: the names that have a note, and where.
std::optional<MissingNote> missingNote(qsizetype end, QStringView text, bool hasTitle, const QHash<QString, qsizetype> &existingNotes);

} // namespace FootnoteEditing
