#pragma once

#include <QJsonObject>
#include <QString>

#include <array>
#include <optional>

enum class SortKey { Title, Modified, Created };

namespace SortKeys {

/// In the order of menus.
inline constexpr std::array all{SortKey::Title, SortKey::Modified, SortKey::Created};
/// As stored: "title", "modified", "created".
QString name(SortKey key);
std::optional<SortKey> named(QStringView name);
/// As shown.
QString label(SortKey key);

} // namespace SortKeys

/// The order of the notes in one place.
struct ViewOptions {
    SortKey key = SortKey::Modified;
    bool ascending = false;
    QJsonValue unknown = QJsonValue::Undefined; ///< an order that only a later version knows: this one holds meanwhile

    QJsonValue toJson() const;
    /// Nothing when it isn't an order. Reads what older versions wrote, too.
    static std::optional<ViewOptions> fromJson(const QJsonValue &value);

    friend bool operator==(const ViewOptions &, const ViewOptions &) = default;
};
