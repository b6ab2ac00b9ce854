#pragma once

/// Keys that are held down come again and again.
namespace HeldKeys {

/// Whether the key that is being answered was pressed before and is only still held. Qt's own flag misses many under X11.
bool isRepeat();
/// Whether people go around with keys: the last thing that they pressed was one, not the mouse.
bool wereLast();

} // namespace HeldKeys
