#pragma once

#include "ui/text/LineIndex.h"
#include "ui/text/LineLayout.h"
#include "ui/text/TextStore.h"

#include <QObject>

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <utility>

/// Decides how the lines of a text look. Asked in the middle of layout: it must not change text or attributes,
/// nor call the flow.
class FlowClient {
public:
    virtual ~FlowClient() = default;
    /// Whether the line takes part at all; asked again after an edit of the line or `TextFlow::invalidate`.
    virtual bool includes(TextRange) { return true; }
    /// The line as it is shown: the same number of units. Asked again whenever the line is laid out anew.
    virtual StyledParagraph paragraph(TextRange line) = 0;
};

/// The lines of a `TextStore`, one below the other in a container of a given width. Works without any view.
/// Points are in container coordinates, offsets count from the text's start.
class TextFlow : public QObject {
    Q_OBJECT
public:
    /// A line in its place, as it was when it was asked for.
    struct PlacedLine {
        std::shared_ptr<const LineLayout> layout;
        TextRange range;
        qreal top = 0;

        QRectF frame() const { return {0, top, layout->containerWidth(), layout->height()}; }
        const LinePainter *painter() const { return layout->painter(); }
        const LineLayout *operator->() const { return layout.get(); }
    };

    /// The store and the client must outlive the flow.
    TextFlow(TextStore &store, FlowClient &client, QObject *parent = nullptr);
    ~TextFlow() override;

    TextStore &store() const { return m_store; }
    qreal width() const { return m_width; }
    /// While the client is asked for a paragraph: only its height is wanted. Colours and painters don't matter.
    bool isMeasuring() const { return m_isMeasuring; }
    /// Another width lays everything out again.
    void setWidth(qreal width);
    /// Layouts far from this band are dropped. Until it is set, all are kept (right for a table cell).
    void setVisibleBand(qreal top, qreal bottom);

    /// The lines that touch these ranges look otherwise now.
    void invalidate(const QList<TextRange> &ranges);
    void invalidateAll() { invalidate({{0, m_store.length()}}); }
    void ensure(TextRange range);
    /// Exact heights for every line. Costs only the lines that have changed.
    void ensureAll();
    /// Exact heights for the line at the offset and for those around it, as far as `distance` above and below.
    void ensureNear(qsizetype offset, qreal distance);
    /// A slice of `ensureAll`, from the top: lines of about so many units. Whether anything is left.
    bool ensureSome(qsizetype units);
    /// The height of all lines; estimated for those that were never laid out.
    qreal height() const;

    // Lines. What they answer is laid out; the heights above are only exact after `ensureAll`.
    /// The line that holds the offset, the last line for the text's end; none when it is left out.
    std::optional<PlacedLine> lineFor(qsizetype offset);
    /// Only its place; costs nothing for a line far away.
    std::optional<QRectF> frameFor(qsizetype offset);
    /// The text of all lines that reach into the band. Lays nothing out.
    TextRange textIn(qreal top, qreal bottom) const;
    /// The line at that height; none above the first and below the last.
    std::optional<PlacedLine> lineAt(qreal y);
    /// All lines that reach into the band, in order, until `visit` answers false.
    void visitLines(qreal top, qreal bottom, const std::function<bool(const PlacedLine &)> &visit);
    /// The place of every line that isn't left out, without laying anything out.
    void visitFrames(const std::function<void(TextRange line, qreal top, qreal height)> &visit) const;

    // Carets and characters.
    /// As high as the visual line, without the paragraph's spacing, and 0 wide. For an offset in a line that is left out:
    /// the end of the nearest shown line above it.
    QRectF caretRect(TextCaret caret);
    /// The nearest caret to a point, whatever the point.
    TextCaret caretAt(QPointF point);
    std::optional<qsizetype> characterAt(QPointF point);
    /// The caret one visual line lower (or higher) that is nearest to x; none below the last and above the first.
    std::optional<TextCaret> below(TextCaret caret, qreal x);
    std::optional<TextCaret> above(TextCaret caret, qreal x);
    /// The visual line that the caret is on, without a terminator. Where it ends at a soft wrap, the caret there is upstream.
    TextRange visualLine(TextCaret caret);
    /// What a selection fills, as far as it lies in the band: whole lines to the right edge, no gaps between them.
    QList<QRectF> selectionRects(TextRange range, qreal top, qreal bottom);
    /// The text of the range only, one rectangle or more for each visual line.
    QList<QRectF> textRects(TextRange range);

    /// Who marks places in the text; the later ones over the earlier.
    enum class Marker { NoteSearch, FindBar };
    /// Places that are marked alike, in order and apart. There may be hundreds of thousands.
    struct Marks {
        QList<TextRange> places;
        QColor background;
        QColor text = {}; ///< Invalid: as it is.
        friend bool operator==(const Marks &, const Marks &) = default;
    };
    /// They move with later edits. A place that is marked twice looks as the later marks say.
    void setMarks(const QList<Marks> &marks, Marker marker);
    void setHighlights(const QList<TextHighlight> &highlights, Marker marker = Marker::FindBar);
    /// Those that reach into a range.
    QList<TextHighlight> highlights(TextRange range) const;

    // Painting, in this order; the selection goes behind the text. Lines that touch the area are drawn whole.
    void paintBehind(QPainter &painter, const QRectF &area);
    void paintText(QPainter &painter, const QRectF &area);
    void paintOver(QPainter &painter, const QRectF &area);

signals:
    /// This band has to be painted again. Comes at the end of the call that laid lines out, which may be one that paints.
    void damaged(qreal top, qreal bottom);
    /// Comes at the end of the call that laid lines out, too.
    void heightChanged();

private:
    class Pass;

    void textMoved(const TextEdit &edit);
    void keepBetween(const TextEdit &edit, LineIndex::Place old, const LineIndex::Place &last, std::vector<LineIndex::Line> &lines) const;
    /// `asks` the client whether lines that are left out still are; otherwise they are found out when they are laid out.
    void markStale(TextRange range, bool asks);
    void layOut(const LineIndex::Place &place, bool keeps);
    bool isNearBand(qreal top, qreal height) const;
    void damage(qreal top, qreal bottom);
    PlacedLine placed(const LineIndex::Place &place) const;
    /// The line of the caret, laid out, or the nearest shown one above it with the caret at its end.
    std::optional<PlacedLine> shownLine(TextCaret &caret);
    /// Moves to the nearest line in that direction that isn't left out, and lays it out.
    bool moveToShown(LineIndex::Place &place, bool (LineIndex::*move)(LineIndex::Place &) const);
    std::optional<TextCaret> neighbour(TextCaret caret, qreal x, int direction);
    void paintLines(const QRectF &area, const std::function<void(const PlacedLine &)> &paint);

    TextStore &m_store;
    FlowClient &m_client;
    LineIndex m_lines;
    qreal m_width = 0;
    std::array<QList<Marks>, 2> m_marks; ///< of each marker
    std::optional<std::pair<qreal, qreal>> m_band;
    bool m_isMeasuring = false;
    int m_passes = 0;
    std::optional<std::pair<qreal, qreal>> m_damage;
    qreal m_toldHeight = 0;
};
