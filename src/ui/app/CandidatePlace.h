#pragma once

/// IBus shows its candidates beside the word being converted also on enlarged screens: it counts pixels, and Qt tells it other units.
namespace CandidatePlace {

void correct();

} // namespace CandidatePlace
