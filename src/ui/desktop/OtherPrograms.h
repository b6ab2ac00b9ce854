#pragma once

#include <QString>

class QUrl;

/// Files and addresses in the programs that the desktop has for them.
///
/// Notes and files come from others, too: a click on what they hold must never start a program of theirs.
namespace OtherPrograms {

/// Whether opening the file would run it: a launcher, a script, a program. Its type tells, never its mode, which each file on a
/// USB stick may have.
bool isRunByOpening(const QString &file);
/// What would run is shown in the file manager instead.
void open(const QString &file);

/// A web page or a mail. Other schemes may make any program do anything: ask first.
bool isHarmless(const QUrl &address);
void open(const QUrl &address);

} // namespace OtherPrograms
