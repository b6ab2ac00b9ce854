/*
 * Cleans exported notes in place: PageIdentifiers supplies the new paths of the files, then each
 * note is read at its new path, changed in memory and written back only if its text differs. One
 * ImageNames serves the whole loop, because a picture renamed for one note must still be found by
 * its old path in the next. Another thread can follow the progress and end the loop between two
 * notes.
 */
#include "core/interchange/ImportCleanup.h"

#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileMover.h"
#include "base/FileWriter.h"
#include "base/PathCheck.h"
#include "base/TextDecoding.h"
#include "core/interchange/ImportedText.h"
#include "core/interchange/PageIdentifiers.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/NotePaths.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

/// Gives the pictures of a folder of notes their own names back.
class ImageNames {
public:
    explicit ImageNames(const QString &item) : m_item(item) {}

    int count() const { return int(m_newPaths.size()); }
    QString restoredIn(QString text, const QString &folder);

private:
    std::optional<QString> rename(const QString &image, const QString &name);

    QString m_item;
    QHash<QString, QString> m_newPaths; ///< by the old ones: several notes may show a picture
};

// Works by target, not by position: replace changes every link to a target at once, so a later
// entry for the same target finds nothing left to change. The path on disk comes from the decoded
// target, while the search needs the target as the note writes it.
QString ImageNames::restoredIn(QString text, const QString &folder)
{
    for (const ImportedText::NamedImage &image : ImportedText::namedImages(text)) {
        const QString path = QDir::cleanPath(folder + u'/' + LinkPath::decoded(image.target).value_or(image.target));
        if (const auto now = rename(path, image.name))
            text.replace(u"]("_s + image.target + u')', u"]("_s + LinkPath::relative(folder, *now) + u')');
    }
    return text;
}

std::optional<QString> ImageNames::rename(const QString &image, const QString &name)
{
    // Must come first: after the move the old path is no file any more, and the check below would
    // refuse it.
    if (const auto known = m_newPaths.constFind(image); known != m_newPaths.cend())
        return *known;
    const QString newName = FileNamer::sanitize(name);
    // A link can point anywhere, so a picture has to lie inside the item before it is moved. With
    // an empty name or no such file, link and file stay as they are.
    if (newName.isEmpty() || !QFileInfo(image).isFile() || !PathCheck::isInside(image, m_item))
        return {};
    const auto moved = FileMover::move(image, QFileInfo(image).path() + u'/' + newName, NameTaken::Number);
    if (!moved)
        return {};
    m_newPaths.insert(image, *moved);
    return *moved;
}

std::optional<QString> read(const QString &path)
{
    const auto bytes = FileContents::read(path);
    return bytes ? TextDecoding::decode(*bytes, TextDecoding::Encoding::Utf8) : std::nullopt;
}

} // namespace

ImportCleanup::Summary ImportCleanup::clean(const QString &item, ImportProgress &progress)
{
    Summary summary;
    if (!QFileInfo::exists(item))
        return summary;
    const PageIdentifiers::Renaming pages(item);
    summary.place = pages.newPath(item);
    QStringList notes = pages.files();
    notes.removeIf([](const QString &file) { return !NotePaths::isNote(file); });
    progress.setTotal(int(notes.size()));

    ImageNames images(summary.place);
    for (const QString &oldPath : notes) {
        if (progress.isStopped())
            break;
        // Counted before reading, so a note that can't be read still moves the progress on.
        progress.setDone(++summary.notes);
        const QString note = pages.newPath(oldPath);
        const std::optional<QString> old = read(note);
        if (!old)
            continue;
        QString text = pages.withNewTargets(*old, oldPath);
        if (ImportedText::isAppleNote(text))
            text = images.restoredIn(ImportedText::cleanAppleNote(text), QFileInfo(note).path());
        text = ImportedText::withJoinedTags(text);
        if (text == *old)
            continue;
        const auto dates = FileDates::of(note);
        if (FileWriter::write(note, text.toUtf8(), dates ? FileWriter::Dates{dates->created, dates->modified} : FileWriter::Dates(), {},
                              FileWriter::Durable::Later))
            ++summary.changedNotes;
        else
            summary.failed.append(QFileInfo(note).fileName());
    }
    // The notes were written with Durable::Later, so this one call follows for all of them, also
    // after a stop, which only leaves the loop.
    FileWriter::synchronise(QFileInfo(summary.place).path());
    summary.renamedFiles = pages.count() + images.count();
    return summary;
}
