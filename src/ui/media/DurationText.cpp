/*
 * Rounds to whole seconds before splitting them, so that 59.6 reads "1:00" and not "0:60"; 3729
 * gives 1, 2 and 9, thus "1:02:09".
 */
#include "ui/media/DurationText.h"

#include <cmath>

using namespace Qt::StringLiterals;

QString durationText(double seconds)
{
    const auto total = qint64(std::round(seconds));
    const auto twoDigits = [](qint64 number) { return QString::number(number).rightJustified(2, u'0'); };
    const QString end = u':' + twoDigits(total % 60);
    return total < 3600 ? QString::number(total / 60) + end : QString::number(total / 3600) + u':' + twoDigits(total / 60 % 60) + end;
}
