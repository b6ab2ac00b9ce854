/*
 * Runs the text field for one table cell over a store and flow of its own, apart from those of the
 * note. What is typed or pasted passes through `onOneLine` before it is inserted, and `source`
 * turns the committed text back into what the table holds. The note is needed where a cell can't
 * stand alone: copying takes along the footnotes that the selection cites, and pasting adds those
 * that come along to the note.
 */
#include "ui/writing/table/CellSurface.h"

#include "core/interchange/RichTextPaste.h"
#include "core/markdown/CarriedFootnotes.h"
#include "core/markdown/FootnoteEditing.h"
#include "core/markdown/InlineMarks.h"
#include "core/markdown/Letters.h"
#include "core/markdown/TableCellText.h"
#include "ui/writing/EditorStyle.h"

#include <QContextMenuEvent>
#include <QMimeData>

#include <algorithm>

using namespace Qt::StringLiterals;

// `m_look` is initialized after the flow, so the flow must not ask for a `paragraph` while it is
// being constructed.
CellText::CellText(const EditorStyle &style)
    : m_cellFlow(m_cellStore, *this)
    , m_noBlocks(m_cellStore, m_structure)
    , m_look{&style}
{
}

StyledParagraph CellText::paragraph(TextRange line) { return m_look.plain(m_cellStore.view(line).toString()); }

// `CellText` is the first base, so the store and flow exist before `MarkdownSurface` is given
// them. The other order would hand over objects not yet constructed.
CellSurface::CellSurface(EditorHost &note)
    : CellText(note.editorStyle())
    , MarkdownSurface(m_cellStore, m_cellFlow, &note.surface())
    , m_note(note)
{
    hide();
    connect(&m_cellStore, &TextStore::moved, this, [this] { m_structure = DocumentStructure(text()); });
}

void CellSurface::setLook(const CellLook &look)
{
    // The exchange comes first, so the edition is stored even where only the look differs. The
    // look holds the style by pointer, and the edition tells when that style has changed in place.
    if (std::exchange(m_edition, look.style->edition) == look.style->edition && m_look == look)
        return;
    applyStyle();
    Colors colors = this->colors();
    colors.background = QColor(); // that of a header shows through
    setColors(colors);
    m_look = look;
    setTextMargins(look.padding());
    // Lines laid out earlier got their styling from the old `m_look` through `paragraph`.
    flow().invalidateAll();
}

QString CellSurface::source() const { return TableCellText::escape(TableCellText::onOneLine(store().committedText())); }

qreal CellSurface::neededHeight()
{
    flow().ensureAll();
    return flow().height() + textMargins().top() + textMargins().bottom();
}

bool CellSurface::isOnEdgeLine(bool top)
{
    // A cell's one line may wrap, so tops of caret rectangles are compared. Without a wrap, the
    // caret is on both edges at once.
    return flow().caretRect(caret()).top() == flow().caretRect({top ? 0 : store().length()}).top();
}

void CellSurface::insertText(const QString &text, std::optional<TextRange> replacementRange)
{
    MarkdownSurface::insertText(TableCellText::onOneLine(text), replacementRange);
}

std::unique_ptr<QMimeData> CellSurface::writeSelection() const
{
    std::unique_ptr<QMimeData> data = MarkdownSurface::writeSelection();
    // The footnotes stand in the note, so its text is searched, not the cell's. There may be no
    // data at all.
    const QString notes = data ? CarriedFootnotes::citedIn(store().view(selectedRange()), m_note.surface().text()) : QString();
    if (!notes.isEmpty())
        data->setData(footnotesType, notes.toUtf8());
    return data;
}

/// Marks show in cells: only what comes from where they don't fits to those that stand here. Of a page, the words come.
QString CellSurface::textToPaste(const QMimeData &data, bool asPlainText) const
{
    if (data.hasFormat(markdownType))
        return MarkdownSurface::textToPaste(data, asPlainText);
    const QString words = TableCellText::onOneLine(TextSurface::textToPaste(data, asPlainText));
    // `all_of` is true for no marks as well, so HTML is converted in plain text and within styles,
    // but not inside other kinds of marks.
    const bool isPage = !asPlainText && data.hasHtml() && std::ranges::all_of(InlineMarks::around(selectedRange().location, text(), false), LetterRules::isStyle, &InlineSpan::kind);
    return isPage ? RichTextPaste::words({data.data(u"text/html"_s), words}) : words;
}

/// The footnotes that come along go to the note's end.
bool CellSurface::insertPasted(const QString &text)
{
    const QString note = m_note.surface().text();
    const CarriedFootnotes::Fitted fitted = CarriedFootnotes::fitted(text, pastedNotes(), note);
    // The notes go in before the text that cites them, and the note keeps its selection.
    if (!fitted.notes.isEmpty())
        m_note.apply({FootnoteEditing::appended(fitted.notes, note), m_note.surface().selectedRange()}, false);
    return MarkdownSurface::insertPasted(TableCellText::onOneLine(fitted.text));
}

void CellSurface::contextMenuEvent(QContextMenuEvent *event)
{
    const bool isMouse = event->reason() == QContextMenuEvent::Mouse;
    unmarkText();
    // Without a mouse the menu opens at the caret, one pixel up so that the point still lies
    // within its height. `showMenu` must be set by then, as calling an empty function throws.
    showMenu(isMouse ? event->globalPos() : mapToGlobal(caretRect().bottomLeft().toPoint() - QPoint(0, 1)));
}
