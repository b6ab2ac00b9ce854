#include "ui/note-editor/RuleBlock.h"

#include "ui/writing/LineDrawing.h"

#include <QPainter>

namespace {

class RuleBlock : public DrawnBlock {
public:
    explicit RuleBlock(const EditorStyle &style)
        : m_style(style)
    {
    }
    QSizeF itemSize(qsizetype, qreal width) const override { return {width, 1}; }
    void setSpacing(ParagraphStyle &paragraph) const override { paragraph.spaceAfter = 8; }
    bool opensAtCaret() const override { return true; }
    void paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const override
    {
        const QRectF rule(0, layout.lines().first().bounds.center().y(), layout.containerWidth(), 1);
        painter.fillRect(LineDrawing::placedOnPixels(painter, rule.translated(origin)), m_style.rule);
    }

private:
    const EditorStyle &m_style;
};

} // namespace

std::shared_ptr<DrawnBlock> RuleSource::block(const DocumentStructure &structure, LineSpan lines, QStringView,
                                              const std::shared_ptr<DrawnBlock> &before)
{
    if (structure.lines[lines.first].kind.type != StructureLineKind::Rule)
        return {};
    return before ? before : std::make_shared<RuleBlock>(m_style);
}
