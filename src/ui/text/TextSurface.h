#pragma once

#include "ui/commands/Commands.h"
#include "ui/text/CaretBlink.h"
#include "ui/text/Motion.h"
#include "ui/text/TextFlow.h"
#include "ui/text/TextMouse.h"
#include "ui/text/TextTool.h"

#include <QElapsedTimer>
#include <QMarginsF>
#include <QTextCharFormat>
#include <QWidget>

#include <algorithm>
#include <functional>
#include <vector>

class QMenu;
class QMimeData;
class TextScrollArea;

enum class TextAffinity { Downstream, Upstream };

/// The view that people type into: selection, keys, input method, mouse, clipboard, caret and painting over a `TextStore`
/// and its `TextFlow`. A large child of a `TextScrollArea`, or a small one by itself (a table cell); never a native window.
///
/// It knows nothing of notes. An editor derives from it and overrides the methods whose rules differ; what it doesn't
/// override, or calls through to, is what any good text field does. Everything the user does arrives in one of three
/// places: a command (`moveLeft`), `insertText` or `setMarkedText`; every change of the selection in `setSelectedRange`.
/// A change of the text goes ask (`shouldChangeText`), replace, notify (`didChangeText`).
class TextSurface : public QWidget, public CommandTarget {
    Q_OBJECT
public:
    struct Colors {
        QColor background; ///< Invalid: what lies behind shows through.
        QColor text;       ///< For the caret without a colour of its own, and the marks of composed text.
        QColor caret;
        QColor selection;
        QColor inactiveSelection; ///< Invalid: a paler `selection`.
    };

    /// Both must outlive the surface.
    TextSurface(TextStore &store, TextFlow &flow, QWidget *parent = nullptr);
    ~TextSurface() override;

    TextStore &store() const { return m_store; }
    TextFlow &flow() const { return m_flow; }
    const QString &text() const { return m_store.text(); }

    // Selection.
    TextRange selectedRange() const { return m_selection; }
    /// The end of the selection that moves when it is extended; the caret.
    TextCaret caret() const;
    /// Where the selection began; equal to the caret's place without one.
    qsizetype anchor() const;
    /// Every change of the selection passes here. Clamped to the text and widened to whole characters.
    /// `stillSelecting`: the mouse button is down.
    virtual void setSelectedRange(TextRange range, TextAffinity affinity = TextAffinity::Downstream, bool stillSelecting = false);
    /// From where it began to the end that moves when it is extended.
    void select(qsizetype anchor, TextCaret head, bool stillSelecting = false);
    /// The mouse has hold of the text, which then shouldn't move below it. `selectionChanged` tells the end of it, too.
    bool isStillSelecting() const { return m_stillSelecting; }

    // Changing the text.
    /// After each change, also while text is being composed. Emits `textChanged`.
    void didChangeText();
    /// Ask, replace, notify. Without a selection given, the old one moves along. False when refused.
    /// Whether it is an undo step of its own is up to the caller (`breakUndoCoalescing`, or a group of the store).
    bool changeText(TextRange range, const QString &text, std::optional<TextRange> selection = {}, TextStore::EditKind kind = TextStore::EditKind::Step);
    /// The same for many places, in order and apart from each other, in one undo step. How many could be changed.
    qsizetype changeTexts(const QList<TextRange> &ranges, const QString &text);
    /// What may be put in place of something that a search has found; nothing where people don't see it.
    virtual std::optional<QString> replacementFor(TextRange, const QString &text) const { return text; }
    /// The row of a table around a range, which keeps its cells however much changes in it; elsewhere the range.
    virtual TextRange rowAround(TextRange range) const { return range; }
    void breakUndoCoalescing() { m_store.breakUndo(); }
    /// Ends an edit on trial: it had better not been made. The selection is the one from before.
    void takeBackTrial(TextRange selection);
    /// Whether a tool has refused a change since somebody asked last.
    bool wasRefused() { return std::exchange(m_wasRefused, false); }

    /// What a key writes or an input method commits: the tools may know better what to do with it.
    void type(const QString &text);
    /// In place of the given range, else of the composed text, else of the selection.
    virtual void insertText(const QString &text, std::optional<TextRange> replacementRange = {});
    /// Text being composed; `selectedRange` counts from its start. An empty text ends the composing.
    virtual void setMarkedText(const QString &text, TextRange selectedRange, std::optional<TextRange> replacementRange = {});
    /// Keeps what is being composed, and tells the input method.
    void unmarkText();
    /// The same where people end it, by going elsewhere: the text is as good as committed.
    virtual void finishComposing() { unmarkText(); }
    bool hasMarkedText() const { return m_store.hasMarkedText(); }
    std::optional<TextRange> markedRange() const { return m_store.markedRange(); }
    QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;

