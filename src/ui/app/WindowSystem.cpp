#include "ui/app/WindowSystem.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>

#include <cmath>
#include <set>

using namespace Qt::StringLiterals;

namespace {

constexpr int patience = 500; // ms; the desktop answers in three

/// Whether X11 programs are sharp, and as large as all others, on every screen.
bool hasOneWholeScale()
{
    const QString connection = u"screens"_s, service = u"org.gnome.Mutter.DisplayConfig"_s;
    const QDBusMessage question = QDBusMessage::createMethodCall(service, u"/org/gnome/Mutter/DisplayConfig"_s, service, u"GetCurrentState"_s);
    const QVariantList answer = QDBusConnection::connectToBus(QDBusConnection::SessionBus, connection).call(question, QDBus::Block, patience).arguments();
    QDBusConnection::disconnectFromBus(connection);
    if (answer.size() != 4) // a number, what is plugged in, the screens, and what holds for all of them
        return false;
    std::set<double> scales;
    const auto screens = answer[2].value<QDBusArgument>();
    for (screens.beginArray(); !screens.atEnd(); screens.endStructure()) {
        int x = 0, y = 0;
        double scale = 1;
        screens.beginStructure();
        screens >> x >> y >> scale;
        scales.insert(scale);
    }
    constexpr int inPixels = 2; // else X11 programs are drawn small, and enlarged
    const bool isSharp = qdbus_cast<QVariantMap>(answer[3]).value(u"layout-mode"_s).toInt() == inPixels;
    return scales.size() == 1 && (*scales.begin() == 1 || (isSharp && *scales.begin() == std::floor(*scales.begin())));
}

} // namespace

bool WindowSystem::isX11Better()
{
    return qgetenv("XDG_CURRENT_DESKTOP").split(':').contains("GNOME") && !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY")
        && !qEnvironmentVariableIsEmpty("DISPLAY") && hasOneWholeScale();
}
