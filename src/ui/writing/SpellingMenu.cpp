/*
 * Offers corrections for a word with a wavy underline, and ways to ignore or learn it. The word is
 * read from the styles of the laid-out line: menuTarget() finds it under the pointer,
 * addMenuItems() finds it again from the selection and fills the menu. A chosen correction goes
 * through the host as an edit, after a check that the word still stands there.
 */
#include "ui/writing/SpellingMenu.h"

#include "base/InterfaceText.h"
#include "ui/text/TextSurface.h"
#include "ui/writing/EnglishSpelling.h"

#include <QMenu>

/// As it is drawn: only the editor knows which words it looks at.
std::optional<TextRange> SpellingMenu::markedWord(qsizetype offset) const
{
    const auto line = m_host.surface().flow().lineFor(offset);
    if (!line)
        return {};
    std::optional<TextRange> word;
    // Both ends count, so a caret right behind the last letter still finds the word.
    const auto isThere = [&word, offset] { return word && word->location <= offset && offset <= word->end(); };
    for (const StyledParagraph::Run &run : line->layout->paragraph().runs()) {
        // Runs count from the start of their line, the offset from the start of the text.
        const TextRange part = run.range.shifted(line->range.location);
        if (!run.style.wavy)
            continue;
        // Wavy runs that touch are one word. Once the word at the offset is found, a later one
        // apart from it doesn't replace it.
        if (word && word->end() == part.location) // a part of it is bold
            word = word->united(part);
        else if (!isThere())
            word = part;
    }
    return isThere() ? word : std::nullopt;
}

std::optional<TextRange> SpellingMenu::menuTarget(QPointF point)
{
    const auto word = markedWord(m_host.surface().caretAt(point).offset);
    // A larger selection stays, as anywhere else.
    const bool isInSelection = word && m_host.surface().selectedRange().contains(*word);
    return isInSelection ? std::nullopt : word;
}

void SpellingMenu::addMenuItems(QMenu &menu, QPointF)
{
    const TextRange selection = m_host.surface().selectedRange();
    const auto range = markedWord(selection.location);
    // A selection must be exactly the marked word; a mere caret may stand anywhere in it.
    if (!range || (!selection.isEmpty() && *range != selection)) // the menu key selects nothing
        return;
    const QString word = m_host.surface().store().view(*range).toString();
    // Everything goes in before this action, so the items keep the order in which they are added.
    // In an empty menu it is null, and Qt appends them instead.
    QAction *const first = menu.actions().value(0);
    const auto add = [&](const QString &title, const std::function<void()> &action) {
        auto *item = new QAction(title, &menu);
        // An item without an action is only a message, so it is greyed out.
        item->setEnabled(bool(action));
        if (action)
            QObject::connect(item, &QAction::triggered, &m_host.surface(), action);
        menu.insertAction(first, item);
    };
    const QStringList corrections = EnglishSpelling::corrections(word);
    for (const QString &correction : corrections)
        add(correction, [this, range = *range, word, correction] { correct(range, word, correction); });
    if (corrections.isEmpty())
        add(interfaceText(u"候補はありません"), {});
    menu.insertSeparator(first);
    add(interfaceText(u"スペルを無視"), [word] { EnglishSpelling::shared().ignore(word); });
    add(interfaceText(u"スペルを学習"), [word] { EnglishSpelling::shared().learn(word); });
    menu.insertSeparator(first);
}

void SpellingMenu::correct(TextRange range, const QString &word, const QString &correction)
{
    const TextStore &store = m_host.surface().store();
    // The range doesn't follow edits, so the word is compared first, and its end before that, to
    // stay within the text. The caret lands behind the correction: 7 letters put in at 10 leave it
    // at 17.
    if (range.end() <= store.length() && store.view(range) == word) // the menu was open for a while
        m_host.apply({TextReplacement{range, correction}, {range.location + correction.size(), 0}});
}
