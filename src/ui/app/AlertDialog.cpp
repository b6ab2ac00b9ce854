#include "ui/app/AlertDialog.h"

#include "ui/commands/HeldKeys.h"
#include "ui/text/ComposedLetters.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/SymbolIcon.h"
#include "ui/theme/WarningColor.h"

#include <QAccessibleWidget>
#include <QApplication>
#include <QEventLoop>
#include <QHBoxLayout>
#include <QHideEvent>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>
#include <QShortcut>
#include <QTimer>

#include <algorithm>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr int textWidth = 440;
/// Most names of files can be seen to their end.
constexpr int fieldWidth = 320;

/// The narrowest one in which the text takes no more lines: so none is left with two letters alone.
int evenWidth(const QString &text, const QFont &font)
{
    const QFontMetrics metrics(font);
    const auto place = [&](int width) { return metrics.boundingRect(QRect(0, 0, width, 10'000), Qt::TextWordWrap, text); };
    const auto fits = [&, most = place(textWidth).height()](int width) {
        const QRect needed = place(width);
        return needed.height() == most && needed.width() <= width; // a single word stands out, and takes no more lines
    };
    int width = textWidth;
    while (width > 8 && fits(width - 8))
        width -= 8;
    return width;
}

/// What notes say may be in it, and may be endless: so much fits on a screen, with the buttons below.
QLabel *paragraph(const QString &whole, const QFont &font, qsizetype most)
{
    const QString text = WholeSigns::composed(whole.size() > most ? whole.first(most) + u'…' : whole);
    auto *label = new QLabel(text);
    label->setTextFormat(Qt::PlainText); // names of notes are in it
    label->setFont(font);
    label->setWordWrap(true);
    label->setFixedWidth(evenWidth(text, font));
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    label->setFocusPolicy(Qt::NoFocus);
    return label;
}

class WarningSign : public QWidget {
public:
    WarningSign() { setFixedSize(32, 32); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        SymbolIcon::paint(painter, rect(), u"exclamationmark.triangle.fill"_s, warningColor());
    }
};

/// Screen readers say a message as soon as it is there, wherever the keyboard is.
QAccessibleInterface *accessibleMessage(const QString &, QObject *object)
{
    auto *dialog = qobject_cast<AlertDialog *>(object);
    return dialog && !dialog->isModal() ? new QAccessibleWidget(dialog, QAccessible::Notification) : nullptr;
}

QPointer<AlertDialog> shownQuestion, shownMessage;

/// The window below a question that is there now: that one goes before the next has its turn.
QWidget *lasting(QWidget *window)
{
    while (qobject_cast<AlertDialog *>(window))
        window = window->parentWidget();
    return window;
}

/// Shortcuts of the window below work in a tool. One without a window may be hidden by the desktop, and is in no list of windows.
Qt::WindowType typeFor(const Question &question, const QWidget *parent)
{
    return parent && question.buttons.size() == 1 ? Qt::Tool : Qt::Dialog;
}

QString wordsOf(const Question &question) { return question.message + u'\n' + question.detail; }

} // namespace

bool AlertDialog::isSaid(const Question &question)
{
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto said = std::ranges::find_if(windows, [words = wordsOf(question)](const QWidget *window) {
        const auto *dialog = qobject_cast<const AlertDialog *>(window);
        return dialog && dialog->m_isMessage && dialog->m_words == words;
    });
    if (said != windows.end() && HeldKeys::haveJustAsked())
        (*said)->activateWindow();
    return said != windows.end();
}

AlertDialog::AlertDialog(const Question &question, QWidget *parent)
    : QDialog(lasting(parent), Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowCloseButtonHint | typeFor(question, parent))
    , m_isMessage(question.buttons.size() == 1)
    , m_isAnswer(HeldKeys::haveJustAsked())
    , m_words(wordsOf(question))
    , m_onDismissal(question.onDismissal >= 0 ? question.onDismissal : int(question.buttons.size()) - 1)
    , m_answer(m_onDismissal)
    , m_texts(new QVBoxLayout)
{
    QAccessible::installFactory(accessibleMessage);
    setWindowTitle(u"Vantu"_s);
    setWindowModality(m_isMessage ? Qt::NonModal : Qt::WindowModal);

    m_texts->setSpacing(8);
    m_texts->addWidget(paragraph(question.message, Fonts::interface(14, QFont::DemiBold), 300));
    if (!question.detail.isEmpty())
        m_texts->addWidget(paragraph(question.detail, Fonts::interface(), 3000));
    m_texts->addStretch();

    auto *message = new QHBoxLayout;
    message->setSpacing(16);
    if (question.isWarning)
        message->addWidget(new WarningSign, 0, Qt::AlignTop);
    message->addLayout(m_texts);
    message->addStretch(); // long buttons widen the dialog, not the text

    // The leading button stands where the eye ends, at the right. Tab goes the way they are made.
    auto *buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    buttons->addStretch();
    for (int number = int(question.buttons.size()) - 1; number >= 0; --number) {
        auto *button = new QPushButton(question.buttons.at(number));
        button->installEventFilter(this);
        if (number == (question.destructive == 0 ? m_onDismissal : 0)) {
            button->setDefault(true);
            m_default = button;
        }
        connect(button, &QPushButton::clicked, this, [this, number] { choose(number); });
        buttons->addWidget(button);
    }

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 24, 24, 20);
    layout->setSpacing(24);
    layout->addLayout(message);
    layout->addLayout(buttons);
    layout->setSizeConstraint(QLayout::SetFixedSize);
}

QLineEdit *AlertDialog::addField(const QString &title, const QString &text)
{
    m_field = new QLineEdit;
    m_field->setValidator(new ComposedLetters(m_field));
    m_field->setText(text);
    m_field->setMinimumWidth(fieldWidth);
    m_field->setAccessibleName(title);
    m_field->setPlaceholderText(title);
    m_texts->addWidget(m_field);
    return m_field;
}

void AlertDialog::openInTurn()
{
    // Nobody has to read a message first to be asked something.
    if (AlertDialog *const before = shownQuestion || !m_isMessage ? shownQuestion : shownMessage)
        connect(before, &QDialog::finished, this, &AlertDialog::openInTurn, Qt::QueuedConnection);
    else if (parentWidget() && parentWidget()->isVisible() && !QApplication::activeWindow() && !std::exchange(m_hasWaited, true))
        openWithKeyboard();
    else if (m_isMessage && (QApplication::activePopupWidget() || HeldKeys::isWriting()))
        openLater(); // no menu is closed for it, and no word torn apart
    else if (m_isMessage)
        showMessage();
    else
        open();
}

/// By then, it is no answer to anything any more.
void AlertDialog::openLater()
{
    m_isAnswer = false;
    QTimer::singleShot(100ms, this, &AlertDialog::openInTurn);
}

/// When it comes late, the keyboard stays where it is. Escape closes the message from there, too.
void AlertDialog::showMessage()
{
    setAttribute(Qt::WA_ShowWithoutActivating, !m_isAnswer && (parentWidget() || QApplication::activeWindow()));
    if (parentWidget()) {
        auto *escape = new QShortcut(Qt::Key_Escape, parentWidget());
        connect(escape, &QShortcut::activated, this, &AlertDialog::reject);
        connect(this, &QDialog::finished, escape, &QObject::deleteLater);
    }
    show();
    if (m_isAnswer)
        activateWindow(); // some desktops wouldn't give a tool window the keyboard
}

/// The keyboard is on its way from a window that was closed, and would go past a question that is there too early. Or people are in
/// another program, and don't mind the moment.
void AlertDialog::openWithKeyboard()
{
    auto *wait = new QTimer(this);
    wait->setSingleShot(true);
    connect(wait, &QTimer::timeout, this, [this, wait] {
        wait->deleteLater();
        openInTurn();
    });
    connect(qApp, &QGuiApplication::focusWindowChanged, wait, [wait](const QWindow *window) {
        if (window)
            wait->start(0);
    });
    wait->start(1000);
}

int AlertDialog::ask()
{
    QEventLoop answered;
    connect(this, &QDialog::finished, &answered, &QEventLoop::quit);
    openInTurn();
    answered.exec();
    return m_answer;
}

void AlertDialog::hideEvent(QHideEvent *event)
{
    QPointer<AlertDialog> &shown = m_isMessage ? shownMessage : shownQuestion;
    if (shown == this && !event->spontaneous())
        shown = nullptr;
    QDialog::hideEvent(event);
}

void AlertDialog::showEvent(QShowEvent *event)
{
    (m_isMessage ? shownMessage : shownQuestion) = this;
    if (!event->spontaneous()) {
        if (m_isMessage)
            m_below = QApplication::focusWidget();
        if (!m_isAnswer)
            m_sinceKey.start();
        m_sinceSeen.invalidate();
    }
    giveFocus();
    QDialog::showEvent(event);
}

void AlertDialog::giveFocus()
{
    if (m_field)
        m_field->setFocus(Qt::TabFocusReason); // selects all
    else if (m_default)
        m_default->setFocus(Qt::OtherFocusReason);
}

void AlertDialog::paintEvent(QPaintEvent *event)
{
    if (!m_sinceSeen.isValid())
        m_sinceSeen.start();
    QDialog::paintEvent(event);
}

/// It may have come while somebody held Return down elsewhere, or below the second click of a double one.
bool AlertDialog::eventFilter(QObject *watched, QEvent *event)
{
    const bool isClick = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick;
    if (isClick && !m_isMessage && (!m_sinceSeen.isValid() || !m_sinceSeen.hasExpired(500))) {
        giveFocus(); // the button has got it, and Return would press that
        return true;
    }
    const bool isHeld = event->type() == QEvent::KeyPress && HeldKeys::isRepeat();
    if (!isHeld && event->type() == QEvent::KeyPress && m_below && isMeantForBelow(*static_cast<QKeyEvent *>(event))) {
        m_sinceKey.start();
        QCoreApplication::sendEvent(m_below, event);
        return true;
    }
    return isHeld || QDialog::eventFilter(watched, event);
}

/// Some desktops give the keyboard to every new window, and people go on without looking. Keys go where they would have gone; after a
/// pause, those that write nothing are for the message.
bool AlertDialog::isMeantForBelow(const QKeyEvent &key) const
{
    const bool writes = !key.text().isEmpty() && key.text().front().isPrint() && key.key() != Qt::Key_Space;
    return key.key() != Qt::Key_Escape && (writes || (m_sinceKey.isValid() && !m_sinceKey.hasExpired(1000)));
}

void AlertDialog::choose(int answer)
{
    m_answer = answer;
    accept();
}

void AlertDialog::reject()
{
    choose(m_onDismissal);
}
