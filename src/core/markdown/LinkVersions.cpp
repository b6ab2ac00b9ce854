/*
 * Works on notes as link addresses with the text between them. The addresses are sorted ranges
 * that don't overlap, so two texts can be walked in step and paired address by address. Comparing
 * folders and merging both build on these pairs, while a title is taken over on its own, by its
 * range. Replacements are collected in text order and applied together; if that gives nothing, the
 * text comes back as it was.
 */
#include "core/markdown/LinkVersions.h"

#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkEdits.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/Mentions.h"

#include <QHash>

#include <algorithm>

namespace {

/// In their order, and none within another.
QList<TextRange> addresses(const QString &text)
{
    QList<TextRange> ranges;
    for (const Mention &mention : Mentions::all(text))
        ranges.append(mention.address);
    std::ranges::sort(ranges, {}, &TextRange::location);
    // `end` is that of the last range kept, which works only because the ranges are sorted by now:
    // of 5 to 20 and 8 to 12, the second starts before 20 and goes.
    qsizetype end = 0;
    ranges.removeIf([&end](const TextRange &range) {
        if (range.location < end)
            return true;
        end = range.end();
        return false;
    });
    return ranges;
}

/// What the links of both say, one after the other; nothing when anything else differs.
std::optional<QList<std::pair<QString, QString>>> links(const QString &one, const QString &other)
{
    const QList<TextRange> ranges = addresses(one), others = addresses(other);
    if (ranges.size() != others.size())
        return {};
    QList<std::pair<QString, QString>> links;
    qsizetype end = 0, otherEnd = 0;
    const auto isSameUntil = [&](qsizetype start, qsizetype otherStart) {
        return QStringView(one).sliced(end, start - end) == QStringView(other).sliced(otherEnd, otherStart - otherEnd);
    };
    for (qsizetype i = 0; i < ranges.size(); ++i) {
        if (!isSameUntil(ranges[i].location, others[i].location))
            return {};
        links.append({one.sliced(ranges[i].location, ranges[i].length), other.sliced(others[i].location, others[i].length)});
        end = ranges[i].end();
        otherEnd = others[i].end();
    }
    return isSameUntil(one.size(), other.size()) ? std::optional(links) : std::nullopt;
}

QString withoutFolder(const QString &address)
{
    if (LinkPath::hasScheme(address))
        return address;
    // Without a slash lastIndexOf() gives -1, so the whole path is the name: `a/b.md` and `b.md`
    // both become `b.md`. What follows the path is kept and still tells two links apart.
    const QStringView path = LinkPath::path(address);
    const QString name = LinkPath::decoded(path.sliced(path.lastIndexOf(u'/') + 1)).value_or(QString());
    return name + address.sliced(path.size());
}

} // namespace

bool LinkVersions::differInFolders(const QString &one, const QString &other)
{
    const auto links = ::links(one, other);
    return links && std::ranges::all_of(*links, [](const auto &link) { return link.first == link.second || withoutFolder(link.first) == withoutFolder(link.second); });
}

QString LinkVersions::titledAs(const QString &other, const QString &text)
{
    const auto title = FileNamer::shownTitle(other), former = FileNamer::shownTitle(text);
    if (!title || !former)
        return text;
    return QString(text).replace(former->range.location, former->range.length, other.sliced(title->range.location, title->range.length));
}

QString LinkVersions::linkedAs(const QString &after, const QString &before, const QString &text)
{
    const QList<TextRange> old = addresses(before), now = addresses(after);
    QHash<QString, QString> places;
    // With unequal counts the loop doesn't run, and the text comes back unchanged. Of an address
    // that occurs twice in `before`, the later place wins.
    for (qsizetype i = 0; old.size() == now.size() && i < old.size(); ++i)
        places.insert(before.sliced(old[i].location, old[i].length), after.sliced(now[i].location, now[i].length));
    QList<TextReplacement> edits;
    for (const TextRange &range : addresses(text)) {
        if (const auto place = places.constFind(text.sliced(range.location, range.length)); place != places.cend())
            edits.append({range, *place});
    }
    return LinkEdits::apply(edits, text).value_or(text);
}

std::optional<QString> LinkVersions::merged(const QString &text, const QString &before, const QString &after)
{
    // A new title is settled first: it is refused if `text` has one that differs from that of
    // `before`, and otherwise put into both, so that the second round has only links to compare.
    if (const QString titled = titledAs(after, before); titled != before)
        return titledAs(before, text) == text ? merged(titledAs(after, text), titled, after) : std::nullopt;
    const auto links = ::links(before, after);
    if (!links)
        return {};
    QHash<QString, QString> changed;
    for (const auto &[old, now] : *links) {
        // One address can't lead to two places. Unchanged pairs count here too: if `a.md` stays
        // once and becomes `x/a.md` once, there is no answer. That is why they are removed only
        // after the loop.
        if (changed.value(old, now) != now)
            return {};
        changed.insert(old, now);
    }
    changed.removeIf([](const std::pair<const QString &, QString &> &link) { return link.first == link.second; });
    QList<TextReplacement> edits;
    QSet<QString> found;
    for (const TextRange &range : addresses(text)) {
        const QString address = text.sliced(range.location, range.length);
        if (const auto now = changed.constFind(address); now != changed.cend()) {
            edits.append({range, *now});
            found.insert(address);
        }
    }
    // Each changed address must still occur in `text`; otherwise its link was altered or removed
    // there.
    if (found.size() < changed.size())
        return {};
    return LinkEdits::apply(edits, text).value_or(text);
}
