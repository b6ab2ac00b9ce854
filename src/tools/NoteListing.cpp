/*
 * Writes single values of a note as text in a fixed form, so that equal notes give equal strings.
 */
#include "tools/NoteListing.h"

#include <QLocale>

using namespace Qt::StringLiterals;

QString NoteListing::seconds(double value)
{
    const QString text = QString::number(value, 'f', QLocale::FloatingPointShortest);
    // 3 becomes "3.0", and 2.5 stays as it is.
    return text.contains(u'.') ? text : text + ".0"_L1;
}

QString NoteListing::attachment(const NoteSummary &note)
{
    if (!note->attachment)
        return u"nil"_s;
    // Indexed by the kind's number, so the order has to follow the enum.
    static const QStringList kinds{u"image"_s, u"embed"_s, u"file"_s};
    return u"%1(%2)"_s.arg(kinds[int(note->attachment->kind)], note->attachment->target);
}

QString NoteListing::sortedLinkKeys(const NoteSummary &note)
{
    QStringList keys = note->linkKeys;
    // Sorts a copy; the note keeps its own order.
    keys.sort();
    return keys.join(u',');
}
