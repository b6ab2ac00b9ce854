#pragma once

#include "ui/navigation/SidebarBranch.h"

#include <QRect>

class QPainter;

/// How the rows of the sidebar look.
namespace SidebarRowPainter {

/// All rows have the same height.
inline constexpr int height = 28;

struct Look {
    int depth = 0; ///< how many rows, headers apart, it lies below
    bool hasChildren = false;
    bool isOpen = false;
    bool selected = false;
    bool emphasised = false; ///< the keyboard is there
    bool marked = false;     ///< it has its menu open
};

void paint(QPainter &painter, const QRect &rect, const SidebarRow &row, const Look &look);

/// Where a click opens or closes the row.
QRect toggler(const QRect &rect, const SidebarRow &row, int depth);
/// Where a new title is typed over the old one.
QRect nameField(const QRect &rect, const SidebarRow &row, int depth);
/// Whether the title is cut short.
bool isElided(const QRect &rect, const SidebarRow &row, int depth);

} // namespace SidebarRowPainter
