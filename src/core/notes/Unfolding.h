#pragma once

#include <QByteArrayView>
#include <QString>

/// What a folded text was before. Ten thousand notes are kept folded for searches; what they say as written is told by the
/// few places where the two differ, which take hardly any room.
namespace Unfolding {

/// Appends the differences of a text and its folded form. Those of two texts in a row are those of both joined.
void appendDifferences(QStringView written, QStringView folded, QByteArray &differences);
QString written(QStringView folded, QByteArrayView differences);

} // namespace Unfolding
