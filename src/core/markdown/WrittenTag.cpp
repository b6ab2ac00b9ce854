/*
 * Checks whether a tag survives as a word of the text, and writes tags as a YAML list for front
 * matter.
 */
#include "core/markdown/WrittenTag.h"

#include "core/markdown/MarkdownRegex.h"

#include <QStringBuilder>

using namespace Qt::StringLiterals;

namespace {

/// Between quotes that it doesn't hold.
QString quoted(QString tag)
{
    // A backslash would be an escape between double quotes, but not between single ones.
    const QChar quote = tag.contains(u'"') || tag.contains(u'\\') ? u'\'' : u'"';
    return quote % tag.replace(quote, u'’') % quote;
}

} // namespace

bool WrittenTag::fitsText(const QString &tag)
{
    const QString written = u'#' + tag;
    // The match must cover everything and give back the same name; a tag that is read only in part
    // fails.
    const auto match = MarkdownRegex::tag().firstMatch(written);
    return match && match->range().length == written.size() && MarkdownRegex::tagName(*match) == tag;
}

QString WrittenTag::frontMatter(const QStringList &tags)
{
    QStringList written;
    for (const QString &tag : tags)
        written.append(quoted(tag));
    return u"---\ntags: ["_s + written.join(u", "_s) + u"]\n---"_s;
}
