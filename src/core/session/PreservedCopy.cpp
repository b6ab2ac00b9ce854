#include "core/session/PreservedCopy.h"

#include "base/FileContents.h"
#include "base/FileNames.h"
#include "base/FileWriter.h"
#include "base/TemporaryItem.h"
#include "core/notes/NotePaths.h"

#include <QDebug>
#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace {

QString folderOf(const QString &file) { return QFileInfo(file).path(); }

QString nameFor(const QString &note)
{
    const QString extension = QFileInfo(note).suffix();
    return FileNames::fitted(NotePaths::baseName(note), u"（この Mac の変更）."_s + (extension.isEmpty() ? u"md"_s : extension));
}

/// The note's own first: there the text's links lead where they shall.
QStringList foldersFor(const QString &note, PreservedCopy::Place place)
{
    const QString own = folderOf(note);
    if (place == PreservedCopy::Place::BesideNote) {
        QDir().mkpath(own);
        return {own};
    }
    // A folder that is gone isn't made again before anybody has decided: it may come back.
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    QDir().mkpath(documents);
    return {own, documents, QDir::homePath(), QDir::tempPath(), QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation)};
}

} // namespace

bool PreservedCopy::keep(const QString &note, const QString &text, Place place)
{
    const QByteArray bytes = text.toUtf8();
    QStringList folders = foldersFor(note, place);
    if (place == Place::Anywhere && !m_file.isEmpty())
        folders.insert(1, folderOf(m_file));
    for (const QString &folder : folders) {
        if (!m_file.isEmpty() && folder == folderOf(m_file) && update(bytes))
            return true;
        if (!QFileInfo::exists(folder))
            continue;
        const auto created = FileWriter::create(folder + u'/' + nameFor(note), bytes, NameTaken::Number);
        if (!created) {
            qWarning().noquote() << u"書けていない内容を残せませんでした: "_s + folder + u'/' + nameFor(note) + u' ' + created.error().text();
            continue;
        }
        if (folder != folderOf(note))
            qWarning().noquote() << u"書けていない内容を残しました: "_s + created->file;
        remove();
        m_file = created->file;
        m_written = bytes;
        return true;
    }
    return false;
}

bool PreservedCopy::update(const QByteArray &bytes)
{
    const bool isThere = (bytes == m_written && FileContents::read(m_file) == bytes) || FileWriter::write(m_file, bytes, {}, m_written);
    if (isThere)
        m_written = bytes;
    return isThere;
}

void PreservedCopy::follow(const QString &note)
{
    const QString beside = folderOf(note) + u'/' + QFileInfo(m_file).fileName();
    if (!m_file.isEmpty() && !QFileInfo::exists(m_file) && FileContents::read(beside) == m_written)
        m_file = beside;
}

QStringList PreservedCopy::allOf(const QString &note)
{
    QStringList copies = QDir(folderOf(note)).entryList(QDir::Files);
    for (QString &copy : copies)
        copy.prepend(folderOf(note) + u'/');
    copies.removeIf([&note](const QString &file) { return !isOf(note, file); });
    return copies;
}

bool PreservedCopy::isOf(const QString &note, const QString &file)
{
    return file.startsWith(folderOf(note) + u'/' + NotePaths::baseName(nameFor(note)));
}

void PreservedCopy::remove()
{
    if (!m_file.isEmpty())
        TemporaryItem::removeOnly(m_file, m_written);
    *this = {};
}
