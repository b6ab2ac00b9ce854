#include "core/workspace/RescuedTexts.h"

#include "base/FileContents.h"
#include "base/FileNames.h"
#include "base/InterfaceText.h"
#include "base/RescueCopy.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/NotePaths.h"
#include "core/session/PreservedCopy.h"
#include "core/workspace/WorkspaceQuestions.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace {

/// A save may have ended just before the program did.
bool holds(const QString &file, const QByteArray &text)
{
    const auto contents = FileContents::read(file);
    const auto there = contents ? NoteEncoding::decode(*contents) : std::nullopt;
    return contents == text || (there && there == NoteEncoding::decode(text));
}

/// Where the note was or should have been, if its folder is still there, or else in a place that nobody tidies up.
QStringList foldersFor(const QString &file, const QString &root)
{
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    QDir().mkpath(documents);
    QStringList folders{documents, QDir::homePath()};
    const QFileInfo folder(FileNames::folderOf(file));
    if (!root.isEmpty() && NotePaths::isWithin(file, root) && folder.isDir())
        folders.prepend(folder.filePath());
    return folders;
}

/// A line for each text: whose it is, and where it lies now.
QStringList bringBackAll(const QString &root)
{
    QStringList lines;
    for (auto &[file, text, copy] : RescueCopy::left()) {
        std::optional<QString> place;
        if (!holds(file, text)) {
            for (const QString &folder : foldersFor(file, root)) {
                if ((place = PreservedCopy::make(file, text, folder)))
                    break;
            }
            if (!place)
                continue; // the next start tries again
            lines.append(u"「"_s + NotePaths::baseName(file) + u"」: "_s + FileNames::display(*place));
        }
        copy.remove();
    }
    return lines;
}

} // namespace

void RescuedTexts::bringBack(const QString &root)
{
    m_queue.async([root] { return bringBackAll(root); }, this, [this](const QStringList &lines) {
        if (lines.isEmpty())
            return;
        m_questions.ask({.message = interfaceText(u"保存できていなかった内容があります"),
                         .detail = interfaceText(u"元のファイルに保存できなかったので、別のファイルに残しました。\n\n") + lines.join(u'\n'),
                         .buttons = {interfaceText(u"OK")}},
                        [](int) {});
    });
}
