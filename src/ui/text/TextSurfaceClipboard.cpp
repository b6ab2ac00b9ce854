// What leaves and enters the surface as data: clipboard, dragged text, the context menu.
#include "ui/text/TextSurface.h"

#include "ui/commands/CopiedData.h"

#include <QApplication>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QDrag>
#include <QMenu>
#include <QMimeData>
#include <QTextDocumentFragment>

using namespace Qt::StringLiterals;

namespace {
/// Not `hasText`: that is also true for files alone.
const QString plainText = u"text/plain"_s;

/// Some programs offer what was copied as a page only.
QString wordsOf(const QMimeData &data)
{
    if (data.hasFormat(plainText))
        return data.text();
    // A page that comes with addresses, as copied files do, gives no words.
    if (!data.hasHtml() || data.hasUrls())
        return {};
    // Pictures in the page turn into object replacement characters. Without them, a page that is
    // one picture gives an empty string, and the callers then insert nothing.
    return QTextDocumentFragment::fromHtml(data.html()).toPlainText().remove(QChar::ObjectReplacementCharacter);
}
} // namespace

std::optional<CommandState> TextSurface::commandState(Command command) const
{
    // No value means the surface doesn't know the command at all; a known one that can't run now
    // still gets a state.
    if (!commands().contains(command))
        return {};
    if (command == Command::undo)
        return CommandState{m_store.canUndo() && !hasMarkedText()};
    if (command == Command::redo)
        return CommandState{m_store.canRedo() && !hasMarkedText()};
    if (command == Command::copy || command == Command::cut || command == Command::deleteSelection)
        return CommandState{!m_selection.isEmpty()};
    return CommandState{}; // pasting, too: the program that has copied something may take seconds to say what it is
}

QString TextSurface::withLineFeeds(QString text)
{
    // Pairs go first: "a\r\nb\rc" becomes "a\nb\nc", while single returns taken first would make
    // two line ends of the pair.
    return text.replace(u"\r\n"_s, u"\n"_s).replace(u'\r', u'\n');
}

std::unique_ptr<QMimeData> TextSurface::writeSelection() const
{
    // Null for an empty selection, which `copy` and `offerPrimarySelection` rely on to leave the
    // clipboard as it is.
    if (m_selection.isEmpty())
        return {};
    auto data = std::make_unique<QMimeData>();
    data->setText(m_store.view(m_selection).toString());
    return data;
}

bool TextSurface::canRead(const QMimeData &data) const
{
    return data.hasFormat(plainText) || std::ranges::any_of(m_tools, [&data](const auto &tool) { return tool->canPaste(data); });
}

bool TextSurface::readSelection(const QMimeData &data, bool asPlainText)
{
    std::optional<QString> text;
    // A tool that answers with an empty string has dealt with the data itself: that counts as
    // read, with nothing left to insert. No value leaves the data to the plain text below.
    if (offer([&](TextTool &tool) { return (text = tool.pasted(data, asPlainText)).has_value(); }))
        return text->isEmpty() || insertPasted(*text);
    return data.hasFormat(plainText) && insertPasted(textToPaste(data, asPlainText));
}

QString TextSurface::textToPaste(const QMimeData &data, bool) const { return withLineFeeds(data.text()); }

bool TextSurface::insertPasted(const QString &text)
{
    // Kept from before the change, as the new caret is counted from it: 3 units pasted over a
    // selection at 10 put it at 13. Empty text returns early, so the selection isn't deleted for
    // nothing.
    const TextRange replaced = m_selection;
    if (text.isEmpty() || !changeText(replaced, text, TextRange{replaced.location + text.size(), 0}))
        return false;
    scrollRangeToVisible({caret().offset, 0});
    return true;
}

void TextSurface::copy()
{
    if (std::unique_ptr<QMimeData> data = writeSelection())
        copyData(std::move(data));
}

