#pragma once

#include "core/markdown/DocumentStructure.h"
#include "core/markdown/EditResult.h"
#include "core/markdown/LetterMarks.h"
#include "core/markdown/TitleLine.h"

#include <functional>

/// Edits of a note whose inline marks nobody sees: what goes takes its marks along, and what stays keeps them.
namespace LetterEdits {

/// A note, and what its lines are.
struct Note {
    QStringView text;
    const DocumentStructure &structure;
    std::optional<TitleLine::Location> title;

    static Note of(QStringView text, const DocumentStructure &structure, bool hasTitle);
};

/// The letters around a place: of all lines that a style there can run over, without the line's marker unless the place lies in that.
Letters lettersAt(const Note &note, qsizetype place);

/// Where a line is parted that has a caret in it: beside a mark outside of that, and beside what can't be cut in two that both read like
/// the whole.
struct Parting {
    qsizetype place = 0;
    bool cutsMarks = false;
};
Parting partingAt(const Note &note, qsizetype caret);
/// An edit that puts lines in at such a place. Both halves keep what lies around them. The caret stands before the second one.
EditResult parted(const Note &note, const EditResult &edit);

/// Behind links and code that a place lies in: something else is put in there.
qsizetype behindHolders(const Note &note, qsizetype place);
/// Puts in a block of its own at a caret. It divides what can be divided, as a line end does.
std::optional<EditResult> withBlock(const Note &note, TextRange selection, const std::function<std::optional<EditResult>(TextRange)> &insert);

/// Which marks that lie around all of a copied text don't come along.
enum class Without { Nothing, Styles, Marks };
/// Some letters as a text by themselves: with the styles that they have, and without marks of links that they are only a part of.
QString cutOut(const Letters &line, TextRange range, Without without = Without::Nothing);
/// The same for a part of a note.
QString copied(const Note &note, TextRange range, Without without = Without::Nothing);

enum class Put {
    Letters,  ///< typed in place of others, they look like the first of these
    Words,    ///< the same with marks of their own
    Markdown, ///< with marks of its own, in the styles that go on behind it
    Lines,    ///< they part what stands before and behind them
};
/// A range with something else in its place. The caret stands behind that.
EditResult replaced(const Note &note, TextRange range, const QString &with, Put put = Put::Letters);
/// How to write words in place of a part of a link's text, so that they don't end the link.
std::optional<QString> writtenInLink(QStringView link, TextRange part, const QString &words);

} // namespace LetterEdits
