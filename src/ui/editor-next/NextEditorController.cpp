#include "ui/editor-next/NextEditorController.h"

#include "base/Settings.h"
#include "ui/editor-next/HitTests.h"
#include "ui/editor-next/NextNoteTextView.h"
#include "ui/editor/FindBar.h"
#include "ui/editor/EditorTools.h"
#include "ui/editor/FindFlash.h"
#include "ui/text/TextScrollArea.h"
#include "ui/theme/KnobScroller.h"

#include <QEvent>
#include <QScrollBar>

#include <cmath>

NextEditorController::NextEditorController(const NoteEditorSetup &setup)
    : m_events(setup.events)
    , m_theme(EditorTheme::current())
    , m_editor(EditorStyle(m_theme))
    , m_area(new TextScrollArea)
    , m_view(new NextNoteTextView(m_editor, setup.hasTitleLine))
    , m_host(*m_view)
{
    m_editor.setSyntaxMode(EditorTheme::currentMarkdownSymbols());
    m_editor.setHasTitleLine(setup.hasTitleLine);
    m_editor.setTitlePlaceholder(setup.titlePlaceholder);
    m_area->setSurface(m_view);
    addEditorTools(m_host);
    KnobScroller::install(m_area);
    m_editor.replaceWholeText(setup.text);
    m_view->setSelectedRange({0, 0});

    m_scrolling.setTargetObject(m_area->verticalScrollBar());
    m_scrolling.setPropertyName("value");
    m_scrolling.setDuration(250);
    m_scrolling.setEasingCurve(QEasingCurve::InOutQuad);
    connectEvents();
}

NextEditorController::~NextEditorController()
{
    // The view stands on the engine. Whoever shows it may have taken it along already.
    delete m_area;
}

void NextEditorController::connectEvents()
{
    connect(&m_editor, &MarkdownEditor::textChanged, this, [this] { m_events.textChanged(); });
    connect(&m_editor, &MarkdownEditor::caretChanged, this, [this] { m_events.selectionChanged(caretSelection().location); });
    connect(&m_editor.folds(), &HeadingFolds::changed, this, [this] { m_events.foldsChanged(); });
    connect(&m_editor.flow(), &TextFlow::heightChanged, this, &NextEditorController::scheduleViewportReport);
    connect(m_area->verticalScrollBar(), &QScrollBar::valueChanged, this, &NextEditorController::scheduleViewportReport);
    connect(&Settings::shared(), &Settings::changed, this, &NextEditorController::reloadTheme);
    connect(&Appearance::shared(), &Appearance::changed, this, [this] { m_editor.setStyle(EditorStyle(m_theme)); });
    connect(&m_scrolling, &QPropertyAnimation::finished, this, [this] {
        if (isInText(m_revealed))
            FindFlash::show(*m_view, m_revealed);
    });
    m_area->installEventFilter(this);
}

void NextEditorController::reloadTheme()
{
    m_editor.setSyntaxMode(EditorTheme::currentMarkdownSymbols());
    const EditorTheme theme = EditorTheme::current();
    if (std::exchange(m_theme, theme) != theme)
        m_editor.setStyle(EditorStyle(m_theme));
}

bool NextEditorController::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == m_area && event->type() == QEvent::Show)
        m_events.movedToWindow();
    if (watched == m_area && event->type() == QEvent::Resize)
        scheduleViewportReport();
    return QObject::eventFilter(watched, event);
}

// The text

QAbstractScrollArea *NextEditorController::editorScrollView() const { return m_area; }
TextSurface *NextEditorController::textSurface() const { return m_view; }
FormatState NextEditorController::formatState() const { return m_view->formatState(); }
QString NextEditorController::markdownText() const { return m_editor.context().store.text(); }
QString NextEditorController::committedMarkdownText() const { return m_editor.context().store.committedText(); }
bool NextEditorController::isComposingText() const { return m_editor.context().store.hasMarkedText(); }
TextRange NextEditorController::caretSelection() const { return m_view->selectedRange(); }
bool NextEditorController::isInWindow() const { return m_area && m_area->isVisible(); }
void NextEditorController::replaceWholeText(const QString &markdown) { m_editor.replaceWholeText(markdown); }

void NextEditorController::replaceCharacters(TextRange range, const QString &text, std::optional<TextRange> selection)
{
    m_view->changeText(range, text, selection);
}

void NextEditorController::setPlace(const QString &, const QString &titlePlaceholder)
{
    m_editor.setTitlePlaceholder(titlePlaceholder);
}

bool NextEditorController::isInText(TextRange range) const
{
    return range.location >= 0 && range.length >= 0 && range.end() <= m_editor.context().store.length();
}

// Going to places

void NextEditorController::focusEditor() { m_view->takeInput(); }

