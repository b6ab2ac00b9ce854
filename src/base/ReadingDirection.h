#pragma once

#include <QStringView>

#include <optional>

/// That of the first letter; nothing where there are only digits and signs.
std::optional<Qt::LayoutDirection> readingDirection(QStringView text);
