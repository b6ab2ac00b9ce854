#pragma once

#include "ui/writing/EditorStyle.h"
#include "ui/writing/DrawnBlock.h"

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
