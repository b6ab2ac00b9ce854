#pragma once

#include "ui/media/ShownFile.h"

#include <QHash>
#include <QTimer>

#include <future>
#include <optional>

/// The sizes of pictures that were measured before, in this run or an earlier one.
class SizeMemo {
public:
    explicit SizeMemo(const QString &file);
    /// Writes what isn't written yet.
    ~SizeMemo();

    /// Of any version, when nobody knows the present one yet.
    std::optional<QSizeF> size(const QString &file, const std::optional<ShownFile::Version> &version = {});
    /// Written a little later, together with others. Whether the file had another size before.
    bool remember(const QString &file, const ShownFile::Version &version, const QSizeF &size);

private:
    struct Entry {
        QSizeF size;
        double modified = 0; ///< seconds since 1970
        double bytes = 0;
    };
    using Entries = QHash<QString, Entry>;
    static Entries read(const QString &file);
    static void write(const QString &file, const Entries &entries);
    Entries &entries();

    const QString m_file;
    std::future<Entries> m_reading; ///< until the entries are needed
    Entries m_entries;
    std::future<void> m_writing;
    QTimer m_writeTimer;
};
