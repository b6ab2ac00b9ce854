/*
 * Sets up an editor engine with a title line, a syntax mode and a fixed width of 640, then gives
 * it the text. The text member keeps what was passed in and doesn't follow later edits.
 */
#include "diagnostics/ShownNote.h"

ShownNote::ShownNote(const QString &text, SyntaxReveal::Mode mode)
    : text(text)
{
    editor.setHasTitleLine(true);
    editor.setSyntaxMode(mode);
    editor.flow().setWidth(640);
    editor.replaceWholeText(text);
}

void ShownNote::moveTo(qsizetype offset)
{
    editor.setCaret({{offset, 0}, false, true});
}

void ShownNote::setMode(SyntaxReveal::Mode mode)
{
    editor.setSyntaxMode(mode);
}

QList<qreal> ShownNote::lineTops()
{
    editor.flow().ensureAll();
    QList<qreal> tops;
    editor.flow().visitFrames([&tops](TextRange, qreal top, qreal) { tops.append(top); });
    return tops;
}
