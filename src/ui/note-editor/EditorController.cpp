/*
 * Sets up the engine, the view on it and the scroll area around both, and links them to the
 * session that asked for the editor. Calls from outside go to the engine, the view or one of its
 * tools; changes of text, caret, folds and scrolling go back through m_events. The tools belong to
 * the view, so the pointers to them hold as long as it lives. A table's open cell may have the
 * input instead of the note, which writtenText() sorts out. Changes of the settings renew manner,
 * symbols and style in place.
 */
#include "ui/note-editor/EditorController.h"

#include "base/Settings.h"
#include "base/TextDifference.h"
#include "ui/note-editor/EditorTextView.h"
#include "ui/writing/EditorTools.h"
#include "ui/writing/EnglishSpelling.h"
#include "ui/writing/FilePaste.h"
#include "ui/writing/FindBar.h"
#include "ui/writing/FindFlash.h"
#include "ui/writing/SearchMarks.h"
#include "ui/writing/embeds/EmbedClicks.h"
#include "ui/writing/embeds/Embeds.h"
#include "ui/writing/table/CellSurface.h"
#include "ui/writing/table/TableEditor.h"
#include "ui/text/TextScrollArea.h"
#include "ui/theme/KnobScroller.h"

#include <QEvent>
#include <QScrollBar>

#include <cmath>

// The order of the members in the class matters: m_editor gets its style from m_manner and
// m_theme, and m_view is built on m_editor, so each has to be declared behind what it needs.
EditorController::EditorController(const NoteEditorSetup &setup, Manner manner)
    : m_events(setup.events)
    , m_surroundings{.folder = setup.folder}
    , m_manner(manner)
    , m_theme(EditorTheme::current())
    , m_editor(m_manner().style(m_theme))
    , m_area(new TextScrollArea)
    , m_view(new EditorTextView(m_editor))
{
    if (setup.sources)
        m_surroundings.sources = setup.sources;
    if (setup.requests)
        m_surroundings.requests = setup.requests;
    constexpr int scrollStrip = 12;
    KnobScroller::install(m_area, scrollStrip);
    m_area->installEventFilter(this);
    m_area->setSurface(m_view);

    m_editor.setManner(m_manner());
    m_editor.setSyntaxMode(EditorTheme::currentMarkdownSymbols());
    m_editor.setHasTitleLine(setup.hasTitleLine);
    // The tools come after the place, and before the text, as replaceWholeText() already asks the
    // embeds.
    setPlace(setup.folder, setup.titlePlaceholder);
    addTools();
    replaceWholeText(setup.text);
    // Whoever types at once means the note, not the data above its title.
    const LiveStructure &lines = m_editor.context().lines;
    const auto &title = lines.titleLine();
    m_view->setSelectedRange({title ? title->line.location : lines.frontMatterEnd(), 0});
    // Connected behind the first text and caret, so that the engine's signals for these don't
    // reach the session as changes. The first viewport report has to be asked for by hand.
    connectAll();
    scheduleViewportReport();
}

/// The view stands on the engine, and has to go before it.
EditorController::~EditorController() { delete m_area; }

void EditorController::connectAll()
{
    connect(&m_editor, &MarkdownEditor::textChanged, this, [this] { m_events.textChanged(); });
    connect(&m_editor, &MarkdownEditor::caretChanged, this, [this] { m_events.selectionChanged(caretSelection().location); });
    connect(&m_editor.folds(), &HeadingFolds::changed, this, [this] { m_events.foldsChanged(); });
    connect(&m_editor.flow(), &TextFlow::heightChanged, this, &EditorController::scheduleViewportReport);
    connect(m_area->verticalScrollBar(), &QScrollBar::valueChanged, this, &EditorController::scheduleViewportReport);
    connect(&Settings::shared(), &Settings::changed, this, &EditorController::reloadSettings);
    // Renewed without comparing themes as reloadSettings() does, since a change of the known words
    // doesn't show in m_theme.
    const auto renewStyle = [this] { m_editor.setStyle(m_manner().style(m_theme)); };
    connect(&Appearance::shared(), &Appearance::changed, this, renewStyle);
    connect(&EnglishSpelling::shared(), &EnglishSpelling::wordsChanged, this, renewStyle);
}

void EditorController::addTools()
{
    m_files = &addEditorTools(*m_view);
    auto tables = std::make_unique<TableEditor>(*m_view, [this] { m_events.textChanged(); });
    // The pointer has to be taken before the tool is moved into the view, which leaves the local
    // one empty. The same goes for the tools below.
    m_tables = tables.get();
    m_view->blocks().addSource(m_tables->source());
    m_view->addTool(std::move(tables));
    auto embeds = std::make_unique<Embeds>(*m_view);
    m_embeds = embeds.get();
    m_view->blocks().addSource(m_embeds->source());
    m_view->addTool(std::move(embeds));
    m_view->addTool(std::make_unique<EmbedClicks>(*m_view));
    auto searchMarks = std::make_unique<SearchMarks>(*m_view);
    m_searchMarks = searchMarks.get();
    m_view->addTool(std::move(searchMarks));
}

