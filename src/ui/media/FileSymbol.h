#pragma once

#include <QString>

/// The symbol for what a link's target is by its name: a picture (also without a name), a PDF, a film, a recording or
/// another file.
QString fileSymbol(const QString &target);
