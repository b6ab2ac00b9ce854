/*
 * Links Qt's text input to the Wayland text-input protocol, so that the desktop's input method can
 * compose in the program's fields. What Qt reports becomes requests that take effect with a
 * commit, which `tell` counts. What the desktop sends is gathered in `m_next` and applied at
 * `done`, as one event for the focus object. Both sides may act at the same time, so answers are
 * compared with the count to drop those from before a composition was ended here.
 */
#include "ui/commands/WaylandTyping.h"

#include "ui/commands/WaylandDesktop.h"

#include <QGuiApplication>
#include <QInputMethodEvent>
#include <QTextCharFormat>
#include <QWindow>
#include <qpa/qplatforminputcontextfactory_p.h>
#include <qpa/qplatforminputcontextplugin_p.h>
#include <qpa/qwindowsysteminterface.h>

#include "text-input-unstable-v3.h"

#include <utility>

using namespace Qt::StringLiterals;

namespace {

WaylandTyping &typing(void *data) { return *static_cast<WaylandTyping *>(data); }

// The order is that of the protocol's events, as the struct is filled by position.
constexpr zwp_text_input_v3_listener listener{
    [](void *data, zwp_text_input_v3 *, wl_surface *) { typing(data).enter(); },
    [](void *data, zwp_text_input_v3 *, wl_surface *) { typing(data).leave(); },
    [](void *data, zwp_text_input_v3 *, const char *text, int32_t begin, int32_t end) { typing(data).compose(text, begin, end); },
    [](void *data, zwp_text_input_v3 *, const char *text) { typing(data).insert(text); },
    [](void *, zwp_text_input_v3 *, uint32_t, uint32_t) {}, // only asked of those who tell what stands around the caret
    [](void *data, zwp_text_input_v3 *, uint32_t answered) { typing(data).done(answered); },
};

} // namespace

WaylandTyping::WaylandTyping()
{
    m_isForgotten.setSingleShot(true);
    // An empty composition is often followed at once by a new one; this short wait keeps the text
    // from vanishing in between.
    m_isForgotten.setInterval(10);
    connect(&m_isForgotten, &QTimer::timeout, this, &WaylandTyping::forget);
}

// What the program says

void WaylandTyping::setFocusObject(QObject *)
{
    // Tried at each change of focus until the object is there, so the listener is added only once.
    if (!m_talk && (m_talk = WaylandDesktop::textInput()))
        zwp_text_input_v3_add_listener(m_talk, &listener, this);
    follow();
}

void WaylandTyping::update(Qt::InputMethodQueries queries)
{
    if (queries & Qt::ImEnabled)
        follow();
    if (m_isOn && (queries & Qt::ImCursorRectangle))
        tellCaret();
}

/// Composes where text can be typed, and nowhere else.
void WaylandTyping::follow()
{
    const bool isWanted = m_talk && m_isEntered && QGuiApplication::focusObject() && inputMethodAccepted();
    if (isWanted == m_isOn)
        return;
    m_isOn = isWanted;
    if (!m_isOn) {
        zwp_text_input_v3_disable(m_talk);
        return tell();
    }
    zwp_text_input_v3_enable(m_talk);
    // Enabling resets what the desktop knows of the caret, so it must be told even if it hasn't
    // moved.
    m_caret = {};
    tellCaret();
}

void WaylandTyping::tellCaret()
{
    const QWindow *const window = QGuiApplication::focusWindow();
    const QRect caret = QGuiApplication::inputMethod()->cursorRectangle().toAlignedRect();
    if (!window || caret == m_caret)
        return;
    m_caret = caret;
    const QMargins frame = window->frameMargins(); // which Qt draws itself
    // The desktop counts from the corner of the surface, frame included: a caret at x 10 with a
    // left frame of 4 is told as 14.
    zwp_text_input_v3_set_cursor_rectangle(m_talk, caret.x() + frame.left(), caret.y() + frame.top(), caret.width(), caret.height());
    tell();
}

void WaylandTyping::tell()
{
    zwp_text_input_v3_commit(m_talk);
    // `done` brings back the number of commits that the desktop had seen, so this must grow with
    // each one.
    ++m_told;
}

void WaylandTyping::reset()
{
    if (!m_composed.isEmpty())
        stopComposing();
}

