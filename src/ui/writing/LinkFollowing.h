#pragma once

#include "ui/writing/EditorHost.h"

/// Goes where something in a note leads: to a note, to the notes with a tag, to a footnote, to a file or to the web.
namespace LinkFollowing {

void follow(EditorHost &host, const InlineSpan &span);
/// What a menu for that place can open: when a key asks for it, the caret stands between two letters.
std::optional<InlineSpan> linkBeside(const EditorHost &host, QPointF point);
/// What a Markdown link has in its parentheses.
void openTarget(EditorHost &host, const QString &target);
/// To the first place that refers to a footnote.
void goToReference(EditorHost &host, const QString &footnote);

} // namespace LinkFollowing
