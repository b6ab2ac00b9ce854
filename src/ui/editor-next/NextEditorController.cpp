/*
 * Builds the engine and its view, and passes their changes on to the session's events. Tables and
 * embeds join twice: as sources of drawn blocks for the engine and as tools of the view. Requests
 * about focus, formats and composing look at the table cell being edited as well as the main text.
 * The fold commands all go through changeFolds.
 */
#include "ui/editor-next/NextEditorController.h"

#include "ui/editor-next/EditorTextView.h"
#include "ui/editor/embeds/EmbedClicks.h"

NextEditorController::NextEditorController(const NoteEditorSetup &setup)
    : EditorController(setup)
    , m_editor(EditorStyle(EditorTheme::current()))
{
    m_editor.setSyntaxMode(EditorTheme::currentMarkdownSymbols());
    m_editor.setHasTitleLine(setup.hasTitleLine);
    m_editor.setTitlePlaceholder(setup.titlePlaceholder);
    m_editor.setFolder(setup.folder);
    auto *view = new EditorTextView(m_editor);
    setView(view);
    auto tables = std::make_unique<TableEditor>(*view, [this] { m_events.textChanged(); });
    // The view takes ownership of the tool below, so the plain pointer is kept before the move.
    m_tables = tables.get();
    m_editor.blocks().addSource(m_tables->source());
    view->addTool(std::move(tables));
    auto embeds = std::make_unique<Embeds>(*view);
    m_embeds = embeds.get();
    m_editor.blocks().addSource(m_embeds->source());
    view->addTool(std::move(embeds));
    view->addTool(std::make_unique<EmbedClicks>(*view));
    // Embeds are measured before the text goes in, here as in replaceWholeText, because replacing
    // the text lays it out at once.
    m_embeds->measure(setup.text);
    m_editor.replaceWholeText(setup.text);
    textSurface()->setSelectedRange({0, 0});

    // Connected only after the first text and selection are set, so that loading a note doesn't
    // reach the session as an edit, a caret move or a change of folds.
    connect(&m_editor, &MarkdownEditor::textChanged, this, [this] { m_events.textChanged(); });
    connect(&m_editor, &MarkdownEditor::caretChanged, this, [this] { m_events.selectionChanged(caretSelection().location); });
    connect(&m_editor.folds(), &HeadingFolds::changed, this, [this] { m_events.foldsChanged(); });
}

// The view refers to m_editor, which is destroyed before the base class. It therefore has to go
// here, while the engine still exists.
NextEditorController::~NextEditorController() { deleteView(); }

// The text

QString NextEditorController::markdownText() const { return m_editor.context().store.text(); }
QString NextEditorController::committedMarkdownText() const { return m_editor.context().store.committedText(); }

void NextEditorController::replaceWholeText(const QString &markdown)
{
    m_embeds->measure(markdown);
    m_editor.replaceWholeText(markdown);
}

void NextEditorController::selectFound(TextRange range)
{
    // A match that the tables can select themselves is done; any other is selected in the main
    // text.
    if (!m_tables->select(range))
        EditorController::selectFound(range);
}

void NextEditorController::focusEditor()
{
    MarkdownSurface *cell = m_tables->cellText();
    cell ? cell->takeInput() : EditorController::focusEditor();
}

FormatState NextEditorController::formatState() const
{
    const MarkdownSurface *cell = m_tables->cellText();
    return cell ? cell->formatState() : EditorController::formatState();
}

bool NextEditorController::isComposingText() const
{
    const MarkdownSurface *cell = m_tables->cellText();
    // Either text can be composing, so the cell is asked in addition to the main text, not in its
    // place.
    return EditorController::isComposingText() || (cell && cell->hasMarkedText());
}

void NextEditorController::setPlace(const QString &folder, const QString &titlePlaceholder)
{
    EditorController::setPlace(folder, titlePlaceholder);
    m_editor.setFolder(folder);
    // Told after the folder has changed, so that embeds find the new one in the engine.
    m_embeds->noteMoved();
    m_editor.setTitlePlaceholder(titlePlaceholder);
}

// Folds

void NextEditorController::toggleFoldAtCaret()
{
    changeFolds([this] { m_editor.folds().toggleAbove(caretSelection().location); });
}

void NextEditorController::toggleFoldAtLine(qsizetype lineStart)
{
    // An offset at the very end is refused too, which means an empty text has no line to fold.
    if (lineStart < 0 || lineStart >= m_editor.context().store.length())
        return;
    const StructureLine line = m_editor.lines().lineAt(lineStart);
    changeFolds([&] { m_editor.folds().setFolded(!m_editor.folds().isFolded(line), lineStart); });
}

void NextEditorController::foldAll() { changeFolds([this] { m_editor.folds().foldAll(); }); }
void NextEditorController::unfoldAll() { changeFolds([this] { m_editor.folds().unfoldAll(); }); }
QSet<qsizetype> NextEditorController::foldedHeadings() const { return m_editor.context().folds.foldedHeadings(); }

// Searching

void NextEditorController::setSearchTerms(const QStringList &, const QSet<QString> &) {}
bool NextEditorController::revealAttachment(const QSet<QString> &) { return false; }
