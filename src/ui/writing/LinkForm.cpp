/*
 * Lets a person write a link's label and address in a small form over a text, and hands the result
 * out as Markdown. Both fields feed link(), which decides whether the apply button can be pressed
 * and gives the text that applied() carries. Cancelling, applying, Escape and a focus that moves
 * elsewhere in the window all end in close(). That hides the form and deletes it later, so a form
 * serves once and its pointer must not be kept after it.
 */
#include "ui/writing/LinkForm.h"

#include "base/InterfaceText.h"
#include "core/markdown/LinkEditing.h"
#include "core/markdown/WebAddress.h"
#include "ui/text/ComposedLetters.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/Palette.h"
#include "ui/writing/TabRound.h"

#include <QApplication>
#include <QFormLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>

#include <algorithm>

LinkForm::LinkForm(QWidget *window, const QString &label, const QString &address, const QString &original)
    : QWidget(window)
    , m_label(new QLineEdit)
    , m_address(new QLineEdit)
    , m_cancel(new QPushButton(interfaceText(u"キャンセル")))
    , m_apply(new QPushButton(interfaceText(u"適用")))
    , m_labelBefore(label)
    , m_addressBefore(address)
    , m_original(original)
{
    m_label->setValidator(new ComposedLetters(this));
    m_label->setText(label);
    m_label->setPlaceholderText(interfaceText(u"リンクの表示名"));
    m_address->setValidator(new ComposedLetters(this));
    m_address->setText(address);
    m_address->setPlaceholderText(QStringLiteral("https://"));
    auto *buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    buttons->addStretch();
    buttons->addWidget(m_cancel);
    buttons->addWidget(m_apply);
    auto *layout = new QFormLayout(this);
    layout->setContentsMargins(16, 16, 16, 16);
    layout->setSpacing(8);
    layout->addRow(interfaceText(u"表示名"), m_label);
    layout->addRow(interfaceText(u"リンク先"), m_address);
    layout->addRow(buttons);
    setFixedWidth(328);

    // The button asks link() itself, so it is enabled just when apply() would have something to
    // emit. The fields were filled before these connections were made, so the first state needs a
    // call of its own.
    const auto showState = [this] { m_apply->setEnabled(link().has_value()); };
    connect(m_label, &QLineEdit::textChanged, this, showState);
    connect(m_address, &QLineEdit::textChanged, this, showState);
    showState();
    connect(m_apply, &QPushButton::clicked, this, &LinkForm::apply);
    connect(m_cancel, &QPushButton::clicked, this, &LinkForm::close);
    // Who goes on elsewhere in the window is done with it; another window in front, such as an input method's, is no reason.
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) {
        if (now && now->window() == this->window() && !isAncestorOf(now))
            close();
    });
}

void LinkForm::showAt(const QRect &place)
{
    // The form's height decides below on which side of the place it stands, so its size has to be
    // settled first.
    adjustSize();
    constexpr int gap = 8;
    const int below = place.bottom() + gap;
    const bool fitsBelow = below + height() + gap <= parentWidget()->height();
    // In a window 600 wide, the left edge is at most 600 - 328 - 8 = 264, so a place at 400 gets
    // its form at 264. In a window narrower than 344 the left gap wins and the form sticks out on
    // the right.
    move(std::max(gap, std::min(place.left(), parentWidget()->width() - width() - gap)),
         fitsBelow ? below : std::max(gap, place.top() - gap - height()));
    show();
    raise();
    m_address->setFocus();
    m_address->selectAll();
}

void LinkForm::close()
{
    // Set before hide(): hiding moves the focus, and focusChanged can then call this method a
    // second time.
    if (std::exchange(m_isClosed, true))
        return;
    // Asked before hide(), which takes the focus away from the fields.
    const bool hadKeyboard = isAncestorOf(QApplication::focusWidget());
    hide();
    if (hadKeyboard)
        emit left();
    // Not deleted at once, since a click of one of its own buttons may still be running.
    deleteLater();
}

std::optional<QString> LinkForm::link() const
{
    const QString label = ComposedLetters::written(*m_label, m_labelBefore);
    const QString address = ComposedLetters::written(*m_address, m_addressBefore).trimmed();
    // What was there already may lead to a folder with such a name.
    return LinkEditing::linkMarkdown(label, address == m_addressBefore ? address : WebAddress::withScheme(address), m_original);
}

void LinkForm::apply()
{
    // Return comes here even while the button is disabled. Without a link the form then stays
    // open.
    if (const auto markdown = link()) {
        emit applied(*markdown);
        close();
    }
}

// Only keys that the focused field or button leaves unhandled arrive here.
void LinkForm::keyPressEvent(QKeyEvent *event)
{
    if (event->key() == Qt::Key_Escape)
        close();
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        apply();
}

/// Tab goes round in it: what was written would be lost elsewhere.
bool LinkForm::focusNextPrevChild(bool next)
{
    tabRound({m_label, m_address, m_cancel, m_apply}, next);
    return true;
}

// Accepted, so that a click between the fields doesn't go on to the widget under the form.
void LinkForm::mousePressEvent(QMouseEvent *event) { event->accept(); }

void LinkForm::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    ControlPainting::box(painter, rect(), 8, Palette::raised(), Palette::rule());
}
