#pragma once

#include "core/markdown/EditResult.h"
#include "core/markdown/ListContinuation.h"

#include <QHash>

/// The editing commands: what a key or a menu item does to a note, as one replacement and a selection.
///
/// They change nothing themselves. Lines end at LF, CR, CR LF and U+2029, as in the visible editor. `hasTitle` tells that
/// the note's first heading is shown as its title; commands leave that line where and what it is, and the front matter,
/// too. A selection that reaches beyond the text, or into the middle of a character, is put right first.
namespace TextEditing {

struct Line {
    TextRange range;           ///< with the terminator
    qsizetype contentsEnd = 0; ///< where the terminator starts
    QStringView text;          ///< without the terminator
};
/// The line that holds a location.
Line line(qsizetype location, QStringView text);

// Keys

/// Return; no result stands for a plain line break.
std::optional<EditResult> newline(TextRange selection, QStringView text, bool inCodeBlock, bool hasTitle);
/// The ordered list around a range with its numbers put in order, or nothing when they are.
std::optional<TextReplacement> renumberedBlock(TextRange around, QStringView text);
/// Tab (1) and Shift-Tab (-1) on list lines: `shiftLines`, and the numbers around them put in order.
std::optional<EditResult> shiftItems(int step, TextRange selection, QStringView text, bool hasTitle);
/// Tab; no result stands for the character.
std::optional<EditResult> tab(TextRange selection, QStringView text, bool hasTitle);

// Lines

/// Level 0 is body text; the level that a line already has makes it body text, too.
std::optional<EditResult> setHeading(int level, TextRange selection, QStringView text, bool hasTitle);
std::optional<EditResult> toggleList(ListContinuation::Kind kind, TextRange selection, QStringView text, bool hasTitle);
std::optional<EditResult> toggleTaskCheck(TextRange selection, QStringView text, bool hasTitle);
/// Indents (1) or outdents (-1) by one level.
std::optional<EditResult> shiftLines(int step, TextRange selection, QStringView text, bool hasTitle);
std::optional<EditResult> toggleQuote(TextRange selection, QStringView text, bool hasTitle);
std::optional<EditResult> moveLines(bool up, TextRange selection, QStringView text, bool hasTitle);

// Blocks

struct CodeBlock {
    TextRange open; ///< the line of the opening fence, terminator included
    TextRange close;
};
/// The closed code block whose lines hold a location. A fence that nothing closes doesn't hide the blocks below it.
std::optional<CodeBlock> closedCodeBlock(qsizetype location, QStringView text);
std::optional<EditResult> codeBlock(TextRange selection, QStringView text, bool hasTitle);
/// For a text typed at the end of a line that thereby becomes the fence below it: the caret goes there, and the line is gone.
std::optional<EditResult> closeFence(qsizetype caret, QStringView typed, QStringView text);

struct CalloutLines {
    TextRange block; ///< all its lines
    TextRange head;  ///< from the first line's start up to the callout's title
    TextRange name;  ///< the keyword
};
std::optional<CalloutLines> calloutBlock(qsizetype location, QStringView text);
/// Makes a callout, changes its kind, or removes it (no keyword, or the one that it has).
EditResult callout(const std::optional<QString> &keyword, TextRange selection, QStringView text, bool hasTitle);

std::optional<EditResult> horizontalRule(TextRange selection, QStringView text, bool hasTitle);

// Inline markup

/// Puts a marker pair ("**", "*", "~~", "==", "`") around the selection, or takes it away.
EditResult wrap(const QString &marker, TextRange selection, QStringView text, bool hasTitle);
/// The same, and at a caret the end of the style or of an empty pair. No result where the style can only wait for the text
/// that is typed next.
std::optional<EditResult> toggleStyle(const QString &marker, TextRange selection, QStringView text, bool hasTitle);
EditResult link(TextRange selection, QStringView text);
/// The Markdown of a link, or nothing when the parts don't make one. `original` is the link that it replaces.
std::optional<QString> linkMarkdown(const QString &label, const QString &address, const QString &original);
EditResult wikiLink(TextRange selection, QStringView text);

// Footnotes

/// 1: the name.
const Pattern &footnoteDefinition();

/// A new footnote in two parts. Replace the tail first; `at` never lies behind its start.
struct NewFootnote {
    qsizetype at = 0;
    QString reference;
    TextReplacement tail; ///< to the end of the text; the caret belongs behind it
};
std::optional<NewFootnote> insertFootnoteParts(TextRange selection, QStringView text, bool hasTitle);
std::optional<EditResult> insertFootnote(TextRange selection, QStringView text, bool hasTitle);

struct FootnoteNote {
    QString name;
    TextReplacement tail;
};
/// The missing note of a reference that was just typed and ends at `end`. `existingNotes`: the names that have a note, and where.
std::optional<FootnoteNote> footnoteNoteParts(qsizetype end, QStringView text, bool hasTitle, const QHash<QString, qsizetype> &existingNotes);

} // namespace TextEditing
