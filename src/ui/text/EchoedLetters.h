#pragma once

/// Some input methods bring a text twice when a click ends the composing: it is kept where it was written, and comes once more where
/// people clicked, be it another note's name.
namespace EchoedLetters {

/// From now on no field of the program gets them.
void keepOut();

} // namespace EchoedLetters
