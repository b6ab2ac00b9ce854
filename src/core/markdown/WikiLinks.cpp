#include "core/markdown/WikiLinks.h"

#include "base/Characters.h"
#include "base/FileNames.h"
#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/InlineScanners.h"
#include "core/markdown/LinkEdits.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/TitleLine.h"
#include "core/markdown/UnitPair.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype contextLength = 200;

bool isImage(const Pattern::Match &link) { return !link.text(1).isEmpty(); }

QStringView lastPart(QStringView path) { return path.sliced(path.lastIndexOf(u'/') + 1); }

/// A path without the extension that makes it a note; nothing for other files.
std::optional<QStringView> withoutNoteExtension(QStringView path)
{
    const qsizetype dot = path.lastIndexOf(u'.');
    if (dot <= path.lastIndexOf(u'/') + 1 || !markdownExtensions().contains(path.sliced(dot + 1).toString().toLower()))
        return {};
    return path.first(dot);
}

/// The file that a Markdown link to a note means, as a decoded path; nothing for every other link.
std::optional<QString> notePath(QStringView target)
{
    const QStringView path = LinkPath::path(target);
    if (path.isEmpty() || LinkPath::hasScheme(target))
        return {};
    const auto decoded = LinkPath::decoded(path);
    return decoded && withoutNoteExtension(*decoded) ? decoded : std::nullopt;
}

/// Where a moved file is now; nothing for files that stayed.
std::optional<QString> moved(const QString &file, const WikiLinks::Move &move)
{
    const qsizetype depth = move.from.count(u'/');
    const QString item = file.section(u'/', 0, depth);
    const QString inside = file.section(u'/', depth + 1);
    if (move.isFolder == inside.isEmpty())
        return {};
    // Links find a file in spite of other case or composition, unless another one really has the name.
    if (item != move.from && (FileNames::key(item) != FileNames::key(move.from) || FileNames::isTaken(item)))
        return {};
    return move.isFolder ? move.to + u'/' + inside : move.to;
}

/// The folder that the note's links were written for.
QString formerFolder(const QString &note, const WikiLinks::Move &move)
{
    const bool movedAlong = move.isFolder && note.startsWith(move.to + u'/');
    const QString former = movedAlong ? move.from + note.sliced(move.to.size()) : note;
    return former.first(former.lastIndexOf(u'/'));
}

} // namespace

const ScannedPattern &WikiLinks::regex()
{
    // (?<!!)\[\[(?!#?[\]|\n])([^\]\|#\n]*)(#[^\]\|\n]*)?(?:\|([^\]\n]*))?\]\](?!\((?:#[^)\s]*|[^)\s]*/[^)\s]*)\))
    static const ScannedPattern pattern(InlineScanners::wikiLinks);
    return pattern;
}

WikiLinks::Parts WikiLinks::parts(const QString &link)
{
    const qsizetype mark = link.indexOf(u'#');
    return mark < 0 ? Parts{link, {}} : Parts{link.first(mark), link.sliced(mark + 1).trimmed()};
}

QString WikiLinks::name(QStringView target)
{
    QStringView name = lastPart(Trim::blanks(target));
    if (name.endsWith(".md"_L1, Qt::CaseInsensitive))
        name.chop(3);
    return name.toString();
}

QString WikiLinks::key(QStringView target) { return FileNames::key(name(target)); }

QSet<QString> WikiLinks::linkKeys(QStringView text)
{
    QSet<QString> keys;
    if (UnitPair::hasWikiLink(text)) {
        regex().forEach(text, [&keys](const Pattern::Match &link) {
            if (!link.text(1).isEmpty())
                keys.insert(key(link.text(1)));
            return true;
        });
    }
    if (UnitPair::hasLink(text)) {
        MarkdownRegex::link().forEach(text, [&keys](const Pattern::Match &link) {
            if (const auto path = isImage(link) ? std::nullopt : notePath(link.text(3)))
                keys.insert(key(*withoutNoteExtension(*path)));
            return true;
        });
    }
    return keys;
}

std::optional<QString> WikiLinks::rewrite(const QString &text, const QString &oldKey, const QString &newName)
{
    QList<TextReplacement> edits;
    regex().forEach(text, [&](const Pattern::Match &link) {
        const QStringView target = link.text(1);
        if (key(target) == oldKey) {
            const QString folder = target.first(target.lastIndexOf(u'/') + 1).toString();
            const bool hasExtension = target.endsWith(".md"_L1, Qt::CaseInsensitive);
            edits.append({*link.group(1), folder + newName + (hasExtension ? u".md"_s : QString())});
        }
        return true;
    });
    return LinkEdits::apply(edits, text);
}

bool WikiLinks::canMean(QStringView name)
{
    return std::ranges::none_of(name, [](QChar unit) { return u"#|]"_s.contains(unit); });
}

std::optional<QString> WikiLinks::madeMarkdown(const QString &text, const QString &oldKey, const QString &path)
{
    QList<TextReplacement> edits;
    LinkEdits::forEachOutsideCode(text, regex(), u"[[", [&](const Pattern::Match &link) {
        if (key(link.text(1)) != oldKey)
            return;
        const QString shown = link.text(3).isEmpty() ? name(link.text(1)) : link.text(3).toString();
        const QStringView heading = link.text(2);
        const QString target = heading.isEmpty() ? path : path + u'#' + LinkPath::encoded(heading.sliced(1));
        edits.append({link.range(), u'[' + shown + u"]("_s + target + u')'});
    });
    return LinkEdits::apply(edits, text);
}

std::optional<QString> WikiLinks::movingMarkdownLinks(const QString &text, const QString &note, const Move &move)
{
    if (!UnitPair::hasLink(text))
        return {};
    const QString folder = note.first(note.lastIndexOf(u'/'));
    const QString writtenFor = formerFolder(note, move);
    const qsizetype body = TitleLine::frontMatterEnd(text);

    QList<TextReplacement> edits;
    LinkEdits::forEachOutsideCode(text, MarkdownRegex::link(), u"](", [&](const Pattern::Match &link) {
        const auto path = link.range().location < body || isImage(link) ? std::nullopt : notePath(link.text(3));
        if (!path || path->startsWith(u'/'))
            return;
        const auto target = moved(QDir::cleanPath(writtenFor + u'/' + *path), move);
        const QStringView written = LinkPath::path(link.text(3));
        const QString rewritten = target ? LinkPath::relative(folder, *target) : QString();
        if (target && rewritten != written)
            edits.append({{link.group(3)->location, written.size()}, rewritten});
    });
    return LinkEdits::apply(edits, text);
}

std::optional<QString> WikiLinks::linkingLine(QStringView text, const QString &key, const QString &fileName)
{
    std::optional<TextRange> found;
    regex().forEach(text, [&](const Pattern::Match &link) {
        if (WikiLinks::key(link.text(1)) == key)
            found = link.range();
        return !found;
    });
    if (!found && UnitPair::hasLink(text)) {
        MarkdownRegex::link().forEach(text, [&](const Pattern::Match &link) {
            const QString target = LinkPath::decoded(link.text(3)).value_or(link.text(3).toString());
            if (!isImage(link) && FileNames::key(lastPart(target)) == fileName)
                found = link.range();
            return !found;
        });
    }
    if (!found)
        return {};
    const TextRange line = Lines::lineRange(text, *found);
    return Characters::prefix(Trim::blanksAndNewlines(text.sliced(line.location, line.length)), contextLength).toString();
}
