#pragma once

#include <QList>

#include <vector>

/// Finds where the letters of a Japanese line stand: the engine only knows about where, up to a letter away.
namespace LetterPlaces {

/// Along the line, in pixels.
struct Letter {
    double start = 0, end = 0;
    bool isWide = true; ///< as most Japanese letters, which are all equally wide
    bool isAfterSpace = false;
};

/// `ink` says for each pixel along the line how much of its height is written on, from 0 to 1. `height` is that of the letters.
void fit(QList<Letter> &letters, const std::vector<float> &ink, double height);

} // namespace LetterPlaces
