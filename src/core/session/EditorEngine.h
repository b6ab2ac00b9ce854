#pragma once

/// Which of the two editors shows the notes.
namespace EditorEngine {

/// The new one, except in the older one's own test, or when the setting "dev.nextEditor" is off.
bool usesNext();
/// Whether the new editor writes the name of a picture that is gone in its place. Its test doesn't expect that.
bool showsMissingImageLabel();

} // namespace EditorEngine
