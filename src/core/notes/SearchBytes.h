#pragma once

#include <QByteArray>
#include <QString>

/// How folded texts are kept and compared: UTF-8, but the letters that Japanese texts have most take one byte instead of three,
/// and the other kana two. That saves a third of such a text, in memory, in the index, and of the way of each search. As in UTF-8,
/// a text is found in another one by its bytes alone, and ASCII stays what it is.
namespace SearchBytes {

QByteArray of(QStringView folded);
/// Appends them to others.
void append(QStringView folded, QByteArray &bytes);
QString text(QByteArrayView bytes);

} // namespace SearchBytes
