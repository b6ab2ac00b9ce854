/*
 * Turns the tasks of an ENEX note into HTML lists, one for each group, and puts each list behind
 * the tag in which the group's text first occurs.
 */
#include "core/interchange/EnexTasks.h"

#include "core/interchange/HtmlText.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

QString EnexTask::placed(QList<EnexTask> tasks, const QString &html)
{
    std::ranges::stable_sort(tasks, {}, &EnexTask::order);
    QString text = html;
    while (!tasks.isEmpty()) {
        const QString group = tasks.first().group;
        QString list = u"<ul style=\"--en-todo:true\">"_s;
        for (const EnexTask &task : std::as_const(tasks)) {
            if (task.group == group)
                list += u"<li style=\"--en-checked:" % (task.isDone ? u"true"_s : u"false"_s) % u"\">" % HtmlText::escaped(task.title) % u"</li>";
        }
        tasks.removeIf([&group](const EnexTask &task) { return task.group == group; });
        const qsizetype place = group.isEmpty() ? -1 : text.indexOf(group);
        const qsizetype tagEnd = place < 0 ? -1 : text.indexOf(u'>', place);
        // With the group at 10 and its tag's end at 30 the list goes in at 31; an empty group or
        // one not found goes to the end.
        text.insert(tagEnd < 0 ? text.size() : tagEnd + 1, list % u"</ul>");
    }
    return text;
}
