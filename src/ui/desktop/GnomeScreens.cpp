#include "ui/desktop/GnomeScreens.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>

using namespace Qt::StringLiterals;

QDBusMessage GnomeScreens::question()
{
    const QString service = u"org.gnome.Mutter.DisplayConfig"_s;
    return QDBusMessage::createMethodCall(service, u"/org/gnome/Mutter/DisplayConfig"_s, service, u"GetCurrentState"_s);
}

std::optional<GnomeScreens> GnomeScreens::ask()
{
    constexpr int patience = 500; // ms; the desktop answers in three
    // A connection of its own: the usual one needs a running application.
    const QString connection = u"screens"_s;
    const QDBusMessage answer = QDBusConnection::connectToBus(QDBusConnection::SessionBus, connection).call(question(), QDBus::Block, patience);
    QDBusConnection::disconnectFromBus(connection);
    return read(answer);
}

std::optional<GnomeScreens> GnomeScreens::read(const QDBusMessage &answer)
{
    const QVariantList parts = answer.arguments();
    if (parts.size() != 4) // a number, what is plugged in, the screens, and what holds for all of them
        return {};
    GnomeScreens all;
    const auto screens = parts[2].value<QDBusArgument>();
    for (screens.beginArray(); !screens.atEnd(); screens.endStructure()) {
        Screen screen;
        screens.beginStructure();
        screens >> screen.place.rx() >> screen.place.ry() >> screen.scale;
        all.screens.push_back(screen);
    }
    const auto common = qdbus_cast<QVariantMap>(parts[3]);
    constexpr int pixels = 2;
    all.inPixels = common.value(u"layout-mode"_s).toInt() == pixels;
    all.x11Scale = qMax(1, common.value(u"legacy-ui-scaling-factor"_s).toInt());
    return all;
}
