#include "ui/theme/LetterWeight.h"

#include <ft2build.h>
#include FT_MODULE_H

/// Qt's own library of fonts, one for each thread. It lets others have it, but no header of it says so.
FT_Library qt_getFreetype();

/// Qt has the stems of Japanese faces thickened: on a dark ground, all text looks half bold then, and bold words don't stand out.
void LetterWeight::keepAsDesigned()
{
    const FT_Bool isOff = true;
    FT_Property_Set(qt_getFreetype(), "cff", "no-stem-darkening", &isOff);
}
