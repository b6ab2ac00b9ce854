#pragma once

#include <QImage>
#include <QList>

/// Where a clean page has lines of writing that nobody has read: dark areas that look like one, the highest letters first.
/// `read` is where words are known.
QList<QRect> missedLines(const QImage &page, const QList<QRect> &read);
