#include "ui/editor-next/NextEditorController.h"

#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"
#include "ui/theme/KnobScroller.h"

namespace {

/// Keeps the text in a centred column.
class NoteSurface : public TextSurface {
public:
    explicit NoteSurface(MarkdownEditor &editor) : TextSurface(editor.store(), editor.flow()), m_editor(editor) {}

protected:
    void resizeEvent(QResizeEvent *event) override
    {
        setTextMargins(m_editor.style().margins(width()));
        TextSurface::resizeEvent(event);
    }

private:
    MarkdownEditor &m_editor;
};

} // namespace

NextEditorController::NextEditorController(const NoteEditorSetup &setup)
    : m_events(setup.events)
    , m_editor(EditorStyle(EditorTheme::current()))
    , m_area(new TextScrollArea)
    , m_surface(new NoteSurface(m_editor))
{
    m_editor.setHasTitleLine(setup.hasTitleLine);
    m_editor.setTitlePlaceholder(setup.titlePlaceholder);
    m_editor.setSyntaxMode(EditorTheme::currentMarkdownSymbols());
    m_area->setSurface(m_surface);
    m_area->setFrameShape(QFrame::NoFrame);
    KnobScroller::install(m_area);
    applyStyle();
    m_editor.replaceWholeText(setup.text);

    const auto tellCaret = [this] {
        m_editor.setCaret({m_surface->selectedRange(), m_surface->hasMarkedText(), m_surface->isFocused()});
    };
    connect(m_surface, &TextSurface::selectionChanged, &m_editor, tellCaret);
    connect(m_surface, &TextSurface::focusChanged, &m_editor, tellCaret);
    connect(m_surface, &TextSurface::textChanged, &m_editor, &MarkdownEditor::textDidChange);
    connect(&m_editor, &MarkdownEditor::textReplaced, m_surface, [this](qsizetype caret) { m_surface->setSelectedRange({caret, 0}); });
    connect(&m_editor, &MarkdownEditor::textChanged, this, [this] { m_events.textChanged(); });
    connect(&m_editor, &MarkdownEditor::caretChanged, this, [this] { m_events.selectionChanged(caretSelection().location); });
    connect(&m_editor.folds(), &HeadingFolds::changed, this, [this] { m_events.foldsChanged(); });
    connect(&Appearance::shared(), &Appearance::changed, this, &NextEditorController::applyStyle);
}

NextEditorController::~NextEditorController()
{
    delete m_area;
}

void NextEditorController::applyStyle()
{
    m_editor.setStyle(EditorStyle(EditorTheme::current()));
    const EditorStyle &style = m_editor.style();
    m_surface->setColors({style.background, style.text, style.caret, style.selection, {}});
    QPalette palette = m_area->palette();
    palette.setColor(QPalette::Window, style.background);
    m_area->setPalette(palette);
}

QAbstractScrollArea *NextEditorController::editorScrollView() const { return m_area; }
TextRange NextEditorController::caretSelection() const { return m_surface->selectedRange(); }
bool NextEditorController::isInWindow() const { return m_area->isVisible(); }
void NextEditorController::replaceWholeText(const QString &markdown) { m_editor.replaceWholeText(markdown); }

void NextEditorController::replaceCharacters(TextRange range, const QString &text, std::optional<TextRange> selection)
{
    m_surface->changeText(range, text, selection);
}

void NextEditorController::setPlace(const QString &, const QString &titlePlaceholder)
{
    m_editor.setTitlePlaceholder(titlePlaceholder);
}

void NextEditorController::revealText(TextRange range)
{
    m_editor.folds().unfold(range.location);
    focusEditor();
    m_surface->setSelectedRange(range);
    m_surface->scrollRangeToVisible(range);
}

void NextEditorController::focusEditor() { m_surface->takeInput(); }
void NextEditorController::placeCaretAt(qsizetype offset) { m_surface->setSelectedRange({offset, 0}); }
void NextEditorController::toggleFoldAtCaret() { m_editor.folds().toggleAbove(caretSelection().location); }
void NextEditorController::toggleFoldAtLine(qsizetype lineStart) { m_editor.folds().toggleAbove(lineStart); }
QSet<qsizetype> NextEditorController::foldedHeadings() const { return m_editor.context().folds.foldedHeadings(); }
