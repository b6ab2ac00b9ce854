#pragma once

class DocumentSession;

/// An open note as a file for others, and on paper. Each asks over the active window, and tells of what fails.
namespace NoteExporter {

void exportHtml(DocumentSession &note);
void exportPdf(DocumentSession &note);
void print(DocumentSession &note);
/// Waits until all that was asked for is laid out. Files are written before the program has gone.
void finish();

} // namespace NoteExporter
