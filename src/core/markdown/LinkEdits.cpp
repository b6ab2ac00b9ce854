/*
 * Copies the stretches between edits and puts in the replacements; all ranges count in the old
 * text, so they need no shifting.
 */
#include "core/markdown/LinkEdits.h"

std::optional<QString> LinkEdits::apply(const QList<TextReplacement> &edits, const QString &text)
{
    if (edits.isEmpty())
        return {};
    QString result;
    qsizetype end = 0;
    for (const TextReplacement &edit : edits) {
        result += QStringView(text).sliced(end, edit.range.location - end);
        result += edit.text;
        end = edit.range.end();
    }
    result += QStringView(text).sliced(end);
    return result;
}
