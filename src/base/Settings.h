#pragma once

#include <QHash>
#include <QJsonObject>
#include <QJsonValue>
#include <QObject>
#include <QReadWriteLock>
#include <QTimer>

#include <future>
#include <optional>

/// The user's settings: a JSON file whose members are found by key, in three layers.
///
/// A value for this launch hides the stored one, and the stored one hides the registered default.
/// Reading is safe from every thread; changes are made on the main thread.
class Settings : public QObject {
    Q_OBJECT

public:
    /// The settings of the program, `settings.json` in its configuration folder.
    static Settings &shared();

    explicit Settings(const QString &file, QObject *parent = nullptr);
    ~Settings() override;

    /// The uppermost value of the asked type: a value of another type counts as absent. Nothing when no layer has one.
    std::optional<bool> boolean(const QString &key) const;
    std::optional<double> number(const QString &key) const;
    std::optional<QString> text(const QString &key) const;
    /// The uppermost value, whatever its type; undefined when there is none.
    QJsonValue value(const QString &key) const;
    /// What the user's file holds, without the other layers.
    QJsonValue storedValue(const QString &key) const;
    bool isStored(const QString &key) const { return !storedValue(key).isUndefined(); }

    /// Stored a moment later, together with other changes.
    void set(const QString &key, const QJsonValue &value);
    void remove(const QString &key) { set(key, QJsonValue::Undefined); }
    /// Defaults to fall back to; never stored. Later ones are added to earlier ones.
    void registerDefaults(const QJsonObject &defaults);
    /// Holds until the program ends; never stored. An undefined value takes it away.
    void setForLaunch(const QString &key, const QJsonValue &value);

    /// Writes what is pending now. False when that failed; the changes stay pending then.
    bool flush();

signals:
    /// The value that `value(key)` answers is another one now.
    void changed(const QString &key);

private:
    template <typename HasType> QJsonValue uppermost(const QString &key, HasType hasType) const;
    template <typename Change> void change(const QStringList &keys, Change change);
    /// The disk may take its time, which the main thread doesn't have.
    void writeInBackground();
    void finishWriting();
    /// What became of the changes that were to be written.
    struct Written {
        QHash<QString, QJsonValue> changes;
        std::optional<QJsonObject> members; ///< all that the file has now; nothing when it couldn't be written
    };
    static Written write(const QString &file, const QHash<QString, QJsonValue> &changes, const QJsonObject &stored);
    bool take(const Written &written);

    const QString m_file;
    mutable QReadWriteLock m_lock;
    QJsonObject m_launch;
    QJsonObject m_stored;
    QJsonObject m_defaults;
    /// What isn't in the file yet; undefined: to be removed there.
    QHash<QString, QJsonValue> m_pending;
    QTimer m_writeTimer;
    std::future<Written> m_writing; ///< valid while the file is written in the background
};
