/*
 * Combines the desktop's look with the stored setting and announces a change only when the result
 * differs. Both sources lead through `update` to `setLook`; a forced look ends that path for good.
 */
#include "ui/theme/Appearance.h"

#include "base/AppSettings.h"
#include "ui/theme/DesktopLook.h"

#include <QCoreApplication>

Appearance &Appearance::shared()
{
    static Appearance appearance;
    return appearance;
}

void Appearance::start()
{
    auto *desktop = new DesktopLook(QCoreApplication::instance());
    m_desktop = desktop->look();
    connect(desktop, &DesktopLook::changed, this, [this, desktop] {
        m_desktop = desktop->look();
        update();
    });
    connect(&Settings::shared(), &Settings::changed, this, [this](const QString &key) {
        if (key == AppSettings::appearance.key)
            update();
    });
    update();
}

void Appearance::force(Look look)
{
    m_forced = true;
    setLook(look);
}

void Appearance::update()
{
    if (m_forced)
        return;
    const AppearanceMode mode = AppSettings::appearance.value();
    // Any choice but System overrides the desktop's darkness, never its contrast.
    setLook({mode == AppearanceMode::System ? m_desktop.dark : mode == AppearanceMode::Dark, m_desktop.moreContrast});
}

void Appearance::setLook(Look look)
{
    // Stored before the signal, so slots already read the new look.
    if (m_look.exchange(look) != look)
        emit changed();
}
