#pragma once

/// Keys that are held down come again and again.
namespace HeldKeys {

/// Whether the key that is being answered was pressed before and is only still held. Qt's own flag misses many under X11.
bool isRepeat();
/// Whether people go around with keys: the last thing that they pressed was one, not the mouse.
bool wereLast();
/// Whether people are in the middle of writing: a key that writes came less than a second ago.
bool isWriting();
/// Whether people have asked for something just now, with the mouse, a menu, a shortcut or Return: what comes at once is the answer.
bool haveJustAsked();

} // namespace HeldKeys
