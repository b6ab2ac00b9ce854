#pragma once

#include <QString>

#include <functional>

/// The mail program that the user has chosen for the desktop.
namespace MailProgram {

/// Whether the desktop can be asked for one.
bool canBeAsked();
/// Begins a message with a copy of a file, which must stay where it is. `failed` is called when nothing came of it.
void compose(const QString &file, std::function<void()> failed);

} // namespace MailProgram
