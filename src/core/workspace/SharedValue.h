#pragma once

#include "base/SerialQueue.h"

#include <QObject>

#include <functional>
#include <optional>

/// Something small that all computers with the workspace share through a file.
///
/// What the user changes holds at once; the file follows in the background. What others wrote comes with `reload`, and with
/// the next change.
template <typename Value>
class SharedValue {
public:
    using Change = std::function<void(Value &)>;
    struct File {
        /// Nothing when it can't be read now.
        std::function<std::optional<Value>(const QString &root)> load;
        /// Changes what the file has now, and answers that. `fallback` serves while it can't be read.
        std::function<Value(const QString &root, const Value &fallback, const Change &change)> update;
    };

    /// `owner` and `files` live longer than this. `changed` is called whenever the value is another one.
    SharedValue(QObject *owner, SerialQueue &files, File file, std::function<void()> changed)
        : m_owner(owner), m_files(files), m_file(std::move(file)), m_changed(std::move(changed)) {}

    const Value &get() const { return m_value; }

    /// Forgets the value and reads that of another workspace.
    void open(const QString &root)
    {
        m_root = root;
        ++m_changes;
        set({});
        reload();
    }
    void reload()
    {
        if (m_root.isEmpty())
            return;
        m_files.async([load = m_file.load, root = m_root] { return load(root); }, m_owner,
                      [this, changes = m_changes](const std::optional<Value> &value) {
                          if (value && changes == m_changes)
                              set(*value);
                      });
    }
    void change(const Change &change)
    {
        if (m_root.isEmpty())
            return;
        const Value before = m_value;
        Value value = m_value;
        change(value);
        ++m_changes;
        set(value);
        m_files.async([update = m_file.update, root = m_root, before, change] { return update(root, before, change); }, m_owner,
                      [this, changes = m_changes](const Value &value) {
                          if (changes == m_changes)
                              set(value);
                      });
    }

private:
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
};
