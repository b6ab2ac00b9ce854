/*
 * Turns a note of another program into a Markdown file and stores its attachments. Converting the
 * HTML calls back into linkToMedia, which stores each file at once, because a link needs the path
 * that the file really got. Target carries what this note has linked and missed through these
 * calls; write then adds the resources that no element showed and creates the note last. A failed
 * attachment is only recorded by name, while a failed note folder or note file is returned as an
 * error.
 */
#include "core/interchange/ImportedNoteWriter.h"

#include "base/FileWriter.h"
#include "base/FolderMaking.h"
#include "base/PortableName.h"
#include "base/Trim.h"
#include "core/interchange/HtmlToMarkdown.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/WebAddress.h"
#include "core/markdown/WebLinks.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Attachments get the dates of their note too. The name may end up different from the one asked
// for, so callers go on with the path in the result.
FileResult<FileWriter::Created> create(const QString &folder, const QString &name, const QByteArray &data, const ImportedNote &note)
{
    return withPortableName(folder + u'/' + name, [&](const QString &file) {
        return FileWriter::create(file, data, NameTaken::Number, {note.created, note.modified}, FileWriter::Durable::Later);
    });
}

} // namespace

FileResult<QString> ImportedNoteWriter::write(const ImportedNote &note, const QString &folder)
{
    if (const int error = makeFolders(folder))
        return FileError{error, folder};
    const QString title = Trim::blanksAndNewlines(note.title).toString();
    const QString name = FileNamer::sanitize(title);
    const QString baseName = name.isEmpty() ? u"名称未設定"_s : name;

    Target target{note, baseName, folder};
    HtmlToMarkdown converter;
    converter.unboldWholeParagraphs = m_unboldsParagraphs;
    converter.media = [&](const HtmlTag &tag) { return linkToMedia(tag, target); };
    const HtmlToMarkdown::Result body = converter.convert(note.html);
    m_encryptedParts += body.encrypted;
    // What the text doesn't name belongs to the note all the same.
    QStringList unnamed;
    for (const ImportedFile &resource : note.resources) {
        // Files that could not be stored are in links as well, so they aren't tried again here.
        if (!target.links.contains(resource.key))
            unnamed.append(linkTo(resource, target).value_or(QString()));
    }
    // Some programs name their files wrongly: those are the ones that nobody has named.
    for (qsizetype missing = unnamed.size(); missing < target.missing; ++missing)
        m_failedMedia.append(baseName + u"の添付ファイル"_s);
    // Empty parts are dropped, so that join puts no blank line before or after nothing.
    QStringList parts{body.markdown, unnamed.join(u'\n')};
    parts.removeAll(QString());
    const QString text = ImportedNote::text(title, note.tags, parts.join(u"\n\n"_s));

    const auto created = create(folder, baseName + u".md"_s, text.toUtf8(), note);
    if (!created)
        return created.error();
    return created->file;
}

/// Stores what an element shows and answers the Markdown for it.
std::optional<QString> ImportedNoteWriter::linkToMedia(const HtmlTag &tag, Target &target)
{
    if (tag.name == u"en-media") {
        // keyOf writes its hex digits in lower case, so the hash is lowered to match.
        const QString key = tag.attribute(u"hash").value_or(QString()).toLower();
        const auto found = std::ranges::find(target.note.resources, key, &ImportedFile::key);
        if (found == target.note.resources.end()) {
            ++target.missing;
            return {};
        }
        // A copy, since the note is const: a type known only to the element can then still decide
        // the ending.
        ImportedFile resource = *found;
        if (resource.mimeType.isEmpty())
            resource.mimeType = tag.attribute(u"type").value_or(QString());
        return linkTo(resource, target);
    }
    const QString source = tag.attribute(u"src").value_or(QString());
    // Pictures on the web stay there: only a link is written, and nothing is stored or entered in
    // target.
    if (source.startsWith(u"http"))
        return u"!["_s + WebLinks::label(tag.attribute(u"alt").value_or(QString())) + u"]("_s + WebAddress::linkTarget(source) + u')';
    const auto embedded = ImportedFile::embedded(source);
    return embedded ? linkTo(*embedded, target) : std::nullopt;
}

/// Each file is stored once, however often its note shows it.
std::optional<QString> ImportedNoteWriter::linkTo(const ImportedFile &resource, Target &target)
{
    if (const auto known = target.links.constFind(resource.key); known != target.links.cend())
        return *known;
    const QString ending = resource.extension();
    const bool isImage = imageExtensions().contains(ending);
    const QString ownName = FileNamer::sanitize(QFileInfo(resource.name).completeBaseName());
    // Pictures are named after their note: their own names are mostly numbers.
    const QString stem = isImage || ownName.isEmpty() ? target.baseName : ownName;
    makeFolders(m_attachments); // if this fails, the write does
    const auto file = create(m_attachments, FileNames::fitted(stem, u'.' + ending), resource.data, target.note);
    std::optional<QString> link;
    if (file) {
        m_media.append(file->file);
        // Images and videos are shown in place without a label; other files become a plain link,
        // labelled with the name they got on disk.
        const bool isShown = isImage || videoExtensions().contains(ending);
        const QString label = isShown ? QString() : WebLinks::label(QFileInfo(file->file).fileName());
        link = (isShown ? u"!["_s : u"["_s) + label + u"]("_s + LinkPath::relative(target.folder, file->file) + u')';
    } else {
        m_failedMedia.append(stem + u'.' + ending);
    }
    // Entered even without a link, so that a later element with this key gets the same empty
    // answer and the failure is recorded once.
    target.links.insert(resource.key, link);
    return link;
}
