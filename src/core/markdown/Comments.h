#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QString>

/// Comments, as in "<!-- ask her again -->": they are for those who write a note, and for nobody else.
namespace Comments {

/// The text without them. In code they are text, and one without an end hides nothing. What says how wide a picture is stays.
QString without(QStringView text);

/// Where a comment begins or ends.
struct Sign {
    qsizetype place = 0;
    qsizetype line = 0; ///< where its line begins
    bool begins = false;
};
/// Those of a line that isn't code and begins at `start`.
QList<Sign> signs(QStringView line, qsizetype start);
/// The comments between all signs of a text, in order. One that was taken out with its chapter belongs to that.
QList<TextRange> between(const QList<Sign> &signs);
/// Whether a place lies in one of these.
bool hide(const QList<TextRange> &comments, qsizetype place);

} // namespace Comments