void WaylandTyping::commit()
{
    if (m_composed.isEmpty())
        return;
    // Copied first, because `stopComposing` empties `m_composed`.
    const QString composed = m_composed;
    stopComposing();
    send({{}, composed});
}

void WaylandTyping::invokeAction(QInputMethod::Action action, int)
{
    if (action == QInputMethod::Click)
        commit();
}

bool WaylandTyping::filterEvent(const QEvent *)
{
    if (m_isForgotten.isActive())
        forget();
    return false; // what the desktop doesn't want itself
}

void WaylandTyping::stopComposing()
{
    m_isForgotten.stop();
    // Kept because the desktop may insert the same text itself when it is disabled; `done` then
    // leaves it out.
    m_isInserted = std::exchange(m_composed, {});
    m_next = {};
    if (!m_isOn)
        return;
    zwp_text_input_v3_disable(m_talk);
    tell();
    // If seven commits were told before, this one is the eighth, and answers numbered up to 7 are
    // out of date. `follow` may then enable again with a further commit.
    m_stopped = m_told;
    m_isOn = false;
    follow();
}

// What the desktop says

void WaylandTyping::enter()
{
    m_isEntered = true;
    m_isOn = false;
    follow();
}

void WaylandTyping::leave()
{
    // Before `commit`, or the `follow` at its end would enable the input again.
    m_isEntered = false;
    commit();
    m_isOn = false; // it listens to nothing more
    m_isInserted.clear();
}

void WaylandTyping::compose(const char *text, int begin, int)
{
    m_next.composed = QString::fromUtf8(text);
    // The desktop counts bytes of UTF-8, Qt counts UTF-16 units: with "äb" and `begin` 2 the caret
    // is at 1.
    m_next.caret = int(QString::fromUtf8(text, begin).size());
}

void WaylandTyping::done(uint32_t answered)
{
    Change change = std::exchange(m_next, {});
    if (!m_isInserted.isEmpty()) {
        if (answered < m_stopped) // it has yet to hear of that
            return;
        // Only the first answer that is recent enough is compared: the same text has already been
        // inserted and would appear twice.
        if (std::exchange(m_isInserted, {}) == change.inserted)
            change.inserted.clear();
    }
    if (change.composed == m_composed && change.caret == m_caretThere && change.inserted.isEmpty())
        return;
    // The composition has ended without a text. It is cleared only when the timer runs out, or
    // before the next event that Qt passes to `filterEvent`.
    if (change.composed.isEmpty() && change.inserted.isEmpty())
        return m_composed.isEmpty() ? void() : m_isForgotten.start();
    m_isForgotten.stop();
    // They must reach the field first, or the letters would come out of order.
    QWindowSystemInterface::flushWindowSystemEvents(); // keys that were pressed before
    m_composed = change.composed;
    m_caretThere = change.caret;
    send(change);
}

void WaylandTyping::forget()
{
    QWindowSystemInterface::flushWindowSystemEvents(); // a click
    // The click may have committed the text already; then nothing is left to clear, and no event
    // is sent.
    if (!std::exchange(m_composed, {}).isEmpty())
        send({});
}

// An empty change is meaningful: it removes the composed text from the field.
void WaylandTyping::send(const Change &change)
{
    QObject *const receiver = QGuiApplication::focusObject();
    if (!receiver)
        return;
    QList<QInputMethodEvent::Attribute> attributes;
    if (!change.composed.isEmpty()) {
        QTextCharFormat underlined;
        underlined.setUnderlineStyle(QTextCharFormat::SingleUnderline);
        // The length 1 makes the caret visible; with 0 Qt would hide it.
        attributes = {{QInputMethodEvent::TextFormat, 0, int(change.composed.size()), underlined}, {QInputMethodEvent::Cursor, change.caret, 1}};
    }
    QInputMethodEvent event(change.composed, attributes);
    event.setCommitString(change.inserted);
    QGuiApplication::sendEvent(receiver, &event);
}

/// Qt asks for it by the name in QT_IM_MODULE.
class WaylandTypingPlugin : public QPlatformInputContextPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID "org.qt-project.Qt.QPlatformInputContextFactoryInterface.5.1" FILE "WaylandTyping.json")

public:
    QPlatformInputContext *create(const QString &, const QStringList &) override
    {
        return WaylandDesktop::isHere() ? new WaylandTyping : QPlatformInputContextFactory::create(u"ibus"_s);
    }
};

#include "WaylandTyping.moc"
