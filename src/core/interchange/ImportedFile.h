#pragma once

#include <QByteArray>
#include <QString>

#include <optional>

/// A file that comes inside something else: a note of another program, or copied text.
struct ImportedFile {
    QString key; ///< what the text of a note calls it: the MD5 sum of its bytes
    QByteArray data;
    QString mimeType;
    QString name; ///< may be empty

    static QString keyOf(const QByteArray &data);
    /// What an address holds itself: "data:image/png;base64,…"
    static std::optional<ImportedFile> embedded(const QString &address);

    /// Of its name, or else of its type.
    QString extension() const;
};
