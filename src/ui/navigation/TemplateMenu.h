#pragma once

#include <QString>

class QMenu;
class Workspace;

/// The items that make a note from a template, wherever they are offered.
namespace TemplateMenu {

void fill(QMenu &menu, Workspace &workspace);
/// Only one item for each template. The note is made in the folder, or where the list is without one.
void addTemplates(QMenu &menu, Workspace &workspace, const QString &folder = {});

} // namespace TemplateMenu
