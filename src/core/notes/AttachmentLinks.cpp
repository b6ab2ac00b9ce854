/*
 * Turns a change of folders or names into edits of a note's text. The functions walk the Markdown
 * links and wiki references outside code, work out which file a reference means from the folder it
 * was written for, and collect replacements whose ranges count in the text as it was passed in.
 * LinkEdits then applies them together. Where links and wiki references take two passes, the edits
 * are sorted by location first. The drive is asked along the way whether files exist, so its state
 * at the time of the call matters.
 */
#include "core/notes/AttachmentLinks.h"

#include "base/FileNames.h"
#include "base/Trim.h"
#include "core/markdown/LinkEdits.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/EmbeddedFile.h"
#include "core/notes/NotePaths.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;
using FileNames::fileName;

namespace {

// Empty targets, bare "#heading" links, absolute paths and addresses with a scheme don't depend on
// the note's folder, so they are left alone.
bool isRelativePath(QStringView target)
{
    return !target.isEmpty() && !LinkPath::hasScheme(target) && !target.startsWith(u'#') && !target.startsWith(u'/');
}

/// The range of a link's path, which may hold a "#" that nobody escaped, and the existing file that it means.
struct Linked {
    TextRange range;
    QString file;
};

// Tries the path without what follows it, then the whole target: "a#1.png" is found as a file of
// that name if there is no "a". Both begin where group 3 does, so the range takes its start from
// there and its length from the one that matched.
std::optional<Linked> existing(const Pattern::Match &link, const QString &folder)
{
    const QStringView target = link.text(3);
    for (const QStringView path : {LinkPath::path(target), target}) {
        const auto file = LinkPath::resolve(path.toString(), folder);
        if (file && FileNames::isTaken(*file))
            return Linked{{link.group(3)->location, path.size()}, *file};
    }
    return {};
}

/// Whether a relative path means the file that is no longer there. Another file that really has the name wins.
bool means(QStringView path, const QString &folder, const QString &goneFile)
{
    // A path that can't be decoded is taken literally. The old place must be empty by now, or
    // nothing matches.
    const QString file = QDir::cleanPath(folder + u'/' + LinkPath::decoded(path).value_or(path.toString()));
    return FileNames::key(file) == FileNames::key(goneFile) && !FileNames::isTaken(file);
}

struct Target {
    TextRange range;
    QString written;
    bool isLive;
};

/// What all links and embeds of a text lead to, in an order that doesn't depend on where they lead.
QList<Target> targets(const QString &text, const QString &folder)
{
    QList<Target> targets;
    // Dead targets are listed, too, and links come before embeds: keepingLive pairs two such lists
    // by index, and a skipped entry would shift all that follow.
    LinkEdits::forEachOutsideCode(text, MarkdownRegex::link(), u"](", [&](const Pattern::Match &link) {
        const QString written = link.text(3).toString();
        targets.append({*link.group(3), written, isRelativePath(written) && existing(link, folder)});
    });
    LinkEdits::forEachOutsideCode(text, MarkdownRegex::imageToken(), u"![[", [&](const Pattern::Match &embed) {
        const QString written = embed.text(1).toString(); // empty for links without "[["
        if (!written.isEmpty())
            targets.append({*embed.group(1), written, EmbeddedFile::find(written, folder).has_value()});
    });
    return targets;
}

} // namespace

std::optional<QString> AttachmentLinks::moving(const QString &text, const QString &fromFolder, const QString &toFolder, const QString &movedAlong)
{
    QList<TextReplacement> edits;
    if (fromFolder == toFolder)
        return {};
    LinkEdits::forEachOutsideCode(text, MarkdownRegex::link(), u"](", [&](const Pattern::Match &link) {
        const auto linked = isRelativePath(link.text(3)) ? existing(link, fromFolder) : std::nullopt;
        // What came along with the note is still at the same place relative to it.
        if (!linked || (!movedAlong.isEmpty() && NotePaths::isWithin(linked->file, movedAlong)))
            return;
        const auto leadsTo = existing(link, toFolder);
        const QStringView written = QStringView(text).sliced(linked->range.location, linked->range.length);
        const QString path = LinkPath::relative(toFolder, linked->file);
        // What somebody wrote in a way of his own stays as long as it leads there.
        const bool isUsual = written == LinkPath::relative(fromFolder, linked->file);
        // From /w/A to /w/B, "./../F/x.png" isn't the usual spelling but still leads to
        // /w/F/x.png, so it stays. In /w/B/C it would lead elsewhere or nowhere, and becomes the
        // path from there.
        if (path != written && (isUsual || !leadsTo || leadsTo->file != linked->file))
            edits.append({linked->range, path});
    });
    LinkEdits::forEachOutsideCode(text, MarkdownRegex::imageToken(), u"![[", [&](const Pattern::Match &embed) {
        const QStringView name = embed.text(1); // empty for links without "[["
        // Only embeds are adjusted here; a wiki link without "!" keeps its text.
        if (name.isEmpty() || !embed.text(0).startsWith(u'!'))
            return;
        const auto file = EmbeddedFile::find(name.toString(), fromFolder);
        if (!file || (!movedAlong.isEmpty() && NotePaths::isWithin(*file, movedAlong)))
            return;
        const auto leadsTo = EmbeddedFile::find(name.toString(), toFolder);
        if (leadsTo == file)
            return;
        // Such a name has no way to say "not here": it becomes a path.
        const QString path = QDir(toFolder).relativeFilePath(*file);
        // These characters would end the name inside the brackets, so an embed of such a file
        // stays as it was.
        if (std::ranges::none_of(path, [](QChar unit) { return unit == u'|' || unit == u']' || unit == u'\n'; }))
            edits.append({*embed.group(1), path});
    });
    std::ranges::sort(edits, {}, [](const TextReplacement &edit) { return edit.range.location; });
    return LinkEdits::apply(edits, text);
}

