#pragma once

#include <QDateTime>

#include <chrono>
#include <compare>

/// A file's date to the nanosecond, as the system tells it: dates are compared for equality, so none may be rounded.
struct FileTime {
    qint64 nanoseconds = 0; ///< since 1970, UTC

    QDateTime dateTime() const { return QDateTime::fromMSecsSinceEpoch(nanoseconds / 1'000'000); }
    static FileTime now() { return {std::chrono::nanoseconds(std::chrono::system_clock::now().time_since_epoch()).count()}; }
    static FileTime from(const QDateTime &date) { return {date.toMSecsSinceEpoch() * 1'000'000}; }

    friend constexpr auto operator<=>(FileTime, FileTime) = default;
};

Q_DECLARE_TYPEINFO(FileTime, Q_PRIMITIVE_TYPE);
