#pragma once

#include "base/FileMover.h"
#include "core/workspace/SharedValue.h"

#include <QSet>
#include <QStringList>

/// The pinned notes of the workspace, by their path below its folder.
class Pins : public QObject {
    Q_OBJECT
public:
    explicit Pins(SerialQueue &files, QObject *parent = nullptr);

    const QSet<QString> &all() const { return m_pins.get(); }
    bool contains(const QString &note) const;
    /// The pinned notes among items that have moved, where they were, composed.
    QStringList within(const QList<FileMover::Moved> &moves) const;
    /// Notes outside the workspace can't be pinned.
    void set(const QStringList &notes, bool pinned);
    /// Notes and folders have moved: their pins go with them, and away with what has no new place.
    void move(const QList<FileMover::Moved> &items);

    void open(const QString &root);
    void reload() { m_pins.reload(); }
    /// What a drive hasn't taken yet is kept for the next start.
    void keepSafe() { m_pins.keepSafe(); }

signals:
    void changed();

private:
    /// Nothing for what lies outside the workspace.
    std::optional<QString> key(const QString &path) const;

    QString m_root;
    SharedValue<QSet<QString>> m_pins;
};
