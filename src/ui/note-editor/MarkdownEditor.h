#pragma once

#include "ui/note-editor/CaretState.h"
#include "ui/note-editor/CodeColors.h"
#include "ui/note-editor/EditorContext.h"
#include "ui/note-editor/EditorManner.h"
#include "ui/writing/EditorStyle.h"
#include "ui/note-editor/HeadingFolds.h"
#include "ui/note-editor/LiveStructure.h"
#include "ui/note-editor/SyntaxReveal.h"
#include "ui/note-editor/TableLines.h"
#include "ui/text/TextFlow.h"
#include "ui/text/TextStore.h"

#include <QBasicTimer>
#include <QObject>

/// A note being edited, without a view: its text, and the look that follows from text, caret and style. It joins the parts
/// and tells each in turn what happened; the rules are theirs.
///
/// A view shows `flow()`, changes `store()`, and reports back through `setCaret` and `textDidChange`.
class MarkdownEditor : public QObject, private FlowClient {
    Q_OBJECT
public:
    explicit MarkdownEditor(const EditorStyle &style, QObject *parent = nullptr);
    ~MarkdownEditor() override;

    TextStore &store() { return m_store; }
    TextFlow &flow() { return m_flow; }
    HeadingFolds &folds() { return m_folds; }
    DrawnBlocks &blocks() { return m_blocks; }
    const EditorContext &context() const { return m_context; }
    const LiveStructure &lines() const { return m_lines; }
    const SyntaxReveal &reveal() const { return m_reveal; }
    const CaretState &caret() const { return m_caret; }
    const EditorStyle &style() const { return m_style; }

    void setManner(const EditorManner &manner);
    void setStyle(const EditorStyle &style);
    void setSyntaxMode(SyntaxReveal::Mode mode);
    void setHasTitleLine(bool has);
    void setTitlePlaceholder(const QString &text);
    /// Where relative links begin.
    void setFolder(const QString &folder);

    /// Another version from outside: no undo leads back. Caret, folds and all else stay on the text that both have.
    void replaceWholeText(const QString &text, const TextStore::Rewriting &again = {});

    // From the view.
    /// After every change of selection or focus.
    void setCaret(const CaretState &caret);
    /// After every change by the user, with the selection in its new place.
    void textDidChange();

signals:
    void styleChanged();
    /// A change by the user is done; not while text is being composed.
    void textChanged();
    /// The caret is elsewhere; not while text is being composed.
    void caretChanged();

private:
    bool includes(TextRange line) override;
    StyledParagraph paragraph(TextRange line) override;
    void storeEdited(const TextEdit &edit);
    void showMarkupAtCaret();
    void linesRenewed(const DocumentStructure &before, const TextEdit &edit);
    void restyleTitle(const std::optional<TitleLine::Location> &before, const TextEdit &edit);
    void restyle(const QList<TextRange> &ranges);
    void fileFound(const QString &target);
    void scheduleLayout();
    void timerEvent(QTimerEvent *event) override;

    EditorManner m_manner = EditorManner::next();
    EditorStyle m_style;
    CaretState m_caret;
    QString m_titlePlaceholder;
    TextStore m_store;
    LiveStructure m_lines;
    DrawnBlocks m_blocks;
    QString m_folder;
    SyntaxReveal m_reveal;
    CodeColors m_codeColors;
    TableColumns m_tableColumns;
    TextFlow m_flow;
    HeadingFolds m_folds;
    EditorContext m_context;
    QBasicTimer m_layout; ///< Runs while lines are to be laid out: once for all that happens in a turn.
    qreal m_laidOutWidth = 0;
};
