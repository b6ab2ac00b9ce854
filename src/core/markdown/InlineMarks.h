#pragma once

#include "core/markdown/EditResult.h"
#include "core/markdown/InlineSpan.h"

#include <QList>

/// Markup stays whole where its text is divided: both halves of a style keep it, and links and the like aren't cut at all.
namespace InlineMarks {

/// Bold, italic and the like, which any part of a text can have by itself.
bool isStyle(InlineSpan::Kind kind);
/// Whether a span can be cut in two that both read like the whole: a style, or a link with a text of its own.
bool canBeDivided(const InlineSpan &span);
/// The inline spans around a place of a line, without its ends.
QList<InlineSpan> around(qsizetype place, QStringView text, bool hasTitle);

/// Where a line is divided, and the marks that close the first half and open the second.
struct Division {
    qsizetype place = 0;
    QString closing;
    QString opening;
};
/// Beside a mark the line is divided outside of it; what can't be cut is left out at its nearer end.
Division division(qsizetype caret, QStringView text, bool hasTitle);
/// An edit that puts something in at a division's place, together with the marks. The selection is a caret in what was put in.
EditResult divided(const EditResult &edit, const Division &division, QStringView text);

} // namespace InlineMarks
