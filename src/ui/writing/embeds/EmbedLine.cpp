/*
 * Reads one line of a note into what it is shown as. Lines that don't begin like a link are turned
 * away before any pattern or file is looked up; the rest are tried as a web page, a file card and
 * a row of pictures. LinkedFiles resolves the targets, while SeenFiles and MediaFacts tell whether
 * a file can be shown and how large it is. The same line can therefore give another result once
 * they know more.
 */
#include "ui/writing/embeds/EmbedLine.h"

#include "core/markdown/CharacterClasses.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/ImageLine.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/MarkdownRegex.h"
#include "ui/media/LinkedFiles.h"
#include "ui/media/MediaFacts.h"
#include "ui/media/SeenFiles.h"

#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;
using CharacterClasses::skipBlanks;

namespace {

bool beginsLikeLink(QStringView line)
{
    const qsizetype start = skipBlanks(line, 0);
    // In a line of blanks alone, start equals its size, and the first test keeps the index in
    // range.
    return start < line.size() && (line[start] == u'[' || line[start] == u'!');
}

std::optional<LinkedFiles::File> fileFor(const QString &target, bool isEmbed, const QString &folder)
{
    return LinkedFiles::shared().find(target, isEmbed ? LinkedFiles::Kind::Embed : LinkedFiles::Kind::Link, folder);
}

/// A link or an embed that stands alone, of a file that has a card: no picture and no note.
std::optional<EmbedLine::File> cardFile(QStringView line, const QString &folder)
{
    std::optional<EmbedLine::File> file;
    MarkdownRegex::imageToken().forEach(line, [&](const Pattern::Match &match) {
        const TextRange token = match.range();
        // The target is in group 1 for a wiki token and in group 4 otherwise.
        const bool isWiki = match.group(1).has_value();
        const bool isAlone = skipBlanks(line, 0) == token.location && skipBlanks(line, token.end()) == line.size();
        const QString target = match.text(isWiki ? 1 : 4).toString();
        // Only blanks may stand around the token. A wiki token also needs its exclamation mark:
        // ![[a.zip]] can become a card, [[a.zip]] can't.
        if (!isAlone || (isWiki && line[token.location] != u'!') || target.contains(u"://"_s))
            return false;
        // Where decoding yields nothing, the target is taken as it is written.
        const QString extension = QFileInfo(LinkPath::decoded(target).value_or(target)).suffix().toLower();
        if (extension.isEmpty() || extension == u"pdf" || markdownExtensions().contains(extension)
            || imageExtensions().contains(extension) || videoExtensions().contains(extension))
            return false;
        const auto found = fileFor(target, isWiki, folder);
        // A path that was found isn't enough; without a version in SeenFiles the line stays text.
        if (found && SeenFiles::shared().version(found->path))
            file = EmbedLine::File{found->path, isAudio(extension)};
        return false;
    });
    return file;
}

std::optional<EmbedLine::WebPage> webPage(QStringView line)
{
    const auto match = MarkdownRegex::linkCardOnly().firstMatch(line);
    return match ? std::optional(EmbedLine::WebPage{match->text(2).toString(), match->text(1).toString()}) : std::nullopt;
}

/// Pictures, of which some may be missing or broken. Nothing when there is none to be seen, or another file among them.
QList<EmbedLine::Picture> pictures(QStringView line, const QString &folder)
{
    const auto tokens = ImageLine::tokens(line);
    if (!tokens)
        return {};
    QList<EmbedLine::Picture> pictures;
    bool showsAny = false;
    for (const ImageLine::Token &token : *tokens) {
        const auto file = fileFor(token.target, token.isWiki, folder);
        // One target that leads to no file gives up the whole row, not just its own place.
        if (!file)
            return {};
        EmbedLine::Picture picture{.range = token.range, .file = file->path};
        if (token.manualWidth)
            picture.width = *token.manualWidth;
        picture.missing = MissingFile::at(picture.file, QFileInfo(LinkPath::decoded(token.target).value_or(token.target)).fileName());
        const bool isRefused = SeenFiles::shared().isRefused(picture.file); // it keeps its place
        // A refused file goes on even if it counts as missing. When it belongs to the collected
        // media and isn't known to be unreadable, it counts as shown below, so a row of nothing
        // else still appears.
        if (!picture.missing || isRefused) {
            // An empty size isn't an error: the row lends it that of another picture when it is
            // laid out.
            picture.size = MediaFacts::shared().size(picture.file).value_or(QSizeF());
            const bool isUnreadable = MediaFacts::shared().isUnreadable(picture.file);
            if ((isUnreadable || isRefused) && !isCollectedMedia(picture.file))
                return {}; // a recording, for instance
            if (isUnreadable)
                picture.missing = MissingFile::unreadable(picture.file);
            // One picture is enough: next to it, a missing one is shown as a frame. With missing
            // or unreadable ones alone this stays false, and the line remains text.
            showsAny |= !isUnreadable;
        }
        pictures.append(picture);
    }
    return showsAny ? pictures : QList<EmbedLine::Picture>();
}

/// Without a width of their own; nothing when one is missing.
QList<EmbedLine::Picture> inUsualSize(QList<EmbedLine::Picture> pictures)
{
    // Stricter than pictures(): here a single missing one turns the whole row back into text.
    if (std::ranges::any_of(pictures, [](const EmbedLine::Picture &picture) { return picture.missing.has_value(); }))
        return {};
    for (EmbedLine::Picture &picture : pictures)
        picture.width.reset();
    return pictures;
}

} // namespace

bool EmbedLine::mayShowMore(const StructureLine &line, QStringView text)
{
    const auto kind = line.kind.type;
    // Other kinds of lines, such as headings, aren't considered even if they begin with a link.
    return (kind == StructureLineKind::Body || kind == StructureLineKind::ImageRow) && beginsLikeLink(text.sliced(line.start, line.contentLength));
}

EmbedLine::Content EmbedLine::read(QStringView line, const QString &folder, Dialect dialect)
{
    if (dialect == Dialect::Plain || !beginsLikeLink(line))
        return {};
    if (const auto page = webPage(line))
        return *page;
    QList<Picture> row = pictures(line, folder);
    // File cards are looked for in the other branch only, so a Classic note shows web pages and
    // pictures but no such cards. Where there is a card, it goes before the row.
    if (dialect == Dialect::Classic)
        row = inUsualSize(row);
    else if (const auto file = cardFile(line, folder))
        return *file;
    return row.isEmpty() ? Content() : row;
}

QStringList EmbedLine::pictureFiles(QStringView text, const QString &folder)
{
    QStringList files;
    for (const QStringView line : text.tokenize(u'\n')) {
        if (!beginsLikeLink(line))
            continue;
        for (const ImageLine::Token &token : ImageLine::tokens(line).value_or(QList<ImageLine::Token>())) {
            // Targets without a file are passed over here, while pictures() gives up the line. A
            // file that occurs twice is listed twice.
            if (const auto file = fileFor(token.target, token.isWiki, folder))
                files.append(file->path);
        }
    }
    return files;
}
