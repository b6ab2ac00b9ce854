/*
 * Hangs ten editing tools on the host's text surface, in one fixed order. Every tool is built
 * around the same host and moves into the surface as a unique_ptr, which then owns it.
 * DrawnBlockTool and FilePaste keep the host by reference, so it has to outlive them.
 */
#include "ui/editor/EditorTools.h"

#include "ui/editor/CalloutMenu.h"
#include "ui/editor/CaretCompletion.h"
#include "ui/editor/CodeBlockButtons.h"
#include "ui/editor/DrawnBlockTool.h"
#include "ui/editor/FilePaste.h"
#include "ui/editor/FootnoteTips.h"
#include "ui/editor/LineMarkClicks.h"
#include "ui/editor/LinkClicks.h"
#include "ui/editor/LinkCommands.h"
#include "ui/editor/LinkPaste.h"
#include "ui/text/TextSurface.h"

void addEditorTools(EditorHost &host)
{
    TextSurface &surface = host.surface();
    surface.addTool(std::make_unique<LineMarkClicks>(host));
    surface.addTool(std::make_unique<CaretCompletion>(host));
    surface.addTool(std::make_unique<DrawnBlockTool>(host));
    surface.addTool(std::make_unique<FilePaste>(host));
    surface.addTool(std::make_unique<CodeBlockButtons>(host));
    surface.addTool(std::make_unique<FootnoteTips>(host));
    surface.addTool(std::make_unique<LinkClicks>(host));
    surface.addTool(std::make_unique<LinkCommands>(host));
    surface.addTool(std::make_unique<LinkPaste>(host));
    surface.addTool(std::make_unique<CalloutMenu>(host));
}