    // Clipboard, drag and drop.
    /// What copying takes: plain text only. Nothing when there is nothing to take.
    virtual std::unique_ptr<QMimeData> writeSelection() const;
    /// Whether `readSelection` could do anything with it.
    bool canRead(const QMimeData &data) const;
    /// Puts it in place of the selection, as the first tool that knows it says, else as plain text. Whether it did.
    virtual bool readSelection(const QMimeData &data, bool asPlainText = false);
    /// Deletes what was dragged to another place.
    virtual void takeAway(TextRange range) { changeText(range, {}); }

    // Focus. A menu or another window in front is no loss of the input; only another widget that takes it is.
    /// Whether keys go here, as long as the window has them.
    bool hasInput() const { return m_hasInput; }
    /// Whether keys arrive here now; in a window that isn't shown, as good as that.
    bool isFocused() const;
    /// Takes the input at once, also in a window that isn't active or shown.
    void takeInput();
    /// Gives it up to nobody.
    void dropInput();

    // Geometry, in the surface's coordinates unless said otherwise.
    /// Room around the text.
    void setTextMargins(QMarginsF margins);
    QMarginsF textMargins() const { return m_margins; }
    /// How much of a text that is taller than any widget can be lies above the surface.
    void setLift(int lift);
    int lift() const { return m_lift; }
    /// Where the container's upper left corner lies.
    QPointF textOrigin() const { return {m_margins.left(), m_margins.top() - m_lift}; }
    QRectF caretRect() const { return m_flow.caretRect(caret()).translated(textOrigin()); }
    virtual TextCaret caretAt(QPointF point) const;
    /// What can be seen of the surface in its scroll area; all of it without one.
    QRectF visiblePart() const;
    /// The scroll area that this is the content of.
    TextScrollArea *scrollArea() const;
    /// The caret stays where it is.
    void scrollByPage(bool up);
    /// Where a range is seen: each visual line of it, or whatever shows it instead.
    virtual QList<QRectF> textRects(TextRange range) const;
    virtual void scrollRangeToVisible(TextRange range);
    /// Scrolls no further than needed, through all scroll areas around.
    void scrollRectToVisible(const QRectF &rect);

    void setColors(const Colors &colors);
    const Colors &colors() const { return m_colors; }
    /// Whether the last painting showed a caret, whatever the phase of its blinking.
    bool drewCaret() const { return m_drewCaret; }

    /// The menu for a place: the standard items and those of the tools. The selection stays as it is.
    std::unique_ptr<QMenu> menuFor(QPoint position);

    // Tools.
    /// It has its say after those added before.
    void addTool(std::unique_ptr<TextTool> tool);
    QList<CommandTarget *> helpers() const override;
    /// For the scroll area: people scroll.
    void tellScrolled() { tell(&TextTool::scrolled); }

    // Commands. Each is one method, under its own name; all motions are one.
    bool performCommand(Command command) override;
    std::optional<CommandState> commandState(Command command) const override;

    /// Moves the caret, or the end of the selection that it is.
    virtual void moveCaret(Motion motion, bool extends = false);
    void selectAll();

    /// The selection, or else all up to where the motion leads.
    virtual void deleteTo(Motion motion);
    /// The selection, if there is one.
    void deleteSelection();
    /// Swaps the characters on both sides of the caret.
    virtual void transpose();

    virtual void insertNewline();
    void insertLineBreak();
    void insertNewlineIgnoringFieldEditor();
    virtual void insertTab();
    virtual void insertBacktab();

    void undo();
    void redo();
    void cut();
    void copy();
    void paste();
    void pasteAsPlainText();

signals:
    /// Also while text is being composed, and after an edit that leaves the selection at the same place.
    void selectionChanged();
    void textChanged();
    /// The input came or went, or the window was activated or left.
    void focusChanged();

protected:
    /// Other desktops' line ends, in what comes from outside.
    static QString withLineFeeds(QString text);

    /// Text from outside, in place of the selection. Whether there was anything to put.
    virtual bool insertPasted(const QString &text);

    /// All that keys and menus delete.
    virtual void deleteText(TextRange range);

    /// The end of the next word, or the start of the one before.
    virtual qsizetype wordEdge(qsizetype from, bool forward) const;
    /// How far a word is deleted: what is left of a line goes by itself, before the next line does.
    virtual qsizetype deletedWordEdge(qsizetype from, bool forward) const;
    /// What is put in place of the selection, of data that no tool knows.
    virtual QString textToPaste(const QMimeData &data, bool asPlainText) const;

    /// After a move up or down, for text that moves when the caret comes: to the same column once more, not before a place.
    void aimAgain(qsizetype first);

    /// Whether the selection goes where an edit by this surface puts it.
    bool isChangingText() const { return m_changing > 0; }

    /// What a press or a drag of the mouse selects, given what lies between its ends.
    virtual TextRange selectionRange(TextRange proposed, SelectionGranularity granularity) const;

    /// The selected text as people read it. Input methods take it to convert it anew.
    virtual QString selectedWords() const { return m_store.view(m_selection).toString(); }