void EditorController::reloadSettings()
{
    const EditorManner &manner = m_manner();
    const EditorTheme theme = EditorTheme::current();
    // Compared before setManner(), after which the old manner could no longer be told from the new
    // one.
    const bool isOtherManner = m_editor.context().manner != manner;
    m_editor.setManner(manner);
    m_editor.setSyntaxMode(EditorTheme::currentMarkdownSymbols());
    // The exchange has to stand first: behind a true isOtherManner it would be skipped, and
    // m_theme would keep the old theme for the style below.
    if (std::exchange(m_theme, theme) != theme || isOtherManner)
        m_editor.setStyle(manner.style(m_theme));
}

/// Of the area alone, which may be half gone already.
bool EditorController::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Show)
        m_events.movedToWindow();
    if (event->type() == QEvent::Resize)
        scheduleViewportReport();
    return QObject::eventFilter(watched, event);
}

// The text

void EditorController::flushPendingEdits() { m_tables->commit(); }
// The files tool goes with the view, which may be gone before this controller; then nothing is
// awaited.
bool EditorController::awaitsFiles() const { return m_view && m_files->awaitsFiles(); }
void EditorController::finishFiles()
{
    if (m_view)
        m_files->finishAll();
}
QAbstractScrollArea *EditorController::editorScrollView() const { return m_area; }
TextSurface *EditorController::textSurface() const { return m_view; }
FormatState EditorController::formatState() const { return writtenText().formatState(); }
bool EditorController::isComposingText() const { return m_view->hasMarkedText() || writtenText().hasMarkedText(); }
TextRange EditorController::caretSelection() const { return m_view->selectedRange(); }
bool EditorController::isInWindow() const { return m_area && m_area->isVisible(); }

MarkdownSurface &EditorController::writtenText() const
{
    MarkdownSurface *cell = m_tables->cellText();
    return cell ? *cell : *m_view;
}

void EditorController::replaceWholeText(const QString &markdown, const Change &again)
{
    m_embeds->measure(markdown);
    m_editor.replaceWholeText(markdown, again);
}

void EditorController::selectFound(TextRange range)
{
    if (!m_tables->select(range))
        m_view->setSelectedRange(range);
}

void EditorController::replaceCharacters(TextRange range, const QString &text, std::optional<TextRange> selection)
{
    if (selection) {
        m_view->changeText(range, text, selection);
        return;
    }
    // A newer version of the note, perhaps: piece by piece, what both have keeps its place, and with it caret, folds and scrolling.
    TextStore &store = m_editor.store();
    // The pieces count from the start of the range and are written from the last to the first.
    // With a range at 100 and pieces at 4 and 13, 113 is written before 104; the other way round,
    // a first piece that shortens the text by two would put the second off by two.
    const QList<TextDifference> pieces = TextDifference::between(store.view(range).toString(), text);
    store.beginUndoGroup();
    for (auto piece = pieces.crbegin(); piece != pieces.crend(); ++piece) {
        const qsizetype place = range.location + piece->range.location;
        store.replace({place, piece->range.length}, piece->text, TextStore::EditKind::Step, m_editor.context().folds.typingAttributes(place));
    }
    store.endUndoGroup();
    // The pieces went straight to the store, past the view's own changeText(), so the view has to
    // be told.
    m_view->didChangeText();
}

void EditorController::setPlace(const QString &folder, const QString &titlePlaceholder)
{
    m_surroundings.folder = folder;
    m_view->setSurroundings(m_surroundings);
    m_editor.setFolder(folder);
    // The constructor calls this before addTools(), when there are no embeds yet.
    if (m_embeds)
        m_embeds->noteMoved();
    m_editor.setTitlePlaceholder(titlePlaceholder);
}

bool EditorController::isInText(TextRange range) const
{
    // A caret behind the last character is still in the text.
    return range.location >= 0 && range.length >= 0 && range.end() <= m_view->text().size();
}

// Going to places

void EditorController::focusEditor()
{
    // The cell is opened again first, since writtenText() gives the note if no cell is open.
    m_tables->reopen();
    writtenText().takeInput();
}

