#include "base/Symbols.h"

QString Symbols::glyph(QStringView)
{
    return {};
}
