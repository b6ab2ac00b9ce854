/*
 * Maps commands to functions that take the note they act on, so that a window only has to look one
 * up and pass its own note.
 */
#include "ui/app/NoteCommands.h"

#include "core/session/DocumentSession.h"
#include "ui/app/NoteExporter.h"

const QHash<Command, NoteCommands::Run> &NoteCommands::all()
{
    // Makes a function for each kind of search; the action is copied into it, as the parameter is
    // gone when it runs.
    const auto find = [](FindAction action) { return [action](DocumentSession &note) { note.editor().find(action); }; };
    static const QHash<Command, Run> commands{
        {Command::toggleFoldAtCaret, [](DocumentSession &note) { note.editor().toggleFoldAtCaret(); }},
        {Command::foldAll, [](DocumentSession &note) { note.editor().foldAll(); }},
        {Command::unfoldAll, [](DocumentSession &note) { note.editor().unfoldAll(); }},
        {Command::find, find(FindAction::Show)},
        {Command::findNext, find(FindAction::Next)},
        {Command::findPrevious, find(FindAction::Previous)},
        {Command::findAndReplace, find(FindAction::Replace)},
        {Command::exportHTML, NoteExporter::exportHtml},
        {Command::exportPDF, NoteExporter::exportPdf},
        {Command::print, NoteExporter::print},
    };
    return commands;
}
