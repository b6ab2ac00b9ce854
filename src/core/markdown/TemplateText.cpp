/*
 * Puts one given moment into a template: marks of each listed spelling are replaced wherever they
 * stand, with hours counted to 23, as in 09:05.
 */
#include "core/markdown/TemplateText.h"

using namespace Qt::StringLiterals;

QString TemplateText::fill(QString text, const QDateTime &now)
{
    const QString date = now.toString(u"yyyy-MM-dd");
    const QString time = now.toString(u"HH:mm");
    for (const QString &mark : {u"{{日付}}"_s, u"{{date}}"_s, u"{{日期}}"_s})
        text.replace(mark, date);
    for (const QString &mark : {u"{{時刻}}"_s, u"{{time}}"_s, u"{{时间}}"_s, u"{{時間}}"_s})
        text.replace(mark, time);
    return text;
}
