/*
 * Converts between a text with marks in it and a plain text with its selection, in both
 * directions.
 */
#include "diagnostics/MarkedText.h"

MarkedText MarkedText::from(const QString &marked)
{
    MarkedText result{marked, {}};
    const auto takeMark = [&result] {
        const qsizetype place = result.text.indexOf(u'‸');
        if (place >= 0)
            result.text.remove(place, 1);
        return place;
    };
    // Each mark is removed before the next is looked for, so offsets fit the plain text: "a‸bc‸d"
    // gives "abcd" and 1 to 3. With one mark the second search gives -1, and max makes the
    // selection empty.
    if (const qsizetype start = takeMark(); start >= 0) {
        const qsizetype end = takeMark();
        result.selection = TextRange::between(start, std::max(start, end));
    }
    return result;
}

QString MarkedText::marked(const QString &text, TextRange selection)
{
    QString result = text;
    // The end goes in first; a mark at the start would shift it by one.
    if (!selection.isEmpty())
        result.insert(selection.end(), u'‸');
    return result.insert(selection.location, u'‸');
}
