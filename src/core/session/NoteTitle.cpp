/*
 * Watches the caret to tell when the title line was left, and puts a title into a note whose file
 * name is still an untitled one. `textChanged` asks for a suggestion once the body says enough;
 * `apply` looks at the note again before it writes, since the answer comes by callback. `setNote`
 * has to come first, as the editor is used without a check.
 */
#include "core/session/NoteTitle.h"

#include "core/markdown/FileNamer.h"
#include "core/session/NoteEditorHandle.h"
#include "core/session/TitleInText.h"
#include "core/session/TitleSuggester.h"

#include <QTimer>

#include <chrono>

using namespace std::chrono_literals;

void NoteTitle::setNote(NoteEditorHandle &editor, const QString &fileName)
{
    m_editor = &editor;
    m_fileName = fileName;
}

bool NoteTitle::isBeingEdited() const
{
    const auto title = FileNamer::shownTitle(m_editor->displayedText());
    return title && title->range.contains(m_editor->caretSelection());
}

void NoteTitle::caretMoved()
{
    const bool isEditing = isBeingEdited();
    // Only the step from inside the title to outside counts; the flag holds what the last call
    // saw.
    if (std::exchange(m_wasBeingEdited, isEditing) && !isEditing) {
        // Asked again from the event loop: a caret that is back on the title by then commits
        // nothing.
        QTimer::singleShot(0, this, [this] {
            if (!isBeingEdited())
                emit committed();
        });
    }
}

bool NoteTitle::isStillUntitled(const QString &text) const
{
    if (!FileNamer::isUntitled(m_fileName))
        return false;
    const auto title = TitleInText::of(text);
    return title && title->isEmptyOr(m_fileName);
}

void NoteTitle::textChanged()
{
    if (m_wasSuggested || !FileNamer::isUntitled(m_fileName) || !TitleSuggester::isEnabled())
        return;
    const QString text = m_editor->displayedText();
    if (!isStillUntitled(text))
        return;
    // There is a title to take the end of: `isStillUntitled` has just found it in this text.
    const QString body = text.sliced(TitleInText::of(text)->range.end());
    if (!TitleSuggester::saysEnough(body))
        return;
    m_wasSuggested = true;
    TitleSuggester::suggest(body, this, [this](const std::optional<QString> &title) { apply(title, 0); });
}

void NoteTitle::apply(const std::optional<QString> &title, int attempt)
{
    constexpr int patience = 20;
    if (!title)
        return;
    if (m_editor->isComposingText()) {
        // `attempt` runs from 0 to 20: after 20 retries, a second apart, the title is dropped.
        if (attempt < patience)
            QTimer::singleShot(1s, this, [this, title, attempt] { apply(title, attempt + 1); });
        return;
    }
    const QString text = m_editor->displayedText();
    if (!isStillUntitled(text) || isBeingEdited())
        return;
    const TitleInText old = *TitleInText::of(text);
    const QString written = old.written(*title, text);
    TextRange selection = m_editor->caretSelection();
    // A caret below the title moves with its text: 5 units written in place of 2 shift it by 3.
    if (selection.location >= old.range.end())
        selection.location += written.size() - old.range.length;
    m_editor->replaceCharacters(old.range, written, selection);
    emit committed();
}

void NoteTitle::takeFromFirstLine()
{
    if (!TitleSuggester::isEnabled() || m_editor->isComposingText())
        return;
    const QString text = m_editor->displayedText();
    if (!FileNamer::isUntitled(m_fileName))
        return;
    const auto edit = TitleSuggester::firstLineTitleEdit(text, m_fileName);
    if (!edit)
        return;
    m_wasSuggested = true;
    m_editor->replaceCharacters(edit->range, edit->replacement, TextRange{edit->titleEnd, 0});
}
