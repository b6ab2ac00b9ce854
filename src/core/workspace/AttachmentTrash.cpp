// What the gallery does to files that belong to notes: the questions before they go.
#include "base/FileNames.h"
#include "base/InterfaceText.h"
#include "core/notes/NotePaths.h"
#include "core/workspace/Workspace.h"

#include <QHash>

#include <algorithm>

using namespace Qt::StringLiterals;
using FileNames::fileName;

namespace {

/// How many notes use each of the files, those in the trash and the archive too: they may come back.
QList<int> useCounts(const QStringList &files, const QList<NoteSummary> &notes)
{
    QHash<QString, int> counts;
    for (const QString &file : files) {
        for (const QString &key : AttachmentFile::keys(fileName(file)))
            counts.insert(key, 0);
    }
    for (const NoteSummary &note : notes) {
        for (const QString &name : note->attachmentNames + note->linkKeys) {
            if (const auto count = counts.find(name); count != counts.end())
                ++*count;
        }
    }
    QList<int> uses;
    for (const QString &file : files) {
        const QStringList keys = AttachmentFile::keys(fileName(file));
        uses.append(std::max(counts.value(keys.first()), counts.value(keys.last())));
    }
    return uses;
}

} // namespace

void FileOperations::trashAttachments(const QStringList &files, std::function<void()> whenAgreed)
{
    QStringList going = files;
    going.removeIf([this](const QString &file) { return isInTrash(file) || !NotePaths::isWithin(file, m_workspace.root()); });
    if (going.isEmpty())
        return;
    const auto act = [this, going, whenAgreed = std::move(whenAgreed)] {
        if (whenAgreed)
            whenAgreed();
        relocate(going, mirrors().trash);
    };
    const QList<int> uses = useCounts(going, m_workspace.library().notes());
    const auto used = std::ranges::count_if(uses, [](int count) { return count > 0; });
    QString detail;
    if (used > 0 && going.size() == 1)
        detail = QString::number(uses.first()) + interfaceText(u" 件のメモで使われています。");
    else if (used > 0)
        detail = QString::number(used) + interfaceText(u" 件はメモで使われています。");
    else if (!m_workspace.attachments().isEveryUseKnown())
        detail = interfaceText(u"読み込めていないメモがあるため、メモで使われているかを確かめられません。");
    else
        return act();
    const QString question = going.size() == 1 ? interfaceText(u"このファイルを削除してもよろしいですか？")
                                               : QString::number(going.size()) + interfaceText(u" 件のファイルを削除してもよろしいですか？");
    confirm(question, detail, u"削除"_s, false, act);
}

void FileOperations::discardAttachments(const QStringList &files, std::function<void()> whenAgreed)
{
    QStringList going = files;
    going.removeIf([this](const QString &file) { return !isInTrash(file); });
    if (going.isEmpty())
        return;
    const QString question = going.size() == 1 ? u"「"_s + fileName(going.first()) + interfaceText(u"」を完全に削除しますか？")
                                               : QString::number(going.size()) + interfaceText(u" 件のファイルを完全に削除しますか？");
    confirm(question, interfaceText(u"Mac のゴミ箱に移動します。"), u"削除"_s, true, [this, going, whenAgreed = std::move(whenAgreed)] {
        if (whenAgreed)
            whenAgreed();
        discard(going);
    });
}

void FileOperations::emptyAttachmentTrash()
{
    QStringList going;
    for (const AttachmentFile &file : m_workspace.attachments().trashed())
        going.append(file.path);
    if (going.isEmpty())
        return;
    const QString detail = interfaceText(u"ゴミ箱の ") + QString::number(going.size()) + interfaceText(u" 件のファイルを Mac のゴミ箱に移動します。");
    confirm(interfaceText(u"添付ファイルのゴミ箱を空にしますか？"), detail, u"空にする"_s, true, [this, going] {
        discard(going);
    });
}
