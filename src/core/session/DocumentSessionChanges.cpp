#include "core/session/DocumentSession.h"

#include "base/FileWriter.h"
#include "base/InterfaceText.h"
#include "base/TextDifference.h"
#include "core/notes/NoteFile.h"
#include "core/session/TitleInText.h"

#include <cerrno>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// One step, which the user can take back.
void replaceUndoably(NoteEditorHandle &editor, const QString &text)
{
    const QString old = editor.displayedText();
    const QList<TextDifference> differences = TextDifference::between(old, text);
    if (differences.isEmpty())
        return;
    const qsizetype start = differences.first().range.location;
    const qsizetype end = differences.last().range.end();
    editor.replaceCharacters(TextRange::between(start, end), text.sliced(start, text.size() - (old.size() - end) - start));
}

} // namespace

/// What the file is like now.
struct DocumentSession::Look {
    std::optional<FileVersion> version;
    FilePlace place = {};
    std::optional<FileError> obstacle = {};
    std::optional<NoteFile> note = {}; ///< none when it is surely the known one, or can't be read
    int error = 0; ///< errno's reason then

    static Look at(const QString &file, const std::optional<FileVersion> &known)
    {
        Look look{FileVersion::of(file)};
        if (look.version && (!known || !known->isStill(look.version) || FileVersion::mayBeOld(file))) {
            look.place = FilePlace::of(file);
            look.obstacle = FileWriter::refusal(file);
            look.note = NoteFile::read(file);
        }
        look.error = errno;
        return look;
    }
};

void DocumentSession::reloadIfChangedOnDisk()
{
    afterWork([this] {
        const auto look = [file = m_file, version = m_known.version] { return Look::at(file, version); };
        m_work.start(look, [this, file = m_file, known = m_known](const Look &look) {
            if (file != m_file || known.text != m_known.text || known.modified != m_known.modified)
                reloadIfChangedOnDisk(); // the program itself has rewritten or moved the file since
            else
                looked(look);
        });
    });
}

void DocumentSession::looked(const Look &look)
{
    if (!look.version)
        return; // the next save's affair
    if (m_conflict) {
        // A drive or folder that was away for a while is no reason to ask anybody; and one version may follow another.
        if (m_conflict == Conflict::Missing)
            setConflict({});
        saveNext();
        return;
    }
    if (!look.note)
        return;
    m_place = look.place;
    m_editor->flushPendingEdits();
    // The known version stays the old one: so the next save, or the next look, meets the change.
    if (hasUnsavedText())
        return;
    setObstacle(look.obstacle, false);
    takeIn({look.note->text, look.note->modified, look.version, look.note->encoding});
}

void DocumentSession::syncWithDisk(const QString &diskText, std::optional<FileTime> modified)
{
    m_editor->flushPendingEdits();
    if (!hasUnsavedText())
        takeIn({diskText, modified ? modified : m_known.modified, {}, m_known.encoding});
}

QString DocumentSession::shown(const QString &diskText) const
{
    // What was saved here is no news: it stays as it was written, even where a note that is opened like that would get a title
    // line. Somebody may be in the middle of typing front matter.
    const bool isOwn = diskText == m_known.text && m_savedText == m_known.text;
    return isOwn ? diskText : shownText(diskText, m_file, m_showsFileNameTitle);
}

void DocumentSession::takeIn(const KnownFile &file)
{
    m_savedText = shown(file.text);
    m_known.text = file.text;
    m_known.earlierTexts.clear();
    m_known.version = file.version;
    m_known.encoding = file.encoding;
    setLastModified(file.modified);
    if (m_savedText == m_editor->displayedText())
        return;
    ++m_versionsTaken;
    m_editor->replaceWholeText(m_savedText);
    m_outline.textReplaced();
    if (!m_followsTitle)
        adoptFollowing();
    emit broughtBack();
}

void DocumentSession::resolveConflictUsingDisk()
{
    work([file = m_file] { return Look::at(file, {}); }, [this](const Look &look) {
        if (!m_conflict)
            return;
        if (!look.note) {
            if (m_requests.tell)
                m_requests.tell(interfaceText(u"読み直せませんでした：") + FileError{look.error != 0 ? look.error : FileError::NotText, m_file}.text());
            return;
        }
        m_editor->flushPendingEdits(); // else it would turn up in the other text
        m_place = look.place;
        replaceUndoably(*m_editor, shown(look.note->text));
        takeIn({look.note->text, look.note->modified, look.version, look.note->encoding});
        stopTimers();
        nothingToSave();
    });
}

void DocumentSession::changeUnsaved(const Change &change, const Change &again)
{
    m_editor->flushPendingEdits();
    if (!hasUnsavedText())
        return;
    // The file was changed alike, or will be once there is room: when it is met again, it holds no news.
    if (const auto known = change(m_known.text))
        m_known.earlierTexts.append(std::exchange(m_known.text, *known));
    m_savedText = change(m_savedText).value_or(m_savedText);
    changeText(change, again);
}

void DocumentSession::takeRewritten(const QString &diskText, FileTime modified, const Change &change)
{
    m_editor->flushPendingEdits();
    if (!hasUnsavedText()) {
        syncWithDisk(diskText, modified);
        return;
    }
    m_known.text = diskText;
    m_known.earlierTexts.clear();
    m_savedText = shownText(diskText, m_file, m_showsFileNameTitle);
    setLastModified(modified);
    changeText(change);
}

void DocumentSession::changeText(const Change &change, const Change &again)
{
    if (m_editor->isComposingText()) { // what is being composed would stay in the text, and come once more
        QTimer::singleShot(1s, this, [this, change, again] {
            changeText(change, again);
            saveNow(); // the text may have been saved without it
        });
        return;
    }
    if (const auto changed = change(m_editor->displayedText())) {
        ++m_edits;
        m_editor->replaceWholeText(*changed, again);
        m_outline.textReplaced();
        if (!m_followsTitle)
            adoptFollowing();
        keepUnsaved();
    }
}
