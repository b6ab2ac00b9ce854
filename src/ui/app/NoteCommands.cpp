#include "ui/app/NoteCommands.h"

#include "core/session/DocumentSession.h"
#include "ui/app/NoteExporter.h"

using namespace Qt::StringLiterals;

const QHash<QString, NoteCommands::Run> &NoteCommands::all()
{
    const auto find = [](FindAction action) { return [action](DocumentSession &note) { note.editor().find(action); }; };
    static const QHash<QString, Run> commands{
        {u"toggleFoldAtCaret"_s, [](DocumentSession &note) { note.editor().toggleFoldAtCaret(); }},
        {u"foldAll"_s, [](DocumentSession &note) { note.editor().foldAll(); }},
        {u"unfoldAll"_s, [](DocumentSession &note) { note.editor().unfoldAll(); }},
        {u"find"_s, find(FindAction::Show)},
        {u"findNext"_s, find(FindAction::Next)},
        {u"findPrevious"_s, find(FindAction::Previous)},
        {u"findAndReplace"_s, find(FindAction::Replace)},
        {u"exportHTML"_s, NoteExporter::exportHtml},
        {u"exportPDF"_s, NoteExporter::exportPdf},
        {u"print"_s, NoteExporter::print},
    };
    return commands;
}
