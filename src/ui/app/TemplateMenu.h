#pragma once

class QMenu;
class Workspace;

/// The items that make a note from a template, wherever they are offered.
namespace TemplateMenu {

void fill(QMenu &menu, Workspace &workspace);

} // namespace TemplateMenu
