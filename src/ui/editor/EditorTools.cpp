#include "ui/editor/EditorTools.h"

#include "ui/editor/DrawnBlockTool.h"
#include "ui/text/TextSurface.h"

void addEditorTools(EditorHost &host)
{
    TextSurface &surface = host.surface();
    surface.addTool(std::make_unique<DrawnBlockTool>(host));
}
