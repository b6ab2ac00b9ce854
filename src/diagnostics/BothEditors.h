#pragma once

#include "diagnostics/EditorProbe.h"

#include <QImage>

/// The same note in both editors, to hold one against the other. The caret is at its end.
struct BothEditors {
    explicit BothEditors(const QString &text, SyntaxReveal::Mode symbols = SyntaxReveal::Mode::Hidden, const QString &folder = {}, int width = 760);

    EditorProbe next, classic;

    /// The whole text as it is drawn, without caret and selection.
    static QImage picture(EditorProbe &probe);
    /// The lines that aren't as high in both, or don't look the same to the last pixel, and where that begins.
    QStringList differences();
};
