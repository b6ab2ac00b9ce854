#pragma once

#include <QString>

/// The formats in force at the selection of a marked text ("‸"), as words: "heading2 bold".
QString formatNames(const QString &marked);
