#include "core/notes/AttachmentStore.h"

#include "base/FileWriter.h"
#include "base/FolderCopy.h"
#include "base/FolderMaking.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/AttachmentFolders.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"

#include <QDateTime>
#include <QDebug>
#include <QDir>
#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

/// Brackets end a label, and a link that nothing recognises is a lost attachment.
QString link(QString label, const QString &target)
{
    label.removeIf([](QChar unit) { return unit == u'[' || unit == u']' || unit == u'\n'; });
    return u'[' + label + u"]("_s + target + u')';
}

} // namespace

AttachmentStore AttachmentStore::of(const QString &root)
{
    const auto store = [&root](const QString &folder) {
        return AttachmentStore(folder, SystemFolders::path(root, SystemFolders::trash) + folder.sliced(root.size()));
    };
    if (const auto chosen = AttachmentFolders::chosen(root))
        return store(*chosen);
    const QString usual = root + u"/_Attachments"_s;
    const QString older = root + u"/ファイル"_s;
    return store(!QFileInfo::exists(usual) && QFileInfo::exists(older) ? older : usual);
}

std::optional<FileError> AttachmentStore::makeFolder() const
{
    const int error = makeFolders(m_folder);
    if (error == 0)
        return {};
    const FileError reason{error, m_folder};
    qWarning().noquote() << u"添付フォルダを作成できません: "_s + reason.text();
    return reason;
}

/// A file in the trash keeps its name: once it is back, notes shall show it, and not the new one.
QString AttachmentStore::place(const QString &name) const
{
    QString file = m_folder + u'/' + name;
    const auto isTaken = [this](const QString &file) {
        return FileNames::isTaken(file) || (!m_trashed.isEmpty() && FileNames::isTaken(m_trashed + u'/' + FileNames::fileName(file)));
    };
    for (int number = 2; isTaken(file); ++number)
        file = FileNames::numbered(m_folder + u'/' + name, number);
    return file;
}

FileResult<QString> AttachmentStore::copy(const QString &file) const
{
    if (const auto error = makeFolder())
        return *error;
    const auto copy = FolderCopy::copy(file, place(QFileInfo(file).fileName()), NameTaken::Number);
    if (!copy)
        qWarning().noquote() << u"添付ファイルのコピーに失敗: "_s + copy.error().text();
    return copy;
}

QString AttachmentStore::Imported::markdown(const QString &note) const
{
    QStringList lines;
    for (const File &file : files) {
        const QString target = LinkPath::relative(QFileInfo(note).path(), file.path);
        const bool isImage = imageExtensions().contains(QFileInfo(file.path).suffix().toLower());
        lines.append(isImage ? u"![]("_s + target + u')' : link(file.name, target));
    }
    return lines.join(u'\n');
}

AttachmentStore::Imported AttachmentStore::importFiles(const QStringList &files) const
{
    Imported imported;
    for (const QString &given : files) {
        const QString file = QDir::cleanPath(given);
        if (NotePaths::isNote(file)) {
            imported.files.append({NotePaths::baseName(file), file});
            continue;
        }
        const FileResult<QString> place = file.startsWith(m_folder + u'/') ? file : copy(file);
        if (place)
            imported.files.append({QFileInfo(file).fileName(), *place});
        else
            imported.error = place.error();
    }
    return imported;
}

AttachmentStore::Imported AttachmentStore::importImage(const QByteArray &data, const QString &extension) const
{
    if (const auto error = makeFolder())
        return {{}, error};
    const QString name = u"image-"_s + QDateTime::currentDateTime().toString(u"yyyyMMdd-HHmmss"_s) + u'.' + extension;
    const auto created = FileWriter::create(place(name), data, NameTaken::Number);
    if (!created) {
        qWarning().noquote() << u"添付画像の保存に失敗: "_s + created.error().text();
        return {{}, created.error()};
    }
    return {{{name, created->file}}, {}};
}
