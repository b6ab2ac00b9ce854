#pragma once

#include "base/NextLook.h"
#include "base/SerialQueue.h"
#include "core/notes/WaitingEntries.h"

#include <QList>
#include <QObject>

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

/// Something small that all computers with the workspace share through a file.
///
/// What the user changes holds at once; the file follows in the background, as soon as its drive takes it, were it after the next start.
/// What others wrote comes with `reload`, and with the next change.
template <typename Value>
class SharedValue {
public:
    using Change = std::function<void(Value &)>;
    struct File {
        QString name;
        /// Changes what the file has now, and answers that; nothing when it can't be read or written now. `fallback` serves for a broken one.
        std::function<std::optional<Value>(const QString &root, const Value &fallback, const Change &change)> update;
        /// For `WaitingEntries`.
        std::function<QJsonObject(const Value &)> entries;
        std::function<std::optional<Value>(const QJsonObject &)> fromEntries;
    };

    /// `owner` and `files` live longer than this. `changed` is called whenever the value is another one.
    SharedValue(QObject *owner, SerialQueue &files, File file, std::function<void()> changed)
        : m_owner(owner), m_files(files), m_file(std::move(file)), m_changed(std::move(changed))
    {
        m_nextLook.callOnTimeout([this] { reload(); });
    }

    const Value &get() const { return m_value; }

    /// Forgets the value and reads that of another workspace.
    void open(const QString &root)
    {
        m_root = root;
        ++m_changes;
        m_waiting.clear();
        m_nextLook.settled();
        set({});
        m_kept = WaitingEntries::left(m_file.name, root);
        if (!m_kept.isEmpty())
            change([left = m_kept, file = m_file](Value &value) {
                if (const auto changed = file.fromEntries(WaitingEntries::applied(left, file.entries(value))))
                    value = *changed;
            });
        else
            reload();
    }
    /// Brings the file what it hasn't got yet, too.
    void reload()
    {
        if (m_root.isEmpty())
            return;
        const auto work = [update = m_file.update, root = m_root, value = m_value, all = m_waiting, taken = m_taken, last = m_changes] {
            const QList<Waiting> waiting = notTaken(all, *taken);
            const auto now = update(root, waiting.isEmpty() ? value : waiting.first().before, [&waiting](Value &value) {
                for (const Waiting &next : waiting)
                    next.change(value);
            });
            if (now)
                *taken = last;
            return now;
        };
        m_files.async(work, m_owner, [this, changes = m_changes](const std::optional<Value> &value) {
            if (changes != m_changes)
                return;
            if (!value)
                return m_nextLook.refused();
            m_nextLook.settled();
            m_waiting.clear();
            keepSafe();
            set(*value);
        });
    }
    void change(const Change &change)
    {
        if (m_root.isEmpty())
            return;
        Value value = m_value;
        change(value);
        m_waiting.append({++m_changes, change, m_value});
        set(value);
        reload();
    }
    /// The program may end, or the workspace be left: what the file hasn't got yet is tried once more, and kept for the next start.
    void keepSafe()
    {
        const QList<Waiting> waiting = notTaken(m_waiting, *m_taken);
        if (waiting.isEmpty() && m_kept.isEmpty())
            return;
        QJsonObject before = m_file.entries(waiting.isEmpty() ? m_value : waiting.first().before);
        for (const QString &entry : waiting.isEmpty() ? QStringList() : m_kept.keys())
            before.insert(entry, QJsonValue::Null); // what was to go at the last start isn't in any value
        m_kept = WaitingEntries::between(before, m_file.entries(m_value));
        WaitingEntries::keep(m_kept, m_file.name, m_root);
        if (!m_kept.isEmpty())
            reload();
    }

private:
    struct Waiting {
        int number;
        Change change;
        Value before;
    };
    static QList<Waiting> notTaken(QList<Waiting> waiting, int taken)
    {
        waiting.removeIf([taken](const Waiting &change) { return change.number <= taken; });
        return waiting;
    }

    void set(const Value &value)
    {
        if (value == m_value)
            return;
        m_value = value;
        m_changed();
    }

    QObject *const m_owner;
    SerialQueue &m_files;
    const File m_file;
    const std::function<void()> m_changed;
    QString m_root;
    Value m_value;
    int m_changes = 0; ///< what was read before a change doesn't know of it
    QList<Waiting> m_waiting; ///< changes that the file may not have yet
    /// The number of the last change that it has.
    const std::shared_ptr<std::atomic<int>> m_taken = std::make_shared<std::atomic<int>>(0);
    QJsonObject m_kept; ///< for the next start
    NextLook m_nextLook;
};
