/*
 * Runs a script that writes the notes as JSON files into a temporary folder, and then turns these
 * files into notes of the workspace. run() starts the script, follows the numbers it leaves in
 * small text files and hands its folder to convert(). The workspace is touched by convert() alone,
 * so a script that fails or is stopped leaves nothing there. One bad note doesn't end the import
 * but is listed in the result.
 */
#include "core/interchange/AppleNotesImporter.h"

#include "base/FileWriter.h"
#include "base/FolderMaking.h"
#include "base/Trim.h"
#include "core/interchange/ImportedNoteWriter.h"
#include "core/interchange/Resources.h"
#include "core/markdown/FileNamer.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QTemporaryDir>

#include <algorithm>
#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

// A note and the names of the folders it lies in, outermost first.
struct Entry {
    QStringList folders;
    ImportedNote note;
};

// A text that is no date gives no date; the note itself is still imported.
std::optional<FileTime> date(const QString &text)
{
    const QDateTime date = QDateTime::fromString(text, Qt::ISODateWithMs);
    return date.isValid() ? std::optional(FileTime::from(date)) : std::nullopt;
}

// Broken JSON becomes an empty object and fails the same test as a missing field. The dates have
// to be present as text, but needn't be readable.
std::optional<Entry> readEntry(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QJsonObject entry = QJsonDocument::fromJson(file.readAll()).object();
    const auto isText = [&entry](QLatin1StringView key) { return entry[key].isString(); };
    if (!entry["folder"_L1].isArray() || !isText("name"_L1) || !isText("created"_L1) || !isText("modified"_L1) || !isText("html"_L1))
        return {};
    Entry result{{}, {entry["name"_L1].toString(), entry["html"_L1].toString(), date(entry["created"_L1].toString()), date(entry["modified"_L1].toString())}};
    // A name of which nothing is left is skipped, so what lies below it moves up one level.
    for (const QJsonValue &folder : entry["folder"_L1].toArray()) {
        // Such a name can't lead anywhere else, whatever it is.
        if (const QString name = FileNamer::sanitize(folder.toString()); !name.isEmpty())
            result.folders.append(name);
    }
    return result;
}

// A file that is missing, empty or holds no number counts as 0, as may happen while the script is
// still at work.
int number(const QString &file)
{
    QFile counter(file);
    return counter.open(QIODevice::ReadOnly) ? counter.readAll().trimmed().toInt() : 0;
}

// The slash keeps "/w/Work2" from counting as inside "/w/Work". A folder is not within itself.
bool isWithin(const QStringList &folders, const QString &path)
{
    return std::ranges::any_of(folders, [&path](const QString &folder) { return path.startsWith(folder + u'/'); });
}

// One of the three marks is enough for a refusal; other errors are the script's own. The text is
// kept in both cases.
AppleNotesImporter::Failure scriptFailure(const QByteArray &errors)
{
    using Kind = AppleNotesImporter::Failure::Kind;
    const QString text = QString::fromUtf8(errors);
    const bool isRefused = text.contains(u"-1743") || text.contains(u"Not authorized") || text.contains(u"許可されていません");
    return {isRefused ? Kind::NotAllowed : Kind::Script, Trim::blanksAndNewlines(text).toString()};
}

} // namespace

AppleNotesImporter::Outcome AppleNotesImporter::run(const QString &folder, const QString &attachments, ImportProgress &progress, const QString &runner)
{
    // Declared before the process and so destroyed after it: QProcess ends a script that still
    // runs before the folder is removed, whichever way this function returns.
    const QTemporaryDir exchange(QDir::tempPath() + u"/VantuAppleNotes-XXXXXX"_s);
    const QString exported = exchange.filePath(u"notes"_s);
    const QString script = exchange.filePath(u"export.js"_s);
    if (!exchange.isValid() || !QDir().mkpath(exported))
        return Failure{Failure::Kind::File, exchange.errorString()};
    if (const auto written = FileWriter::create(script, interchangeResource(u"AppleNotesExport.js"_s)); !written)
        return Failure{Failure::Kind::File, written.error().text()};

    if (progress.isStopped())
        return Failure{Failure::Kind::Cancelled, {}};
    QProcess process;
    // The output isn't needed, but the errors stay readable for scriptFailure().
    process.setStandardOutputFile(QProcess::nullDevice());
    process.start(runner, {u"-l"_s, u"JavaScript"_s, script, exported});
    if (!process.waitForStarted())
        return Failure{Failure::Kind::File, process.errorString()};
    // waitForFinished() also returns false when the process has already ended, so its state has to
    // be asked as well, or the loop might not end. Progress is renewed about every 300 ms.
    while (!process.waitForFinished(300) && process.state() != QProcess::NotRunning) {
        if (progress.isStopped()) {
            // The script gets two seconds to end by itself. The loop goes on until it has really
            // stopped.
            process.terminate();
            if (!process.waitForFinished(2000))
                process.kill();
        }
        progress.setTotal(number(exported + u"/total.txt"_s));
        progress.setDone(number(exported + u"/progress.txt"_s));
    }
    // Has to come before the exit code, as a script that was stopped would otherwise look like one
    // that failed.
    if (progress.isStopped())
        return Failure{Failure::Kind::Cancelled, {}};
    if (process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0)
        return scriptFailure(process.readAllStandardError());

    auto result = convert(exported, folder, attachments, progress);
    if (!result)
        return Failure{Failure::Kind::File, result.error().text()};
    ImportResult notes = *std::move(result);
    // Must be read while the temporary folder still exists.
    notes.locked = number(exported + u"/locked.txt"_s);
    return notes;
}

// Fails as a whole just when `folder` can't be made. A stop keeps the notes written so far and
// returns them as a normal result.
FileResult<ImportResult> AppleNotesImporter::convert(const QString &exported, const QString &folder, const QString &attachments, ImportProgress &progress)
{
    if (const int error = makeFolders(folder))
        return FileError{error, folder};
    ImportResult result{folder};
    QStringList newFolders;
    ImportedNoteWriter writer(attachments, true);
    const QStringList files = QDir(exported).entryList({u"*.json"_s}, QDir::Files, QDir::Name);
    progress.setTotal(int(files.size()));
    for (const QString &file : files) {
        if (progress.isStopped())
            break;
        // Each file handled before this one has raised exactly one of the two counts.
        progress.setDone(result.notes + int(result.failed.size()));
        const std::optional<Entry> entry = readEntry(exported + u'/' + file);
        if (!entry) {
            result.failed.append(file);
            continue;
        }
        QString place = folder;
        for (const QString &name : entry->folders) {
            place += u'/' + name;
            // Has to be asked before the note is written. Only the topmost new folder is recorded:
            // if neither "/w/A" nor "/w/A/B" exists, "/w/A" is added and "/w/A/B" is covered by
            // it.
            if (!QFileInfo::exists(place) && !newFolders.contains(place) && !isWithin(newFolders, place))
                newFolders.append(place);
        }
        const auto note = writer.write(entry->note, place);
        if (!note) {
            result.failed.append(entry->note.title);
            continue;
        }
        ++result.notes;
        // A note inside a new folder is covered by that folder, so `created` names nothing twice.
        if (!isWithin(newFolders, *note))
            result.created.append(*note);
    }
    FileWriter::synchronise(folder);
    result.failed += writer.failedMedia();
    result.created += newFolders + writer.media();
    return result;
}