void NextEditorController::placeCaretAt(qsizetype offset)
{
    m_view->setSelectedRange({offset, 0});
    // Later: whoever opens a note gives the focus to other things first.
    QMetaObject::invokeMethod(this, [this] { focusEditor(); }, Qt::QueuedConnection);
}

void NextEditorController::revealText(TextRange range)
{
    if (!isInText(range))
        return;
    m_shownOnce = true;
    m_editor.folds().unfold(range.location);
    focusEditor();
    m_view->setSelectedRange({range.location, 0});
    m_editor.flow().ensureAll();
    const StructureLine &line = m_editor.lines().lineAt(range.location);
    const qsizetype textStart = std::min(line.contentEnd(), line.start + line.kind.marker);
    m_revealed = TextRange::between(textStart, line.contentEnd());
    scrollLineToTop(m_editor.flow().caretRect({textStart}).top());
}

/// Moves there, so that the eye can follow.
void NextEditorController::scrollLineToTop(qreal top)
{
    QScrollBar *bar = m_area->verticalScrollBar();
    m_scrolling.stop();
    m_scrolling.setStartValue(bar->value());
    m_scrolling.setEndValue(std::clamp(int(std::floor(top + m_view->textOrigin().y() - EditorTextView::topMargin)), 0, bar->maximum()));
    m_scrolling.start();
}

void NextEditorController::flash(TextRange range)
{
    if (!isInText(range))
        return;
    m_shownOnce = true;
    m_editor.folds().unfold(range.location);
    m_view->scrollRangeToVisible(range);
    FindFlash::show(*m_view, range);
}

void NextEditorController::scrollToTopIfFirstShown()
{
    if (m_shownOnce || !isInWindow())
        return;
    m_shownOnce = true;
    m_area->verticalScrollBar()->setValue(0);
}

// Folds

std::optional<qreal> NextEditorController::caretLineTop() const
{
    TextFlow &flow = m_view->flow();
    const auto frame = flow.frameFor(caretSelection().location);
    return frame ? frame->top() : flow.caretRect({caretSelection().location}).top();
}

template<typename Change> void NextEditorController::changeFolds(Change change)
{
    QScrollBar *bar = m_area->verticalScrollBar();
    const qreal before = caretLineTop().value_or(0) + m_view->textOrigin().y() - bar->value();
    const bool wasSeen = before >= 0 && before <= m_area->viewport()->height();
    change();
    m_editor.flow().ensureAll();
    bar->setValue(qRound(caretLineTop().value_or(0) + m_view->textOrigin().y() - before));
    if (wasSeen)
        m_view->scrollRangeToVisible(caretSelection());
}

void NextEditorController::toggleFoldAtCaret()
{
    changeFolds([this] { m_editor.folds().toggleAbove(caretSelection().location); });
}

void NextEditorController::toggleFoldAtLine(qsizetype lineStart)
{
    if (lineStart < 0 || lineStart >= m_editor.context().store.length())
        return;
    const StructureLine line = m_editor.lines().lineAt(lineStart);
    changeFolds([&] { m_editor.folds().setFolded(!m_editor.folds().isFolded(line), lineStart); });
}

void NextEditorController::foldAll() { changeFolds([this] { m_editor.folds().foldAll(); }); }
void NextEditorController::unfoldAll() { changeFolds([this] { m_editor.folds().unfoldAll(); }); }
QSet<qsizetype> NextEditorController::foldedHeadings() const { return m_editor.context().folds.foldedHeadings(); }

// Searching

void NextEditorController::find(FindAction action)
{
    if (!m_findBar)
        m_findBar = new FindBar(*this);
    m_findBar->perform(action);
}

void NextEditorController::setSearchTerms(const QStringList &, const QSet<QString> &) {}
bool NextEditorController::revealAttachment(const QSet<QString> &) { return false; }

// What is being read

/// Once for all that happens in a turn.
void NextEditorController::scheduleViewportReport()
{
    if (std::exchange(m_reportScheduled, true))
        return;
    QMetaObject::invokeMethod(this, [this] {
        m_reportScheduled = false;
        reportViewport();
    }, Qt::QueuedConnection);
}

void NextEditorController::reportViewport()
{
    if (!m_area || m_editor.context().store.length() == 0)
        return;
    const qreal top = m_area->verticalScrollBar()->value() - m_view->textOrigin().y();
    const qreal zone = std::max(64.0, std::floor(m_area->viewport()->height() / 3.0));
    const auto lineStart = [this](qreal y) { return HitTests::lineStart(m_editor.flow(), y); };
    if (const auto first = lineStart(top + 64))
        m_events.viewportChanged(*first, lineStart(top + zone).value_or(m_editor.context().store.length()));
}
