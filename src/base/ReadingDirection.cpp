/*
 * Walks the text up to the first strongly directed character outside all isolates, which decides;
 * a counter follows how deep the isolates are nested.
 */
#include "base/ReadingDirection.h"

#include <algorithm>

std::optional<Qt::LayoutDirection> readingDirection(QStringView text)
{
    int isolates = 0; // what stands in them doesn't turn the text around
    for (const QChar unit : text) {
        switch (unit.direction()) {
        case QChar::DirLRI: case QChar::DirRLI: case QChar::DirFSI:
            ++isolates;
            break;
        case QChar::DirPDI:
            // A closing sign without an opening one must not count below zero, or the letters
            // after it would be passed over.
            isolates = std::max(0, isolates - 1);
            break;
        case QChar::DirL:
            if (isolates == 0)
                return Qt::LeftToRight;
            break;
        case QChar::DirR: case QChar::DirAL:
            if (isolates == 0)
                return Qt::RightToLeft;
            break;
        default:
            break;
        }
    }
    return {};
}
