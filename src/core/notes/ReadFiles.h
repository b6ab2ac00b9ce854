#pragma once

#include "core/notes/RecognisedLine.h"
#include "core/notes/Sqlite.h"

#include <QString>

#include <memory>
#include <optional>

/// What was read in pictures and PDFs, kept on the disk: each version of a file is read once, wherever it lies.
///
/// It only saves work: what it can't keep or has lost is read again. For one thread at a time.
class ReadFiles {
public:
    /// Names a version of a file.
    using Version = qint64;
    static std::optional<Version> version(const QString &file);

    explicit ReadFiles(const QString &file);
    ~ReadFiles();

    std::optional<QString> text(Version version);
    std::optional<QList<RecognisedLine>> lines(Version version);
    /// `lines` as `RecognisedLines::packed` has them.
    void keep(Version version, const QString &text, const QByteArray &lines);
    /// The file had the name `before`, and needn't be read again for that.
    void renamed(const QString &before, const QString &file);

private:
    static std::optional<Version> version(const QString &file, const QString &name);
    bool open(const QString &file);

    std::unique_ptr<Sqlite::Database> m_database; ///< none when the file can't be used
};
