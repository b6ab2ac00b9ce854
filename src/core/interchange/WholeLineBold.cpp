/*
 * Strips the "**" around a whole line together with blanks behind it and keeps the indent; "**a**
 * b **c**" stays, as its inside holds "**".
 */
#include "core/interchange/WholeLineBold.h"

#include "base/Pattern.h"

#include <QStringBuilder>

QString withoutWholeLineBold(const QString &line)
{
    static const Pattern pattern(uR"(^([ \t　]*)\*\*(.+?)\*\*[ \t　]*$)");
    if (!line.contains(QLatin1StringView("**")))
        return line;
    const auto match = pattern.firstMatch(line);
    if (!match || match->text(2).contains(u"**"))
        return line;
    return match->text(1) % match->text(2);
}
