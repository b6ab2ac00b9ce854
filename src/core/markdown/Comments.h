#pragma once

#include <QString>

/// Comments, as in "<!-- ask her again -->": they are for those who write a note, and for nobody else.
namespace Comments {

/// The text without them. In code they are text, and one without an end hides nothing. What says how wide a picture is stays.
QString without(QStringView text);

} // namespace Comments
