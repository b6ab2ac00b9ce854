#pragma once

#include "diagnostics/SelfTest.h"
#include "ui/note-editor/SyntaxReveal.h"

#include <QList>
#include <QString>

namespace SelfTest {

/// A note in the editor, the keys that are pressed, and how it must stand then. Each line must also stand where it would if
/// the note were opened anew.
///
/// Texts carry the caret as "‸" (two enclose the selection), expected ones also "⟦" and "⟧" around folded text. Keys are
/// written as on the keyboard and stand apart: "← ⇧→ ⌫ ⌘A 改行"; "「あ」" is typed text, "変換「あ」" text being composed,
/// "貼る「あ」" pasted text, "たたむ(## A)" folds a heading or opens it, "押す(1,0)" clicks a cell of the first table, "保存" writes
/// what is still held outside the text, "待つ" ends the turn, and any command goes by its name. While a cell is open, "（1,0）あ‸" follows the text.
struct KeyRow {
    QString name;
    QString text;
    QString keys;
    QString expected;
    SyntaxReveal::Mode symbols = SyntaxReveal::Mode::Hidden;
    bool hasTitleLine = true; ///< files from outside have none
};
/// `folder`: where the notes lie.
void keys(const QList<KeyRow> &rows, const QString &folder = {});

} // namespace SelfTest
