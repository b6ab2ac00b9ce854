#pragma once

#include <array>
#include <cstddef>

/// Looks at many units of a text at once, as processors can where nothing branches: a long text is gone through in a moment.
namespace ManyUnits {

inline constexpr size_t count = 16;

/// All bits or none.
constexpr char16_t isSame(char16_t one, char16_t other) { return char16_t(-char16_t(one == other)); }

/// The lowest bit stands for the first place, and so on. `test` answers all bits or none for each of them, without branches.
template <typename Test>
char16_t bitsWhere(Test test)
{
    constexpr auto bits = [] {
        std::array<char16_t, count> bits{};
        for (size_t i = 0; i < count; ++i)
            bits[i] = char16_t(1U << i);
        return bits;
    }();
    char16_t found = 0;
    for (size_t i = 0; i < count; ++i)
        found |= char16_t(test(i) & bits[i]);
    return found;
}

} // namespace ManyUnits
