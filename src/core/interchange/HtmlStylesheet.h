#pragma once

#include "core/markdown/Callout.h"

/// What an exported note looks like: dark on white, in the program's colours, on the screen and on paper.
namespace HtmlStylesheet {

const QString &css();
/// A drawing in the colour of the text beside it.
QString calloutIcon(CalloutKind kind);

} // namespace HtmlStylesheet
