#include "ui/theme/Appearance.h"

#include "base/InterfaceText.h"
#include "base/AppSettings.h"
#include "ui/theme/DesktopLook.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

Appearance &Appearance::shared()
{
    static Appearance appearance;
    return appearance;
}

QString Appearance::label(AppearanceMode mode)
{
    switch (mode) {
    case AppearanceMode::Light: return interfaceText(u"ライト");
    case AppearanceMode::Dark: return interfaceText(u"ダーク");
    case AppearanceMode::System: break;
    }
    return interfaceText(u"自動");
}

QString Appearance::storedName(AppearanceMode mode)
{
    switch (mode) {
    case AppearanceMode::Light: return u"light"_s;
    case AppearanceMode::Dark: return u"dark"_s;
    case AppearanceMode::System: break;
    }
    return u"system"_s;
}

AppearanceMode Appearance::storedMode()
{
    const QString stored = AppSettings::appearance.value();
    for (AppearanceMode mode : allModes) {
        if (storedName(mode) == stored)
            return mode;
    }
    return AppearanceMode::System;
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
    const AppearanceMode mode = storedMode();
    setLook({mode == AppearanceMode::System ? m_desktop.dark : mode == AppearanceMode::Dark, m_desktop.moreContrast});
}

void Appearance::setLook(Look look)
{
    if (m_look.exchange(look) != look)
        emit changed();
}
