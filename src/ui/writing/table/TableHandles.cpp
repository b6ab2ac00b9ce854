/*
 * Places small buttons beside a table and passes on when they are pressed. The buttons are
 * children of the note and start hidden; `place` moves all three, then shows either the pair for
 * row and column or the single one for both, until `hide`. Positions are in the note's
 * coordinates, so `place` has to be called again whenever the cell or the table moves.
 */
#include "ui/writing/table/TableHandles.h"

#include "base/InterfaceText.h"
#include "ui/writing/OverlayButton.h"
#include "ui/theme/EditorColors.h"

#include <QPainter>

using namespace Qt::StringLiterals;

namespace {

constexpr int gap = 4; // to the table
constexpr QSize rowSize(16, 24);

/// Three dots along its longer side.
class Handle : public QAbstractButton {
public:
    Handle(QWidget *parent, QSize size, const QString &name)
        : QAbstractButton(parent)
    {
        resize(size);
        // A press leaves the keyboard focus where it is, in the open cell for instance.
        setFocusPolicy(Qt::NoFocus);
        setCursor(Qt::ArrowCursor);
        setToolTip(name);
        setAccessibleName(name);
        // Has the button repainted when the mouse enters or leaves, which `paintEvent` needs for
        // `isLit`.
        setAttribute(Qt::WA_Hover);
        // Hidden explicitly, or it would appear together with its parent.
        hide();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        const bool isLit = underMouse() || isDown();
        painter.setPen(QPen(EditorColors::rule(), 1));
        painter.setBrush(isLit ? EditorColors::codeBackground() : EditorColors::paper());
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 5, 5);
        painter.setPen(Qt::NoPen);
        painter.setBrush(isLit ? EditorColors::text() : EditorColors::secondaryText());
        // The dots follow the longer side: 16 by 24 stacks them, 24 by 16 puts them side by side.
        const bool isUpright = height() > width();
        for (const int place : {-5, 0, 5})
            painter.drawEllipse(QRectF(rect()).center() + (isUpright ? QPointF(0, place) : QPointF(place, 0)), 1.25, 1.25);
    }
};

} // namespace

// The note owns the buttons, so the pointers are good only as long as it lives.
TableHandles::TableHandles(QWidget &note)
    : m_row(new Handle(&note, rowSize, interfaceText(u"行の操作")))
    , m_column(new Handle(&note, rowSize.transposed(), interfaceText(u"列の操作")))
{
    auto *both = new OverlayButton(&note);
    both->resize(both->sizeHint());
    both->setSymbol(u"ellipsis"_s);
    m_both = both;
    m_both->setToolTip(interfaceText(u"表の行と列の操作"));
    m_both->setAccessibleName(m_both->toolTip());
    // `pressed` comes when the mouse button goes down, not on its release as `clicked` would.
    connect(m_row, &QAbstractButton::pressed, this, &TableHandles::rowPressed);
    connect(m_column, &QAbstractButton::pressed, this, &TableHandles::columnPressed);
    connect(m_both, &QAbstractButton::pressed, this, &TableHandles::bothPressed);
}

void TableHandles::place(const QRectF &cell, const QRectF &table, bool inOne)
{
    // A table that begins at 100 has its row handle at 100 - 4 - 16 = 80.
    m_row->move(qRound(table.left()) - gap - m_row->width(), qRound(cell.center().y() - m_row->height() / 2.0));
    m_column->move(qRound(cell.center().x() - m_column->width() / 2.0), qRound(table.top()) - gap - m_column->height());
    // Keeps the button 8 inside the note, even if it then covers the table: in a note 800 wide, a
    // button of 24 stands at 768 at most.
    const int rightmost = m_both->parentWidget()->width() - 8 - m_both->width();
    m_both->move(std::min(qRound(table.right()) + 8, rightmost), qRound(cell.center().y() - m_both->height() / 2.0));
    for (QAbstractButton *handle : {m_row, m_column, m_both}) {
        // True for `m_both` when one is wanted, and for the other two when not.
        handle->setVisible(inOne == (handle == m_both));
        handle->raise();
    }
}

void TableHandles::hide()
{
    for (QAbstractButton *handle : {m_row, m_column, m_both})
        handle->hide();
}
