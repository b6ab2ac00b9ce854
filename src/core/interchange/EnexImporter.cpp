/*
 * Passes the notes of an ENEX file one by one from the reader to the writer, into a folder made
 * for this import. Notes that can't be written, damaged ones and failed media are gathered in the
 * result instead of ending the import.
 */
#include "core/interchange/EnexImporter.h"

#include "base/FileWriter.h"
#include "base/FolderMaking.h"
#include "core/interchange/EnexReader.h"
#include "core/interchange/ImportedNoteWriter.h"

#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

FileResult<ImportResult> EnexImporter::importFile(const QString &file, const QString &folder, const QString &attachments, ImportProgress &progress)
{
    QFile source(file);
    if (!source.open(QIODevice::ReadOnly))
        return FileError{ENOENT, file};
    EnexReader reader(source);
    progress.setTotal(reader.total());

    QString name = QFileInfo(file).completeBaseName();
    // ".enex" has an empty base name and gets the prefix alone; "..a.enex" keeps its dots behind
    // it.
    if (name.isEmpty() || name.startsWith(u'.'))
        name = u"読み込み"_s + name; // nobody would find a hidden folder
    makeFolders(folder); // if this fails, the next one says why
    const auto place = makeNewFolder(folder + u'/' + name);
    if (!place)
        return place.error();

    ImportResult result{*place};
    ImportedNoteWriter writer(attachments, false);
    QStringList missing = reader.read([&](const ImportedNote &note) {
        if (writer.write(note, *place))
            ++result.notes;
        else
            result.failed.append(note.title);
        progress.setDone(result.notes + int(result.failed.size()));
        // False makes the reader stop; the notes written so far stay.
        return !progress.isStopped();
    });
    FileWriter::synchronise(*place);
    // The reader reports damage behind a complete last note as an empty text, which gets the
    // file's name here.
    missing.replaceInStrings(QRegularExpression(u"^$"_s), QFileInfo(file).fileName());
    result.failed += missing + writer.failedMedia();
    result.encrypted = writer.encryptedParts();
    result.created = QStringList(*place) + writer.media();
    return result;
}
