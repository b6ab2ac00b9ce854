#pragma once

#include <QString>

class Application;

/// What the program's window shows at a moment, as a line on standard output.
namespace LiveReport {

/// The lists of notes, what is chosen in them, and who has the input.
void lists(Application &application, const QString &moment);
/// Where the note's first line stands.
void firstLine(Application &application, const QString &moment);
/// How wide the window and its columns are, and from where to where the buttons above the note reach.
void buttons(Application &application, const QString &moment);

} // namespace LiveReport
