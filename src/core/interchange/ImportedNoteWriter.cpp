#include "core/interchange/ImportedNoteWriter.h"

#include "base/FileWriter.h"
#include "base/Trim.h"
#include "core/interchange/HtmlToMarkdown.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/WebAddress.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// "data:image/png;base64,…"
std::optional<ImportedNote::Resource> embeddedResource(const QString &address)
{
    const qsizetype comma = address.indexOf(u',');
    const QStringView head = QStringView(address).first(std::max<qsizetype>(0, comma));
    if (!head.startsWith(u"data:") || !head.endsWith(u";base64"))
        return {};
    const QByteArray data = QByteArray::fromBase64(QStringView(address).sliced(comma + 1).toLatin1());
    if (data.isEmpty())
        return {};
    return ImportedNote::Resource{data, head.sliced(5).chopped(7).toString(), {}};
}

QString extension(const ImportedNote::Resource &resource)
{
    static const QHash<QString, QString> extensions = {
        {u"image/jpeg"_s, u"jpg"_s},      {u"image/jpg"_s, u"jpg"_s},       {u"image/png"_s, u"png"_s},
        {u"image/gif"_s, u"gif"_s},       {u"image/heic"_s, u"heic"_s},     {u"image/webp"_s, u"webp"_s},
        {u"image/tiff"_s, u"tiff"_s},     {u"image/svg+xml"_s, u"svg"_s},   {u"application/pdf"_s, u"pdf"_s},
        {u"video/mp4"_s, u"mp4"_s},       {u"video/quicktime"_s, u"mov"_s}, {u"audio/mpeg"_s, u"mp3"_s},
        {u"audio/mp4"_s, u"m4a"_s},       {u"audio/x-m4a"_s, u"m4a"_s},
    };
    const QString own = QFileInfo(resource.name).suffix().toLower();
    const auto isPartOfName = [](QChar unit) { return unit.isLetterOrNumber(); };
    if (!own.isEmpty() && own.size() <= 10 && std::ranges::all_of(own, isPartOfName))
        return own;
    return extensions.value(resource.mimeType.toLower(), u"dat"_s);
}

} // namespace

FileResult<QString> ImportedNoteWriter::write(const ImportedNote &note, const QString &folder)
{
    if (!QDir().mkpath(folder))
        return FileError{errno, folder};
    const QString title = Trim::blanksAndNewlines(note.title).toString();
    const QString name = FileNamer::sanitize(title);
    const QString baseName = name.isEmpty() ? u"名称未設定"_s : name;

    HtmlToMarkdown converter;
    converter.unboldWholeParagraphs = m_unboldsParagraphs;
    converter.media = [&](const HtmlTag &tag) { return linkToMedia(tag, note, baseName, folder); };
    const QString text = ImportedNote::text(title, note.tags, converter.convert(note.html).markdown);

    const auto created = FileWriter::create(folder + u'/' + baseName + u".md"_s, text.toUtf8(), NameTaken::Number, {note.created, note.modified}, FileWriter::Durable::Later);
    if (!created)
        return created.error();
    return created->file;
}

/// Stores what an element shows and answers the Markdown for it.
std::optional<QString> ImportedNoteWriter::linkToMedia(const HtmlTag &tag, const ImportedNote &note, const QString &baseName, const QString &folder)
{
    ImportedNote::Resource resource;
    if (tag.name == u"en-media") {
        const auto found = note.resources.constFind(tag.attribute(u"hash").value_or(QString()).toLower());
        if (found == note.resources.cend())
            return {};
        resource = *found;
        if (resource.mimeType.isEmpty())
            resource.mimeType = tag.attribute(u"type").value_or(QString());
    } else {
        const QString source = tag.attribute(u"src").value_or(QString());
        if (source.startsWith(u"http"))
            return u"!["_s + tag.attribute(u"alt").value_or(QString()) + u"]("_s + WebAddress::linkTarget(source) + u')';
        const auto embedded = embeddedResource(source);
        if (!embedded)
            return {};
        resource = *embedded;
    }

    const QString ending = extension(resource);
    const bool isImage = imageExtensions().contains(ending);
    const QString ownName = FileNamer::sanitize(QFileInfo(resource.name).completeBaseName());
    // Pictures are named after their note: their own names are mostly numbers.
    const QString stem = isImage || ownName.isEmpty() ? baseName : ownName;
    QDir().mkpath(m_attachments);
    const auto file = FileWriter::create(m_attachments + u'/' + FileNames::fitted(stem, u'.' + ending), resource.data, NameTaken::Number,
                                         {note.created, note.modified}, FileWriter::Durable::Later);
    if (!file) {
        m_failedMedia.append(stem + u'.' + ending);
        return {};
    }
    m_media.append(file->file);
    const QString target = LinkPath::relative(folder, file->file);
    if (isImage || videoExtensions().contains(ending))
        return u"![]("_s + target + u')';
    return u'[' + QFileInfo(file->file).fileName() + u"]("_s + target + u')';
}
