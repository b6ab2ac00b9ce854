/*
 * Creates the tools for one host and hands each over to the host's surface, which owns them from
 * then on. They all work on the same host, and only the tool for pasted files is also handed back
 * to the caller.
 */
#include "ui/writing/EditorTools.h"

#include "ui/writing/CalloutMenu.h"
#include "ui/writing/CaretCompletion.h"
#include "ui/writing/CodeBlockButtons.h"
#include "ui/writing/DrawnBlockTool.h"
#include "ui/writing/FilePaste.h"
#include "ui/writing/FootnoteTips.h"
#include "ui/writing/LineMarkClicks.h"
#include "ui/writing/LinkClicks.h"
#include "ui/writing/LinkCommands.h"
#include "ui/writing/LinkPaste.h"
#include "ui/writing/SpellingMenu.h"
#include "ui/text/TextSurface.h"

FilePaste &addEditorTools(EditorHost &host)
{
    TextSurface &surface = host.surface();
    surface.addTool(std::make_unique<LineMarkClicks>(host));
    surface.addTool(std::make_unique<CaretCompletion>(host));
    surface.addTool(std::make_unique<DrawnBlockTool>(host));
    auto files = std::make_unique<FilePaste>(host);
    // Taken before the pointer is moved away. The move changes the owner and not the object, so
    // the reference holds for as long as the surface keeps the tool.
    FilePaste &filePaste = *files;
    surface.addTool(std::move(files));
    surface.addTool(std::make_unique<CodeBlockButtons>(host));
    surface.addTool(std::make_unique<FootnoteTips>(host));
    surface.addTool(std::make_unique<LinkClicks>(host));
    surface.addTool(std::make_unique<LinkCommands>(host));
    // Works together with the file tool, which therefore has to exist by now.
    surface.addTool(std::make_unique<LinkPaste>(host, filePaste));
    surface.addTool(std::make_unique<CalloutMenu>(host));
    surface.addTool(std::make_unique<SpellingMenu>(host));
    return filePaste;
}
