#pragma once

/// What the X server knows of the clipboard. Under other window systems there is nothing to mend.
namespace X11Clipboard {

/// Whether others get what this program put there last. Qt believes that they do as soon as it has asked for the clipboard.
bool isOurs();
/// The server refuses whoever asks for the clipboard with a time that it hasn't reached, and Qt takes the latest time that any
/// event ever told it; some programs send wrong ones after a drag. Sets it right, once the next events have come in.
void correctTime();

} // namespace X11Clipboard
