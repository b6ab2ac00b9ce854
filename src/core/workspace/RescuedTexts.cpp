#include "core/workspace/RescuedTexts.h"

#include "base/FileContents.h"
#include "base/FileNames.h"
#include "base/FileWriter.h"
#include "base/InterfaceText.h"
#include "base/RescueCopy.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
#include "core/session/PreservedCopy.h"
#include "core/workspace/Workspace.h"

#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// A save may have ended just before the program did.
bool holds(const QString &file, const QByteArray &text)
{
    const auto contents = FileContents::read(file);
    const auto there = contents ? NoteEncoding::decode(*contents) : std::nullopt;
    return contents == text || (there && there == NoteEncoding::decode(text));
}

/// Into the file itself, if nobody else has changed it since.
bool putBack(const RescueCopy::Left &left)
{
    const auto contents = FileContents::read(left.file);
    const auto there = contents ? NoteEncoding::read(*contents) : std::nullopt;
    const auto text = NoteEncoding::decode(left.text);
    return there && text && !there->encoding.isGuess && left.mayReplace(there->text)
        && FileWriter::write(left.file, there->encoding.encode(*text, *contents), {}, contents);
}

/// A new note that never got its file gets it now, with the name that its title asks for.
std::optional<QString> makeNote(const RescueCopy::Left &left)
{
    const auto text = left.mayReplace({}) && !FileNames::isTaken(left.file) ? NoteEncoding::decode(left.text) : std::nullopt;
    if (!text)
        return {};
    const QString untitled = NotePaths::baseName(left.file);
    const QString name = FileNamer::desiredBaseName(*text, untitled).value_or(untitled);
    const auto created = FileWriter::create(FileNames::folderOf(left.file) + u'/' + name + u".md"_s, left.text, NameTaken::Number);
    return created ? std::optional(created->file) : std::nullopt;
}

/// The open note goes on where it ended. False when it isn't open, or somebody has written since.
bool resume(const OpenNotes &notes, RescueCopy::Left &left)
{
    const QList<DocumentSession *> open = notes.all();
    const auto found = std::ranges::find(open, left.file, &DocumentSession::file);
    if (found == open.end())
        return false;
    DocumentSession &session = **found;
    const auto text = NoteEncoding::decode(left.text);
    const KnownFile &known = session.known();
    if (!text || session.editedSinceOpen() || session.conflict() || session.editor().isComposingText() || known.encoding.isGuess
        || !left.mayReplace(known.text)) {
        left.replaced.clear(); // its file belongs to the session
        return false;
    }
    session.resume(*text);
    if (session.keepSafe())
        left.copy.remove(); // it has its own now
    session.saveNow();
    return true;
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

struct BroughtBack {
    QSet<QString> written = {}; ///< in the open folder
    QStringList lines = {}; ///< for each text in another file: whose it is, and where it lies now
};

BroughtBack bringBackAll(std::vector<RescueCopy::Left> &all, const QString &root)
{
    BroughtBack result;
    for (RescueCopy::Left &left : all) {
        const auto &[file, text, replaced, copy] = left;
        std::optional<QString> place = holds(file, text) || putBack(left) ? file : makeNote(left);
        if (!place) {
            for (const QString &folder : foldersFor(file, root)) {
                if ((place = PreservedCopy::make(file, text, folder)))
                    break;
            }
            if (!place)
                continue; // the next start tries again
            result.lines.append(u"「"_s + NotePaths::baseName(file) + u"」: "_s + FileNames::display(*place));
        }
        if (!root.isEmpty() && NotePaths::isWithin(*place, root))
            result.written.insert(*place);
        left.copy.remove();
    }
    return result;
}

} // namespace

void RescuedTexts::bringBack(Workspace &workspace)
{
    const auto tell = [this, &workspace](const BroughtBack &texts) {
        workspace.library().reread(texts.written); // on a slow drive, nobody may watch the files yet
        if (texts.lines.isEmpty())
            return;
        m_questions.ask({.message = interfaceText(u"保存できていなかった内容があります"),
                         .detail = interfaceText(u"元のファイルに保存できなかったので、別のファイルに残しました。\n\n") + texts.lines.join(u'\n'),
                         .buttons = {interfaceText(u"OK")}},
                        [](int) {});
    };
    m_queue.async(&RescueCopy::left, this, [this, &workspace, tell](std::vector<RescueCopy::Left> left) {
        std::erase_if(left, [&workspace](RescueCopy::Left &one) { return resume(workspace.openNotes(), one); });
        const auto others = std::make_shared<std::vector<RescueCopy::Left>>(std::move(left));
        m_queue.async([others, root = workspace.root()] { return bringBackAll(*others, root); }, this, tell);
    });
}