void EditorController::placeCaretAt(qsizetype offset)
{
    m_view->setSelectedRange({offset, 0});
    m_view->takeInput(); // on a busy machine, the next keys wait already
    // And later: whoever opens a note gives the focus to other things first.
    QMetaObject::invokeMethod(m_view, &TextSurface::takeInput, Qt::QueuedConnection);
}

void EditorController::revealText(TextRange range)
{
    if (!isInText(range))
        return;
    m_shownOnce = true;
    m_view->jumpTo(range.location);
}

void EditorController::flash(TextRange range)
{
    if (!isInText(range))
        return;
    m_shownOnce = true;
    // Unfolded before scrolling, as a place within a fold can't be brought into sight.
    m_view->unfold(range.location);
    m_view->scrollRangeToVisible(range);
    FindFlash::show(*m_view, range);
}

void EditorController::scrollToTopIfFirstShown()
{
    // While it isn't in a window, the mark stays unset, so that a later call can still do it.
    if (m_shownOnce || !isInWindow())
        return;
    m_shownOnce = true;
    m_area->verticalScrollBar()->setValue(0);
}

// Folds

qreal EditorController::caretLineTop() const
{
    TextFlow &flow = m_view->flow();
    const auto frame = flow.frameFor(caretSelection().location);
    return frame ? frame->top() : flow.caretRect({caretSelection().location}).top();
}

void EditorController::changeFolds(const std::function<void()> &change)
{
    QScrollBar *bar = m_area->verticalScrollBar();
    // The distance of the caret's line from the top of the viewport. With the line at 500, an
    // origin of 20 and the bar at 300, it is 220; if folding moves the line to 350, the bar goes
    // to 150 and the distance is the same. The bar stops at its limits, so a caret that was seen
    // is brought into sight once more.
    const qreal before = caretLineTop() + m_view->textOrigin().y() - bar->value();
    const bool wasSeen = before >= 0 && before <= m_area->viewport()->height();
    change();
    m_view->flow().ensureNear(caretSelection().location, m_area->viewport()->height());
    bar->setValue(qRound(caretLineTop() + m_view->textOrigin().y() - before));
    if (wasSeen)
        m_view->scrollRangeToVisible(caretSelection());
}

void EditorController::toggleFoldAtLine(qsizetype lineStart)
{
    if (lineStart >= 0 && lineStart < m_editor.context().store.length())
        changeFolds([&] { m_view->toggleFold(lineStart); });
}

void EditorController::toggleFoldAtCaret()
{
    changeFolds([this] { m_editor.folds().toggleAbove(caretSelection().location); });
}

void EditorController::foldAll() { changeFolds([this] { m_editor.folds().foldAll(); }); }
void EditorController::unfoldAll() { changeFolds([this] { m_editor.folds().unfoldAll(); }); }

// Searching

void EditorController::find(FindAction action)
{
    if (!m_findBar)
        m_findBar = new FindBar(*this);
    m_findBar->perform(action);
}

void EditorController::setSearchTerms(const QStringList &terms, const QSet<QString> &matchingAttachments)
{
    m_searchMarks->setTerms(terms);
    m_embeds->markFound(terms, matchingAttachments);
}

bool EditorController::revealAttachment(const QSet<QString> &names)
{
    const auto place = m_embeds->find(names);
    if (!place)
        return false;
    m_shownOnce = true;
    m_view->unfold(place->location);
    m_view->scrollRangeToVisible(*place);
    return true;
}

// What is being read

/// Once for all that happens in a turn.
void EditorController::scheduleViewportReport()
{
    if (std::exchange(m_reportScheduled, true))
        return;
    QMetaObject::invokeMethod(this, [this] {
        // Cleared before the report, so that whatever moves the view during it can ask for another
        // one.
        m_reportScheduled = false;
        reportViewport();
    }, Qt::QueuedConnection);
}

void EditorController::reportViewport()
{
    if (!m_area || m_view->text().isEmpty())
        return;
    // From here on, heights are those of the text flow, without the margin above it.
    const qreal top = m_area->verticalScrollBar()->value() - m_view->textOrigin().y();
    // A viewport 900 high gives 300, one of 150 gives 64 instead of 50.
    const qreal zone = std::max(64.0, std::floor(m_area->viewport()->height() / 3.0));
    const auto lineStart = [this](qreal y) -> std::optional<qsizetype> {
        const auto line = m_view->flow().lineAt(std::max(y, 0.0));
        return line ? std::optional(line->range.location) : std::nullopt;
    };
    // With top at 980 and a zone of 300, the lines at 1044 and 1280 are reported. Where the text
    // ends above the second, its length stands in; without a first line there is no report.
    if (const auto first = lineStart(top + 64))
        m_events.viewportChanged(*first, lineStart(top + zone).value_or(m_view->text().size()));
}
