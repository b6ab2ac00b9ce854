/*
 * Drives a whole editor without showing it, by sending it commands, typed text and mouse events.
 * Keys go to the open table cell while that has the input, else to the note. Clicks are first
 * worked out in the coordinates of the text flow, then moved to those of the view, and at last
 * sent to the widget under that point. What a check asks for and the editor can't do is thrown as
 * `Missing`, so a misspelled step doesn't pass for one that did nothing.
 */
#include "diagnostics/EditorProbe.h"

#include "base/AppSettings.h"
#include "base/InterfaceText.h"
#include "diagnostics/SelfTest.h"

#include <QAbstractScrollArea>
#include <QApplication>
#include <QMimeData>
#include <QMouseEvent>

namespace {

// The setting has to be made before the controller is built, so this runs in the constructor's
// initializer list. The setup keeps references into the probe: `sources`, `requests` and the
// counter are declared before the editor and already exist then. As they are passed by address, a
// check can still fill them later.
NoteEditorSetup setup(const QString &text, SyntaxReveal::Mode symbols, const QString &folder, bool hasTitleLine, int &changes, const EditorProbe &probe)
{
    AppSettings::markdownSymbols.setForLaunch(symbols);
    return {.text = text,
            .folder = folder,
            .hasTitleLine = hasTitleLine,
            .titlePlaceholder = interfaceText(u"無題のメモ"),
            .events = {.textChanged = [&changes] { ++changes; }},
            .sources = &probe.sources,
            .requests = &probe.requests};
}

} // namespace

EditorProbe::EditorProbe(const QString &text, TextRange selection, SyntaxReveal::Mode symbols, const QString &folder, bool hasTitleLine,
                         EditorController::Manner manner)
    : m_editor(setup(text, symbols, folder, hasTitleLine, m_changes, *this), manner)
{
    QAbstractScrollArea *area = m_editor.editorScrollView();
    // With this attribute show() makes the widget visible to Qt without a window appearing on the
    // screen.
    area->setAttribute(Qt::WA_DontShowOnScreen);
    area->resize(760, 900);
    area->show();
    view().takeInput();
    view().setSelectedRange(selection);
}

void EditorProbe::perform(const QString &command)
{
    const std::optional<Command> known = CommandTable::named(command);
    if (!known || !Commands::send(*known, &input()))
        throw SelfTest::Missing(QStringLiteral("The editor doesn't take the command ") + command);
}

void EditorProbe::type(const QString &text) { input().type(text); }

TextSurface &EditorProbe::input()
{
    TextSurface *cell = m_editor.tables().cellText();
    return cell && cell->hasInput() ? *cell : view();
}

void EditorProbe::paste(const QString &text)
{
    QMimeData data;
    data.setText(text);
    input().readSelection(data);
}

void EditorProbe::clickCell(const QString &cell)
{
    // "1,2" is row 1, column 2.
    const TableGrid::Cell place{cell.section(u',', 0, 0).toInt(), cell.section(u',', 1).toInt()};
    for (const PlacedBlock &placed : context().blocks.all()) {
        // Blocks that aren't tables give null here. A table without that cell is passed over, and
        // the next one is tried.
        auto *table = dynamic_cast<DrawnTable *>(placed.block.get());
        const auto frame = DrawnBlocks::frame(view().flow(), placed);
        if (table && frame && table->grid().contains(place)) {
            const QRectF cell = table->grid().rect(place);
            // Four short of the cell's right edge, at half its height, so the click falls behind a
            // text that doesn't fill the cell.
            return clickAt(frame->topLeft() + view().textOrigin() + QPointF(cell.right() - 4, cell.center().y()));
        }
    }
    throw SelfTest::Missing(QStringLiteral("No table with a cell ") + cell);
}

QPointF EditorProbe::middleOf(qsizetype offset)
{
    // Halfway between the carets on both sides of the character: 100 and 112 give 106.
    const QRectF left = view().flow().caretRect({offset}), right = view().flow().caretRect({offset + 1, true});
    return QPointF((left.x() + right.x()) / 2, left.center().y()) + view().textOrigin();
}

void EditorProbe::click(qsizetype offset) { clickAt(middleOf(offset)); }

Qt::CursorShape EditorProbe::pointerOver(qsizetype offset)
{
    const QPointF point = middleOf(offset);
    QMouseEvent move(QEvent::MouseMove, point, view().mapToGlobal(point), Qt::NoButton, Qt::NoButton, {});
    QApplication::sendEvent(&view(), &move);
    return view().cursor().shape();
}

// A child widget at that point gets the click instead of the view, with the place in its own
// coordinates. Press and release are both sent, and no button is held any more at the release.
void EditorProbe::clickAt(QPointF point)
{
    QWidget *child = view().childAt(point.toPoint());
    QWidget *target = child ? child : &view();
    const QPointF place = target->mapFrom(&view(), point);
    for (const QEvent::Type type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
        const Qt::MouseButtons held = type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton;
        QMouseEvent event(type, place, target->mapToGlobal(place), Qt::LeftButton, held, {});
        event.setTimestamp(m_clickTime);
        QApplication::sendEvent(target, &event);
    }
    // Ten seconds on the events' own clock, far more than a double click allows, so checks needn't
    // wait between clicks.
    m_clickTime += 10'000; // the next one is no double click
}

void EditorProbe::toggleFold(const QString &heading)
{
    // The first occurrence in the whole text counts, so the string has to be one that doesn't
    // stand before the heading.
    const qsizetype line = text().indexOf(heading);
    if (line < 0)
        throw SelfTest::Missing(QStringLiteral("No heading ") + heading);
    m_editor.toggleFoldAtLine(line);
}

QList<TextRange> EditorProbe::foldedText() const
{
    QList<TextRange> folded;
    for (qsizetype at = 0; at < context().store.length(); ++at) {
        if (const auto hidden = context().folds.hiddenRange(at)) {
            folded.append(*hidden);
            // Going on from the range's end keeps one fold from being added again for each place
            // in it.
            at = hidden->end();
        }
    }
    return folded;
}

QMap<qsizetype, qreal> EditorProbe::lineTops()
{
    QMap<qsizetype, qreal> tops;
    // Lines not laid out yet would have no frame to visit.
    view().flow().ensureAll();
    view().flow().visitFrames([&tops](TextRange line, qreal top, qreal) { tops[line.location] = top; });
    return tops;
}
