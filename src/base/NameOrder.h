#pragma once

#include "base/KeptBytes.h"

#include <QStringView>

#include <compare>

/// The order in which people expect names: numbers by value, and case and width count only where names are equal otherwise.
/// Safe from every thread.
namespace NameOrder {

/// Below 0, 0 or above 0.
int compare(QStringView left, QStringView right);
inline bool isBefore(QStringView left, QStringView right) { return compare(left, right) < 0; }

/// Made once for each name, sorts long lists many times faster than `compare`.
class Key {
public:
    Key() = default;
    explicit Key(QStringView name);

    friend bool operator==(const Key &, const Key &) = default;
    friend std::strong_ordering operator<=>(const Key &left, const Key &right)
    {
        return left.m_bytes.view().compare(right.m_bytes.view()) <=> 0;
    }

private:
    KeptBytes m_bytes;
};

} // namespace NameOrder
