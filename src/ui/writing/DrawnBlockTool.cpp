/*
 * Connects the drawn blocks with the caret, the clipboard, edits and layout. Caret commands and
 * pastes that don't concern a block are declined, so that others can handle them. After each
 * layout, blocks with widgets are told their new place, and those placed last time but missing now
 * are told that they have none.
 */
#include "ui/writing/DrawnBlockTool.h"

#include "ui/writing/BlockInsertion.h"
#include "ui/text/TextSurface.h"

#include <QMimeData>

using namespace Qt::StringLiterals;

bool DrawnBlockTool::performCommand(Command command)
{
    const bool forward = command == Command::moveRight || command == Command::moveForward;
    const TextRange selection = m_host.surface().selectedRange();
    if ((!forward && command != Command::moveLeft && command != Command::moveBackward) || !selection.isEmpty())
        return false;
    const PlacedBlock *placed = m_host.blocks().at(selection.location);
    // `enter` comes last because it may already change the block: before it, the caret must be at
    // the near end and the block must be drawn.
    return placed && selection.location == (forward ? placed->range.location : placed->range.end())
        && DrawnBlocks::frame(m_host.surface().flow(), *placed) && placed->block->enter(!forward);
}

std::optional<QString> DrawnBlockTool::pasted(const QMimeData &data, bool asPlainText)
{
    const TextRange selection = m_host.surface().selectedRange();
    if (asPlainText || !data.hasFormat(drawnBlockType) || m_host.isInCode(selection.location))
        return {};
    m_host.putIn([&] { m_host.apply(insertedBlock(m_host, m_host.surface().selectedRange(), data.text().trimmed())); });
    // The block is already in the text, so the paste counts as handled with nothing more to
    // insert.
    return QString();
}

bool DrawnBlockTool::allowsChange(TextRange range, const QString &text) const
{
    return m_host.blocks().allowEdit(range, text);
}

void DrawnBlockTool::laidOut()
{
    TextSurface &surface = m_host.surface();
    QList<std::shared_ptr<DrawnBlock>> before = std::exchange(m_withWidgets, {});
    // Goes through a copy of the list, so that a change to it during `place` doesn't disturb the
    // loop.
    for (const PlacedBlock &placed : QList(m_host.blocks().all())) {
        if (!placed.block->hasWidgets())
            continue;
        const auto frame = DrawnBlocks::frame(surface.flow(), placed);
        placed.block->place(surface, frame ? std::optional(frame->translated(surface.textOrigin())) : std::nullopt);
        m_withWidgets.append(placed.block);
        before.removeOne(placed.block);
    }
    for (const auto &gone : std::as_const(before))
        gone->place(surface, {});
}