std::optional<QString> AttachmentLinks::followingFolder(const QString &text, const QString &writtenFor, const QString &noteFolder, const QString &from,
                                                        const QString &to)
{
    QList<TextReplacement> edits;
    const QString oldFolder = FileNames::key(from);
    LinkEdits::forEachOutsideCode(text, MarkdownRegex::link(), u"](", [&](const Pattern::Match &link) {
        const QStringView target = link.text(3);
        if (!isRelativePath(target))
            return;
        for (const QStringView path : {LinkPath::path(target), target}) {
            const QString written = LinkPath::decoded(path).value_or(path.toString());
            // Where the link led before the folder moved, seen from the note's place at that time.
            const QString meant = QDir::cleanPath(writtenFor + u'/' + written);
            if (!NotePaths::isWithin(FileNames::key(meant), oldFolder))
                continue;
            // For /w/A moved to /w/B, `from` has two slashes, so /w/A/b/c.png gives section 3
            // onwards, "b/c.png", and then /w/B/b/c.png. Counting segments and not characters also
            // works where only the keys match and the spellings differ in length.
            const QString now = to + u'/' + meant.section(u'/', from.count(u'/') + 1);
            // No edit if the link leads to the new place already, as when the note moved with the
            // folder, if something still lies at the old place, or if nothing lies at the new one.
            if (QDir::cleanPath(noteFolder + u'/' + written) == now || FileNames::isTaken(meant) || !FileNames::isTaken(now))
                continue;
            edits.append({{link.group(3)->location, path.size()}, LinkPath::relative(noteFolder, now)});
            return;
        }
    });
    return LinkEdits::apply(edits, text);
}

std::optional<QString> AttachmentLinks::renaming(const QString &text, const QString &noteFolder, const QString &from, const QString &to)
{
    QList<TextReplacement> edits;
    const bool staysInFolder = QFileInfo(from).path() == QFileInfo(to).path();
    LinkEdits::forEachOutsideCode(text, MarkdownRegex::link(), u"](", [&](const Pattern::Match &link) {
        const QStringView target = link.text(3);
        if (!isRelativePath(target))
            return;
        for (const QStringView path : {LinkPath::path(target), target}) {
            if (!means(path, noteFolder, from))
                continue;
            // The way to the folder stays as somebody wrote it.
            const QString folder = path.first(path.lastIndexOf(u'/') + 1).toString();
            // With a.png renamed to b.png in its folder, "./../F/a.png" becomes "./../F/b.png".
            // After a move to another folder the whole path is built anew.
            const QString renamed = staysInFolder ? folder + LinkPath::encoded(fileName(to)) : LinkPath::relative(noteFolder, to);
            edits.append({{link.group(3)->location, path.size()}, renamed});
            return;
        }
    });
    const QString oldName = FileNames::key(fileName(from));
    LinkEdits::forEachOutsideCode(text, MarkdownRegex::imageToken(), u"[[", [&](const Pattern::Match &reference) {
        const QStringView written = reference.text(1); // empty for links without "[["
        for (const QStringView name : {written, LinkPath::path(written)}) {
            const QStringView wanted = Trim::spacesAndTabs(name);
            const QStringView folder = wanted.first(wanted.lastIndexOf(u'/') + 1);
            // A bare name is compared with the old file name alone, since it doesn't say where the
            // file lies. One with a folder must lead to the old path, seen from the note.
            if (folder.isEmpty() ? FileNames::key(wanted) != oldName : FileNames::key(QDir::cleanPath(noteFolder + u'/' + wanted.toString())) != FileNames::key(from))
                continue;
            if (!EmbeddedFile::find(wanted.toString(), noteFolder)) // else it means another file
                edits.append({{reference.group(1)->location, name.size()}, (staysInFolder ? folder.toString() : QString()) + fileName(to)});
            return;
        }
    });
    std::ranges::sort(edits, {}, [](const TextReplacement &edit) { return edit.range.location; });
    return LinkEdits::apply(edits, text);
}

QString AttachmentLinks::keepingLive(const QString &changed, const QString &before, const QString &folder)
{
    const QList<Target> old = targets(before, folder);
    const QList<Target> now = targets(changed, folder);
    QList<TextReplacement> edits;
    // Entry i of one list is taken for entry i of the other, which holds as long as the change
    // kept number and order of the links. Ranges come from the changed text, the wording from the
    // old one.
    for (qsizetype i = 0; i < std::min(old.size(), now.size()); ++i) {
        if (old[i].isLive && old[i].written != now[i].written)
            edits.append({now[i].range, old[i].written});
    }
    std::ranges::sort(edits, {}, [](const TextReplacement &edit) { return edit.range.location; });
    return LinkEdits::apply(edits, changed).value_or(changed);
}