void TextSurface::cut()
{
    if (m_selection.isEmpty())
        return;
    const TextRange selected = m_selection;
    // The text goes only once this is called back, so the lambda holds its own copy of range and
    // words. Both are compared, since the same range may hold other words by then.
    copyData(writeSelection(), this, [this, selected, text = m_store.view(selected).toString()] {
        if (m_selection != selected || m_store.view(selected) != text)
            return; // it took a moment, and somebody wrote on
        // `deleteText` edits as typing does; the breaks on both sides keep the cut an undo step of
        // its own.
        breakUndoCoalescing();
        deleteSelection();
        breakUndoCoalescing();
    });
}

void TextSurface::paste()
{
    // Pasting replaces the selection, which may lie inside the composed text; this first puts the
    // caret behind it.
    unmarkText();
    const QMimeData *data = copiedData();
    // Plain text that was empty or refused ends it here, and isn't tried again as a page.
    if (!data || readSelection(*data) || data->hasFormat(plainText))
        return;
    if (const QString words = wordsOf(*data); !words.isEmpty()) { // which code and cells take of a page
        // With the words as plain text beside the page, `readSelection` can fall back on them when
        // no tool wants it.
        QMimeData page;
        page.setText(words);
        page.setHtml(data->html());
        readSelection(page);
    }
}

void TextSurface::pasteAsPlainText()
{
    unmarkText();
    const QMimeData *data = copiedData();
    if (const QString words = data ? wordsOf(*data) : QString(); !words.isEmpty()) {
        QMimeData plain;
        plain.setText(words);
        readSelection(plain, true);
    }
}

/// What is selected can be put elsewhere with the middle button, where the desktop knows that.
void TextSurface::offerPrimarySelection() const
{
    QClipboard *clipboard = QApplication::clipboard();
    if (!clipboard->supportsSelection())
        return;
    // The clipboard takes ownership, hence `release`. An empty selection leaves what was offered
    // before.
    if (std::unique_ptr<QMimeData> data = writeSelection())
        clipboard->setMimeData(data.release(), QClipboard::Selection);
}

// Context menu

std::unique_ptr<QMenu> TextSurface::menuFor(QPoint position)
{
    auto menu = std::make_unique<QMenu>(this);
    const auto add = [&](Command command) { Commands::addAction(menu.get(), command, this); };
    add(Command::undo);
    add(Command::redo);
    menu->addSeparator();
    add(Command::cut);
    add(Command::copy);
    add(Command::paste);
    add(Command::pasteAsPlainText);
    menu->addSeparator();
    add(Command::selectAll);
    for (const auto &tool : m_tools)
        tool->addMenuItems(*menu, position);
    return menu;
}

void TextSurface::contextMenuEvent(QContextMenuEvent *event)
{
    if (passOn(*event))
        return;
    QPoint position = event->pos(), onScreen = event->globalPos();
    unmarkText();
    takeInput();
    if (event->reason() == QContextMenuEvent::Mouse) {
        const qsizetype place = caretAt(position).offset;
        std::optional<TextRange> target;
        // A tool's target goes first. Otherwise a click on the selection or its edges keeps it:
        // with 4 to 9 selected, 9 changes nothing, and 10 puts the caret there.
        if (offer([&](TextTool &tool) { return (target = tool.menuTarget(position)).has_value(); }))
            setSelectedRange(*target);
        else if (place < m_selection.location || place > m_selection.end())
            setSelectedRange({place, 0});
    } else {
        // The bottom edge is already outside: a caret from 40, 20 high, gives 59 rather than 60.
        position = caretRect().bottomLeft().toPoint() - QPoint(0, 1); // still on the caret's line
        onScreen = mapToGlobal(position);
    }
    if (std::unique_ptr<QMenu> menu = menuFor(position); menu && !menu->isEmpty()) {
        // The note may be closed below the open menu, and take it along.
        menu->setAttribute(Qt::WA_DeleteOnClose);
        // `popup` returns at once, so the menu must outlive this function: it deletes itself on
        // closing, or goes with the surface, its parent.
        menu.release()->popup(onScreen);
    }
}
