#pragma once

#include "base/NextLook.h"
#include "base/SerialQueue.h"

#include <QJsonObject>
#include <QJsonValue>
#include <QObject>
#include <QSet>
#include <QStringList>
#include <QTimer>

#include <atomic>
#include <memory>

class Settings;

/// Keeps a dozen settings the same on all computers with a workspace: its file "settings.json" and this computer's settings
/// follow each other.
class SharedSettings : public QObject {
    Q_OBJECT
public:
    explicit SharedSettings(Settings &settings, QObject *parent = nullptr);
    ~SharedSettings() override;

    static const QStringList &keys();

    /// Takes over what the workspace's file says, or begins the file with what the user has set here. The answer: the settings
    /// that changed. From then on, changes go into this file. What names a folder is never taken along from another workspace.
    QSet<QString> load(const QString &root);
    /// The same with what `read` has answered.
    QSet<QString> load(const QString &root, const std::optional<QJsonValue> &file);
    /// What a workspace's file says, for any thread.
    static std::optional<QJsonValue> read(const QString &root);
    /// The same for the workspace that is loaded, in the background: another computer may have changed the file.
    void reload();
    /// Waits until the file has the last changes, or can't take them now.
    void finish();
    /// What it hasn't got yet is kept for the next start.
    void keepSafe();
    /// Writes what changed, in the background, without waiting for more.
    void saveChanges();

    /// The file's members after some settings changed; `stored`: those that the user has set here. Others stay.
    static QJsonObject merged(QJsonObject file, const QStringList &changed, const QJsonObject &stored);

private:
    void begin();
    QSet<QString> take(const std::optional<QJsonValue> &file);
    QJsonObject current() const;
    QJsonObject stored() const;
    /// The settings that the file has yet to get.
    QStringList unsaved() const;

    Settings &m_settings;
    QString m_root;
    QJsonObject m_known; ///< what the settings were when the file was last read or written
    QTimer m_delay;
    NextLook m_nextLook;
    int m_loads = 0; ///< answers about another workspace come too late
    int m_saves = 0;
    const std::shared_ptr<std::atomic<int>> m_written = std::make_shared<std::atomic<int>>(0); ///< the last of them that the file took
    bool m_isKept = false;
    SerialQueue m_queue{QStringLiteral("SharedSettings")};
};
