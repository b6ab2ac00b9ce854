#pragma once

#include "ui/writing/DrawnBlock.h"
#include "ui/text/TextFlow.h"

#include <QObject>
#include <QScopedValueRollback>

#include <vector>

/// Where a block stands.
struct PlacedBlock {
    TextRange range; ///< Without the last line end.
    std::shared_ptr<DrawnBlock> block;
    DrawnBlockSource *source = nullptr;
    TextRange selected; ///< As the block knows it.
};

/// The blocks of a note. They move with the text, and are asked for anew where it changes.
class DrawnBlocks : public QObject {
    Q_OBJECT
public:
    /// Both are read as they are now, and must outlive the blocks.
    DrawnBlocks(const TextStore &store, const DocumentStructure &structure, QObject *parent = nullptr);
    ~DrawnBlocks() override;

    /// Where two know a line, the one added first has it.
    void addSource(std::unique_ptr<DrawnBlockSource> source);

    const QList<PlacedBlock> &all() const { return m_blocks; }
    /// The block that an offset is in or at the edge of.
    const PlacedBlock *at(qsizetype offset) const;
    /// Those that a range meets or touches.
    QList<PlacedBlock> within(TextRange range) const;
    /// Where a block stands now; nothing when it is gone.
    const PlacedBlock *find(const DrawnBlock &block) const;
    /// Whether the line is a further one of a block: it takes no room.
    bool isCovered(qsizetype lineStart) const;
    bool allowEdit(TextRange range, const QString &text) const;
    /// What of a range can go without a block coming to stand on a line with the text beside it.
    TextRange withoutLineEnds(TextRange range) const;
    /// Where a block's items stand in the container. Nowhere while it shows as text or is folded away.
    static std::optional<QRectF> frame(TextFlow &flow, const PlacedBlock &placed);
    /// The place for the caret that is nearest to a point: before, between or behind a block's items.
    static std::optional<qsizetype> stopAt(TextFlow &flow, const PlacedBlock &placed, QPointF point);

    struct Hit {
        PlacedBlock placed;
        qsizetype item = 0;
        QRectF rect; ///< Of the item, in the container.
    };
    std::optional<Hit> hit(TextFlow &flow, QPointF point) const;

    // For sources.
    /// What these lines are drawn as depends on something that has changed: a file came or went.
    void askAgain(TextRange range);
    /// They look otherwise: a thumbnail arrived.
    void redraw(const DrawnBlock &block);

    /// While what this answers exists, edits are typed. A single line that somebody types on stays text until the caret has left
    /// it, whatever it looks like by then.
    [[nodiscard]] QScopedValueRollback<bool> typing() { return QScopedValueRollback<bool>(m_isTyping, true); }

    // For the editor that owns them. Each answers the text that looks otherwise now.
    /// `edited`: the stretches that it changed; `changedLines`: what is read otherwise because of it.
    QList<TextRange> textEdited(const TextEdit &edit, const QList<TextRange> &edited, const QList<TextRange> &changedLines);
    QList<TextRange> selectionChanged(TextRange selection);

signals:
    void looksChanged(const QList<TextRange> &ranges);

private:
    /// The place in the list of the first one that ends there or behind.
    qsizetype indexFrom(qsizetype offset) const;
    QList<TextRange> renew(TextRange range);
    std::optional<PlacedBlock> ask(qsizetype line, const QList<PlacedBlock> &now) const;
    void followTyping(const TextEdit &edit);

    const TextStore &m_store;
    const DocumentStructure &m_structure;
    std::vector<std::unique_ptr<DrawnBlockSource>> m_sources;
    QList<PlacedBlock> m_blocks; ///< In order.
    bool m_isTyping = false;
    std::optional<qsizetype> m_typedLine; ///< Where it begins.
};
