#pragma once

#include "core/markdown/EditResult.h"
#include "ui/commands/CommandTable.h"

#include <QList>

/// Tab and Shift+Tab, and Alt with up and down, are each other's opposite: given one after the other, they leave the text as it was,
/// though the second by itself might do something else.
class OppositeStep {
public:
    /// A command has changed a text and its selection, which `now` are others. `opposite`: the one that takes it back.
    void remember(Command opposite, QStringView before, TextRange selection, QStringView now, TextRange selectionNow);
    /// The edit that takes back what the opposite command did just before; nothing where something else happened in between.
    std::optional<EditResult> back(Command command, TextRange selection, QStringView text);

private:
    struct Step {
        Command opposite{};
        TextReplacement edit;
        QString changed; ///< what `edit` replaces
        qsizetype length = 0; ///< of the text
        TextRange selection;
        TextRange selectionBefore;
    };
    QList<Step> m_steps; ///< the last one last
};
