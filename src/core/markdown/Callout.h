#pragma once

#include <QString>

#include <optional>

enum class CalloutKind : quint8 { Note, Tip, Important, Warning, Caution };

/// The head of a callout: "[!", a name, "]", and perhaps a "+" or "-".
namespace Callout {

struct Marker {
    QString name;
    qsizetype length = 0;
    friend bool operator==(const Marker &, const Marker &) = default;
};

/// The marker that starts at `start` and ends before `end`.
std::optional<Marker> marker(QStringView text, qsizetype start, qsizetype end);
/// What a name stands for; nothing for a name of the user's own.
std::optional<CalloutKind> known(QStringView name);
/// The title of a callout that has none of its own.
QString title(CalloutKind kind);

} // namespace Callout
