/*
 * Copies the files that a single note names into the attachments and rewrites its links to match.
 * Two passes over the text, one for links and one for embeds, share a table of copies and gather
 * edits, which are applied together at the end. Targets are looked up around the note's original
 * place, but new links are written for the folder where it will lie. The table finally tells what
 * was brought and what failed.
 */
#include "core/interchange/NamedFiles.h"

#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/FileWriter.h"
#include "base/FolderCopy.h"
#include "base/FolderMaking.h"
#include "base/PathCheck.h"
#include "core/interchange/PageIdentifiers.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/LinkEdits.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/EmbeddedFile.h"
#include "core/notes/NotePaths.h"

#include <QFileInfo>
#include <QHash>
#include <QStringDecoder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The file that a target names, if it comes along. A note from elsewhere mustn't fetch whatever the user has.
std::optional<QString> named(QStringView target, const QString &around)
{
    if (target.isEmpty() || LinkPath::hasScheme(target) || target.startsWith(u'/'))
        return {};
    const auto file = LinkPath::resolve(target.toString(), around);
    // Other notes are left out, and so is whatever lies outside the note's folder.
    const bool comes = file && QFileInfo(*file).isFile() && !NotePaths::isNote(*file) && PathCheck::isInside(*file, around);
    return comes ? file : std::nullopt;
}

/// The file that an embed names. The editor finds one that is named without its folder in the attachment folders above, too.
std::optional<QString> embedded(QStringView name, const QString &around)
{
    if (const auto file = named(name, around))
        return file;
    const bool isMedia = isCollectedMedia(name) || isAudio(QFileInfo(name.toString()).suffix().toLower());
    const auto file = isMedia && !name.contains(u'/') ? EmbeddedFile::find(name.toString(), around) : std::nullopt;
    // A file found this way may lie above `around`, so it is checked against its own folder
    // instead.
    return file && QFileInfo(*file).isFile() && PathCheck::isInside(*file, FileNames::folderOf(*file)) ? file : std::nullopt;
}

} // namespace

NamedFiles::Brought NamedFiles::bring(const QString &note, const QString &source, const QString &folder, const QString &attachments)
{
    const auto bytes = FileContents::read(note);
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless | QStringDecoder::Flag::ConvertInitialBom);
    const QString text = bytes ? QString(decoder(*bytes)) : QString();
    // A note that isn't valid UTF-8 stays untouched and brings nothing, since writing it back
    // would change its bytes. Stateless decoding makes a character cut off at the end count as an
    // error, too, and a byte order mark is kept in the text.
    if (decoder.hasError())
        return {};
    const QString around = FileNames::folderOf(source);
    QHash<QString, QString> copies; // by the file that was named
    const auto copyOf = [&](const QString &file) {
        // A file named several times is copied once. A failure is remembered as an empty path, so
        // it isn't tried again and is reported at the end.
        if (const auto known = copies.constFind(file); known != copies.cend())
            return *known;
        const QString name = FileNames::fileName(file);
        const QString target = attachments + u'/' + PageIdentifiers::nameWithout(name).value_or(name);
        // The attachments folder is only made once there is something to copy. A taken name leads
        // to a number, not to a replaced file.
        const auto copy = makeFolders(attachments) == 0 ? FolderCopy::copy(file, target, NameTaken::Number) : FileResult<QString>(FileError{});
        return *copies.insert(file, copy ? *copy : QString());
    };
    QList<TextReplacement> edits;
    LinkEdits::forEachOutsideCode(text, MarkdownRegex::everyLink(), u"](", [&](const Pattern::Match &link) {
        // First the path without its fragment, then the whole target, for a file whose name really
        // holds a "#". Only the length of the path that was found is replaced, so a fragment after
        // it stays.
        for (const QStringView path : {LinkPath::path(link.text(3)), link.text(3)}) { // a "#" that nobody escaped
            const auto file = named(path, around);
            const QString copy = file ? copyOf(*file) : QString();
            if (copy.isEmpty())
                continue;
            edits.append({{link.group(3)->location, path.size()}, LinkPath::relative(folder, copy)});
            return;
        }
    });
    LinkEdits::forEachOutsideCode(text, MarkdownRegex::imageToken(), u"![[", [&](const Pattern::Match &embed) {
        const auto file = embedded(embed.text(1), around); // empty for links without "[["
        const QString copy = file ? copyOf(*file) : QString();
        // An embed gets the bare file name, without a folder.
        if (!copy.isEmpty())
            edits.append({*embed.group(1), FileNames::fileName(copy)});
    });
    // The two passes mix their places in the text, so the edits are put in order first.
    std::ranges::sort(edits, {}, [](const TextReplacement &edit) { return edit.range.location; });
    // The note keeps its modification date. If it can't be written, the copies remain and are
    // still reported.
    if (const auto changed = LinkEdits::apply(edits, text); changed && !FileWriter::write(note, changed->toUtf8(), {.modified = FileDates::modified(note)}))
        qWarning().noquote() << u"メモのリンクを更新できません: "_s + note;
    Brought brought;
    // The order follows the hash, not the text.
    for (const auto &[file, copy] : copies.asKeyValueRange())
        copy.isEmpty() ? brought.failed.append(FileNames::fileName(file)) : brought.files.append(copy);
    return brought;
}
