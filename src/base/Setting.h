#pragma once

#include "base/Choices.h"
#include "base/Settings.h"

#include <QJsonArray>
#include <QStringList>

#include <type_traits>

/// Whose choice a setting is.
enum class SettingScope {
    Computer,  ///< each computer's own
    Workspace, ///< the same on all computers with the workspace
};

/// A setting as the files know it.
struct SettingEntry {
    QString key;
    QJsonValue standard;
    SettingScope scope;

    /// Every setting of the program, in the order of their definition.
    static QList<SettingEntry> &all();
};

/// One of the program's settings: a bool, a number, a text, texts, a list or one of the `choices` under a key of its own. All are
/// defined in `AppSettings`.
template <typename Value>
class Setting {
public:
    Setting(const QString &key, const Value &standard, SettingScope scope = SettingScope::Computer)
        : key(key)
        , standard(standard)
    {
        SettingEntry::all().append({key, json(standard), scope});
    }

    const QString key;
    const Value standard; ///< holds until somebody chooses, and in place of what makes no sense

    Value value() const
    {
        const Settings &settings = Settings::shared();
        if constexpr (std::is_same_v<Value, bool>)
            return settings.boolean(key).value_or(standard);
        else if constexpr (std::is_same_v<Value, double>)
            return settings.number(key).value_or(standard);
        else if constexpr (std::is_same_v<Value, QString>)
            return settings.text(key).value_or(standard);
        else if constexpr (std::is_same_v<Value, QStringList>)
            return settings.value(key).toVariant().toStringList();
        else if constexpr (std::is_enum_v<Value>)
            return Choices::named<Value>(settings.text(key).value_or(QString())).value_or(standard);
        else if constexpr (isOptional)
            return Choices::named<typename Value::value_type>(settings.text(key).value_or(QString()));
        else
            return settings.value(key).toArray();
    }
    void set(const Value &value) const { Settings::shared().set(key, json(value)); }
    /// Holds until the program ends, whatever is stored.
    void setForLaunch(const Value &value) const { Settings::shared().setForLaunch(key, json(value)); }
    /// The standard holds again.
    void reset() const { Settings::shared().remove(key); }
    /// Whether the user chose it, be it the standard.
    bool isStored() const { return Settings::shared().isStored(key); }

private:
    /// Whether there may be no choice at all.
    static constexpr bool isOptional = requires(Value value) { value.has_value(); };

    static QJsonValue json(const Value &value)
    {
        if constexpr (std::is_same_v<Value, QStringList>)
            return QJsonArray::fromStringList(value);
        else if constexpr (std::is_enum_v<Value>)
            return Choices::of(value).stored.toString();
        else if constexpr (isOptional)
            return value ? Choices::of(*value).stored.toString() : QString();
        else
            return value;
    }
};
