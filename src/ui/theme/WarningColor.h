#pragma once

#include "ui/theme/Appearance.h"

#include <QColor>

/// For what threatens a text, and nothing else.
inline QColor warningColor()
{
    return Appearance::shared().look().dark ? QColor(0xff, 0x7b, 0x72) : QColor(0xb3, 0x26, 0x1e);
}
