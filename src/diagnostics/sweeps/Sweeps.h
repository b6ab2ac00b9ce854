#pragma once

#include "ui/note-editor/SyntaxReveal.h"

#include <QString>

/// Long checks that go through whole notes in the editor, whatever is written in them: made ones for the self-test, anybody's
/// real ones from the command line.
namespace Sweeps {

struct Note {
    QString text;
    QString name; ///< of the sweep, for its result
    SyntaxReveal::Mode symbols = SyntaxReveal::Mode::Hidden;
    QString folder; ///< where the files are that the note shows
    QString heading; ///< Limits folding to headings that begin so; is folded while text is composed.
    bool mayBeIdle = false; ///< anybody's note may give a check nothing to do; a made one has to
};

/// Folds every heading, and all together. Each time, all lines must stand where they belong, take clicks, and let the arrow
/// keys pass.
void fold(const Note &note);
/// Composes text at the start, in the middle and at the end of every line: nothing may move but by what is written.
void compose(const Note &note);
/// Gives editing commands at random places: what shows must change as the command says, with no half of a mark left over, and
/// one undo must bring the text back. The places belong to the number of tries and the seed.
void edit(const Note &note, int tries, uint seed = 0);
/// Makes notes in which prose and blocks stand side by side, and gives every command at every block's edge, and with selections
/// between such places: whatever an edit isn't about must stay what it is.
void blocks(SyntaxReveal::Mode symbols, int notes, uint seed);
/// Opens every note below a folder, enters its tables, types, and takes that back: no letter may change. How many faults.
int open(const QString &folder);
/// Renames, moves, archives, trashes and restores every tenth note, file and folder of a copy, in the random order that belongs
/// to the seed, and takes some of it back: every link must lead where it led, and nothing else may change. How many faults.
int move(const QString &folder, uint seed);

} // namespace Sweeps