    /// Attributes for typed text; nothing lets it take those of its surroundings.
    virtual std::optional<TextAttributes> typingAttributes(TextRange) const { return {}; }

    // Painting, in container coordinates, from back to front.
    virtual void paintBehind(QPainter &painter, const QRectF &area) { m_flow.paintBehind(painter, area); }
    /// What is filled for the selection.
    virtual QList<QRectF> selectionRects(const QRectF &area) const;
    virtual void paintOver(QPainter &painter, const QRectF &area) { m_flow.paintOver(painter, area); }

    bool event(QEvent *event) override;
    bool focusNextPrevChild(bool) override { return false; } // Tab is a command here
    void keyPressEvent(QKeyEvent *event) override;
    void keyReleaseEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void dragEnterEvent(QDragEnterEvent *event) override;
    void dragMoveEvent(QDragMoveEvent *event) override;
    void dragLeaveEvent(QDragLeaveEvent *event) override;
    void dropEvent(QDropEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void moveEvent(QMoveEvent *event) override;

private:
    /// How an input method wants a part of the composed text shown; counted from its start.
    struct Clause {
        TextRange range;
        QTextCharFormat format;
    };
    static const QHash<Command, std::function<void(TextSurface &)>> &commands();
    std::optional<Command> commandFor(const QKeyEvent &event);
    void stopInputMethod();
    void goBehindComposed(TextRange composed);
    void typeCommitted(const QString &text);
    QString convertibleWords() const;
    bool isSelectionTaken(const QInputMethodEvent &event) const;
    void bringBackVanished();
    TextRange clamped(TextRange range) const;
    TextRange wholeCharacters(TextRange range) const;

    // Motions.
    bool leadsForward(Motion::Way way) const;
    bool leadsForward(Motion::Way way, qsizetype place) const;
    bool leadsDown(Motion::Way way) const;
    TextCaret character(bool forward) const;
    TextCaret paragraph(bool forward) const;
    TextCaret target(Motion motion) const;
    void moveTo(TextCaret target, bool extends = false);
    void moveSideways(Motion motion);
    void moveVertically(bool up, bool extends);
    void movePage(bool up, bool extends);
    /// Whether the tools let a change happen.
    bool shouldChangeText(TextRange range, const QString &text) const;
    void edit(TextRange range, const QString &text, TextStore::EditKind kind, qsizetype caret);
    void replay(std::optional<TextRange> (TextStore::*step)());

    void storeSettled(const TextEdit &edit);
    void selectionMoved(TextRange before);
    void setHasInput(bool has);

    // Tools.
    /// Whether one of them took it.
    template<typename Ask> bool offer(Ask ask)
    {
        return std::ranges::any_of(m_tools, [&ask](const auto &tool) { return ask(*tool); });
    }
    void tell(void (TextTool::*event)());
    void tellLayout();
    void hover(QPointF point);
    bool passOn(const QContextMenuEvent &event);

    friend class TextMouse; ///< A part of the surface that has a file of its own.
    void offerPrimarySelection() const;

    // Painting.
    void updateBand(qreal top, qreal bottom);
    void updateRange(TextRange range);
    bool shouldDrawInsertionPoint() const;
    void restartCaret();
    void updateCaret();
    void paintSelection(QPainter &painter, const QRectF &area);
    void paintMarked(QPainter &painter);
    void paintUnderline(QPainter &painter, TextRange range);
    QRectF caretShape(TextCaret caret) const;

    TextStore &m_store;
    TextFlow &m_flow;
    QMarginsF m_margins;
    int m_lift = 0;
    Colors m_colors;

    TextRange m_selection;
    bool m_headFirst = false; ///< The selection's start is the end that moves.
    bool m_nextHeadFirst = false; ///< For the next `setSelectedRange`.
    TextAffinity m_affinity = TextAffinity::Downstream;
    bool m_stillSelecting = false;
    std::optional<qreal> m_goalX; ///< The x that moves up and down aim at.
    int m_changing = 0; ///< The surface itself is changing the text and sees to the selection.
    mutable bool m_wasRefused = false;
    bool m_textMoved = false; ///< The text changed since the last `selectionChanged`.

    QList<Clause> m_clauses;
    bool m_composingHidesCaret = false;
    bool m_isComposing = false; ///< As the input method believes.
    bool m_ignoresInputMethod = false;
    QString m_vanished; ///< Composed text that the input method took back just now.
    QElapsedTimer m_sinceVanished;

    bool m_hasInput = false;
    std::vector<std::unique_ptr<TextTool>> m_tools;
    bool m_layoutIsNews = false; ///< The tools will be told of it.
    const std::unique_ptr<TextMouse> m_mouse = std::make_unique<TextMouse>(*this);

    CaretBlink m_blink{[this] { update(m_caretArea); }};
    QRect m_caretArea;
    bool m_drewCaret = false;

    QString m_announced; ///< What a screen reader was last told; empty while none listens.
};
