#include "base/RightOfWay.h"

#include <atomic>
#include <chrono>
#include <thread>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

/// A silent drive keeps people waiting for longer, and the others needn't stand still for it.
constexpr auto longest = 2s;

std::atomic<Clock::time_point> end = Clock::time_point();

} // namespace

RightOfWay::RightOfWay() { end = Clock::now() + longest; }
RightOfWay::~RightOfWay() { end = Clock::time_point(); }

void giveWay()
{
    while (Clock::now() < end.load())
        std::this_thread::sleep_for(1ms);
}
