#pragma once

#include "core/notes/SidebarItem.h"

#include <optional>

/// What a place is called in the interface; empty without one.
QString placeTitle(const std::optional<SidebarItem> &place);
