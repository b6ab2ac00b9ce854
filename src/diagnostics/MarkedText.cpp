#include "diagnostics/MarkedText.h"

#include <QStringList>

MarkedText MarkedText::from(const QString &marked)
{
    const QStringList parts = marked.split(u'‸');
    if (parts.size() > 3)
        qFatal("More than two marks: %s", qPrintable(marked));
    MarkedText result{parts.join(QString()), {}};
    if (parts.size() > 1)
        result.selection = TextRange{parts[0].size(), parts.size() > 2 ? parts[1].size() : 0};
    return result;
}

QString MarkedText::marked(const QString &text, TextRange selection)
{
    QString result = text;
    if (!selection.isEmpty())
        result.insert(selection.end(), u'‸');
    return result.insert(selection.location, u'‸');
}
