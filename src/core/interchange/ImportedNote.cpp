/*
 * Builds the text of a note's file in a fixed order: front matter, heading, line of tags, blank
 * line, body.
 */
#include "core/interchange/ImportedNote.h"

#include "base/Pattern.h"
#include "base/Trim.h"
#include "core/interchange/WholeLineBold.h"
#include "core/markdown/WrittenTag.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// A line as it compares to a title.
QString plain(const QString &line)
{
    // The marker goes first, so that the bold type then spans the whole line: "## **Plan**"
    // becomes "**Plan**" and then "Plan".
    static const Pattern headingMarker(uR"(^#{1,6}\s+)");
    const QString text = headingMarker.replace(line, [](const Pattern::Match &) { return QString(); });
    return Trim::blanks(withoutWholeLineBold(text)).toString();
}

} // namespace

QString ImportedNote::text(const QString &title, const QStringList &tags, const QString &body)
{
    QStringList lines = body.split(u'\n');
    // Even an empty body splits into one line, so first() has something to return. Only the line
    // is trimmed here: the title has to come without blanks around it to match.
    if (!title.isEmpty() && plain(lines.first()) == title) {
        lines.removeFirst();
        const auto text = std::ranges::find_if_not(lines, [](const QString &line) { return Trim::blanks(line).isEmpty(); });
        lines.erase(lines.begin(), text);
    }
    const QString rest = lines.join(u'\n');

    QStringList words;
    QStringList others;
    for (const QString &tag : tags) {
        const QString name = tag.simplified().replace(u' ', u'_');
        if (WrittenTag::fitsText(name))
            words.append(u'#' + name);
        else
            others.append(name);
    }

    QStringList head;
    if (!others.isEmpty())
        head.append(WrittenTag::frontMatter(others));
    if (!title.isEmpty())
        head.append(u"# "_s + title);
    if (!words.isEmpty())
        head.append(words.join(u' '));
    // Title "Plan", tag "to do" and body "Plan", blank line, "Buy milk" give "# Plan", "#to_do", a
    // blank line and "Buy milk", provided the tag fits into text. Without a body there is no blank
    // line either.
    if (!head.isEmpty() && !rest.isEmpty())
        head.append(QString());
    return (head + (rest.isEmpty() ? QStringList() : QStringList(rest))).join(u'\n') + u'\n';
}
