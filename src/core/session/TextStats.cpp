/*
 * Counts characters on a copy without blanks and newlines, but words on the full text, as "a b"
 * would be "ab" in the copy.
 */
#include "core/session/TextStats.h"

#include "base/Characters.h"
#include "base/Trim.h"

TextStats TextStats::of(QStringView text)
{
    QString written;
    written.reserve(text.size());
    for (const QChar unit : text) {
        if (!Trim::isBlank(unit.unicode()) && !Trim::isNewline(unit.unicode()))
            written += unit;
    }
    return {Characters::count(written), Words::count(text)};
}
