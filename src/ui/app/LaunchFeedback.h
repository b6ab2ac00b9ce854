#pragma once

#include <QByteArray>

/// The busy pointer that a desktop shows while a program starts. Qt ends it with the first window.
namespace LaunchFeedback {

/// For a start that opens no window: another process has taken over. `launch`: what the desktop called it, as DESKTOP_STARTUP_ID said
/// before Qt took that for itself.
void endWithoutWindow(const QByteArray &launch);

} // namespace LaunchFeedback
