#include "ui/theme/DesktopLook.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QGuiApplication>
#include <QPalette>
#include <QStyle>
#include <QStyleFactory>
#include <QWindow>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

const QString service = u"org.freedesktop.portal.Desktop"_s;
const QString path = u"/org/freedesktop/portal/desktop"_s;
const QString interface = u"org.freedesktop.portal.Settings"_s;
const QString group = u"org.freedesktop.appearance"_s;

/// A running portal answers at once; one that must be started first would hold up the window.
constexpr int patience = 100; // ms

/// `Read` wraps its answer in a variant more than once.
QVariant unwrapped(QVariant value)
{
    while (value.canConvert<QDBusVariant>())
        value = value.value<QDBusVariant>().variant();
    return value;
}

bool isDark(const QPalette &palette) { return palette.color(QPalette::Window).lightness() < palette.color(QPalette::WindowText).lightness(); }

/// Qt tells nobody but windows that the desktop has another theme. This one never shows.
class ThemeListener : public QWindow {
public:
    explicit ThemeListener(std::function<void()> changed) : m_changed(std::move(changed)) {}

protected:
    bool event(QEvent *event) override
    {
        if (event->type() == QEvent::ThemeChange)
            m_changed();
        return QWindow::event(event);
    }

private:
    const std::function<void()> m_changed;
};

} // namespace

DesktopLook::DesktopLook(QObject *parent) : QObject(parent)
{
    // Read now: the program's own palette takes its place later.
    m_paletteIsDark = isDark(QGuiApplication::palette());
    m_themeListener = std::make_unique<ThemeListener>([this] {
        const Look before = look();
        m_paletteIsDark = isDark(std::unique_ptr<QStyle>(QStyleFactory::create(u"Fusion"_s))->standardPalette());
        if (look() != before)
            emit changed();
    });

    QDBusConnection bus = QDBusConnection::sessionBus();
    if (!bus.isConnected())
        return;
    // The whole message: a slot with the types of its arguments is refused now and then, when the bus's own thread hasn't
    // registered them yet.
    bus.connect(service, path, interface, u"SettingChanged"_s, this, SLOT(settingChanged(QDBusMessage)));
    ask(u"color-scheme"_s);
    ask(u"contrast"_s);
}

DesktopLook::~DesktopLook() = default;

Look DesktopLook::look() const
{
    return {m_scheme == 0 ? m_paletteIsDark : m_scheme == 1, m_moreContrast};
}

void DesktopLook::ask(const QString &name)
{
    QDBusMessage question = QDBusMessage::createMethodCall(service, path, interface, u"Read"_s);
    question << group << name;
    QDBusConnection bus = QDBusConnection::sessionBus();
    const QDBusMessage answer = bus.call(question, QDBus::Block, patience);
    if (answer.type() == QDBusMessage::ReplyMessage && !answer.arguments().isEmpty()) {
        take(name, answer.arguments().first());
        return;
    }
    // Too slow, or no portal or no such setting, which the second answer says without holding up anything.
    auto *watcher = new QDBusPendingCallWatcher(bus.asyncCall(question), this);
    connect(watcher, &QDBusPendingCallWatcher::finished, this, [this, name, watcher] {
        watcher->deleteLater();
        const QDBusPendingReply<QDBusVariant> reply = *watcher;
        if (reply.isValid())
            take(name, QVariant::fromValue(reply.value()));
    });
}

void DesktopLook::settingChanged(const QDBusMessage &notice)
{
    const QVariantList arguments = notice.arguments(); // group, name, value
    if (arguments.size() == 3 && arguments[0] == group)
        take(arguments[1].toString(), arguments[2]);
}

void DesktopLook::take(const QString &name, const QVariant &value)
{
    const Look before = look();
    if (name == "color-scheme"_L1)
        m_scheme = unwrapped(value).toUInt();
    else if (name == "contrast"_L1)
        m_moreContrast = unwrapped(value).toUInt() == 1;
    if (look() != before)
        emit changed();
}
