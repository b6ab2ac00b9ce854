#pragma once

#include <QString>

/// The line without bold markers that enclose all of it. One that is bold in two places stays as it is.
QString withoutWholeLineBold(const QString &line);
