#pragma once

#include <QString>

/// "3:07", or "1:02:09" from an hour on.
QString durationText(double seconds);
