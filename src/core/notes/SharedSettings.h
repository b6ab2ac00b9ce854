#pragma once

#include <QHash>
#include <QJsonObject>
#include <QJsonValue>
#include <QObject>
#include <QSet>
#include <QStringList>
#include <QTimer>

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
    /// that changed. From then on, changes go into this file.
    QSet<QString> load(const QString &root);
    /// Writes what changed, without waiting for more.
    void saveChanges();

    /// The file's members after some settings changed; `stored`: those that the user has set here. Others stay.
    static QJsonObject merged(QJsonObject file, const QStringList &changed, const QJsonObject &stored);

private:
    QJsonObject current() const;
    QJsonObject stored() const;

    Settings &m_settings;
    QString m_root;
    QJsonObject m_known; ///< what the settings were when the file was last read or written
    QTimer m_delay;
};
