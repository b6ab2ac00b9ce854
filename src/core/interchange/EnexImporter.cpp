#include "core/interchange/EnexImporter.h"

#include "base/FileNames.h"
#include "base/FileWriter.h"
#include "core/interchange/EnexReader.h"
#include "core/interchange/ImportedNoteWriter.h"
#include "core/markdown/FileNamer.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

/// A folder that wasn't there. One that another program makes meanwhile is left to it.
FileResult<QString> makeFolder(const QString &wanted)
{
    for (QString folder = wanted;; folder = FileNames::freeFile(wanted)) {
        if (QDir().mkdir(folder))
            return folder;
        if (const int error = errno; error != EEXIST)
            return FileError{error, folder};
    }
}

} // namespace

FileResult<ImportResult> EnexImporter::importFile(const QString &file, const QString &folder, const QString &attachments, ImportProgress &progress)
{
    QFile source(file);
    if (!source.open(QIODevice::ReadOnly))
        return FileError{ENOENT, file};
    progress.setTotal(EnexReader::count(source));
    source.seek(0);

    QString name = QFileInfo(file).completeBaseName();
    if (name.isEmpty() || name.startsWith(u'.'))
        name = u"読み込み"_s + name; // nobody would find a hidden folder
    QDir().mkpath(folder);
    const auto place = makeFolder(folder + u'/' + name);
    if (!place)
        return place.error();

    ImportResult result{*place};
    ImportedNoteWriter writer(attachments, false);
    const bool isWhole = EnexReader::read(source, [&](const ImportedNote &note) {
        if (writer.write(note, *place))
            ++result.notes;
        else
            result.failed.append(note.title);
        progress.setDone(result.notes + int(result.failed.size()));
        return !progress.isStopped();
    });
    FileWriter::synchronise(*place);
    if (!isWhole)
        result.failed.append(QFileInfo(file).fileName());
    result.failed += writer.failedMedia();
    result.created = QStringList(*place) + writer.media();
    return result;
}
