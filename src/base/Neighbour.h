#pragma once

#include <algorithm>

/// What to select when elements of a list go: the one after the last of them, else the nearest before; null when none is left,
/// or none goes.
template <typename List, typename Goes>
const typename List::value_type *neighbourOf(const List &list, Goes goes)
{
    const auto last = std::find_if(list.rbegin(), list.rend(), goes);
    if (last == list.rend())
        return nullptr;
    if (last != list.rbegin())
        return &*std::prev(last);
    const auto before = std::find_if_not(last, list.rend(), goes);
    return before == list.rend() ? nullptr : &*before;
}
