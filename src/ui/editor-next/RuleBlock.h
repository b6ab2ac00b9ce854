#pragma once

#include "ui/editor/EditorStyle.h"
#include "ui/editor/DrawnBlock.h"

/// A horizontal rule: one thing as wide as the text.
class RuleSource : public DrawnBlockSource {
public:
    explicit RuleSource(const EditorStyle &style)
        : m_style(style)
    {
    }
    std::shared_ptr<DrawnBlock> block(const DocumentStructure &structure, LineSpan lines, QStringView text,
                                      const std::shared_ptr<DrawnBlock> &before) override;

private:
    const EditorStyle &m_style;
};
