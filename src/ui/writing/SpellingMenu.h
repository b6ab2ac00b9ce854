#pragma once

#include "ui/text/TextTool.h"
#include "ui/writing/EditorHost.h"

/// What the menu of a word offers that is marked as a mistake.
class SpellingMenu : public TextTool {
public:
    explicit SpellingMenu(EditorHost &host) : m_host(host) {}

    std::optional<TextRange> menuTarget(QPointF point) override;
    void addMenuItems(QMenu &menu, QPointF point) override;

private:
    std::optional<TextRange> markedWord(qsizetype offset) const;
    void correct(TextRange range, const QString &word, const QString &correction);

    EditorHost &m_host;
};
