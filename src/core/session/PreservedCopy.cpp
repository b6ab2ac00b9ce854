/*
 * Puts a text into a file named after its note and a mark, without piling up copies. `make` tries
 * three things in order: a copy that already holds these bytes, the place of `former`, and last a
 * new file. `allIn` finds copies by name alone.
 */
#include "core/session/PreservedCopy.h"

#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/FileWriter.h"
#include "core/notes/CloudConflicts.h"
#include "core/notes/NotePaths.h"

#include <QDebug>
#include <QDir>
#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QString nameFor(const QString &note)
{
    const QString extension = QFileInfo(note).suffix();
    return FileNames::fitted(NotePaths::baseName(note), u"%1.%2"_s.arg(CloudConflicts::ownMark, extension.isEmpty() ? u"md"_s : extension));
}

QStringList allIn(const QString &folder, const QString &note)
{
    const QString start = NotePaths::baseName(nameFor(note));
    QStringList copies;
    for (const QString &name : QDir(folder).entryList(QDir::Files)) {
        // Only the start has to match, so names with something added after the mark count too.
        if (name.startsWith(start))
            copies.append(folder + u'/' + name);
    }
    return copies;
}

} // namespace

std::optional<QString> PreservedCopy::make(const QString &note, const QByteArray &text, const QString &folder, mode_t rights,
                                           const std::optional<Copy> &former)
{
    const QStringList copies = allIn(folder, note);
    const auto same = std::ranges::find_if(copies, [&text](const QString &copy) { return FileContents::read(copy) == text; });
    if (same != copies.end())
        return *same;
    // The former text goes along as what the file should still hold; if this write fails, a new
    // file is made below.
    if (former && copies.contains(former->file) && FileWriter::write(former->file, text, {}, former->text))
        return former->file;
    const QString file = folder + u'/' + nameFor(note);
    // `rights` counts only when the note's own can't be had.
    const auto created = FileWriter::create(file, text, NameTaken::Number, {.created = FileDates::created(note)}, FileWriter::Durable::Now, FileWriter::rights(note).value_or(rights));
    if (created)
        return created->file;
    qWarning().noquote() << u"書けていない内容を残せませんでした: "_s + file + u' ' + created.error().text();
    return {};
}

QStringList PreservedCopy::allOf(const QString &note) { return allIn(QFileInfo(note).path(), note); }
