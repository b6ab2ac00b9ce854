#pragma once

#include <QHash>
#include <QSet>
#include <QString>
#include <QStringList>

#include <optional>

class NoteSummary;

/// A hit in what text recognition read in a note's pictures and PDFs.
struct RecognisedHit {
    bool isPdf = false;
    QString excerpt; ///< as it was read
};

/// The words in pictures and PDFs, by the files' names: so notes name them. A copy costs next to nothing, and any thread may ask
/// its own. All terms are folded (`SearchText`).
class RecognisedTexts {
public:
    /// Takes the place of what was known of this file. The slow part of it may be done before, on another thread.
    struct Text {
        Text() = default;
        explicit Text(const QString &recognised);
        QString recognised;
        QString folded; ///< without the blanks between Japanese characters
    };
    void insert(const QString &path, const Text &text);
    void remove(const QString &path);
    /// Nowhere, if `to` is empty.
    void move(const QString &from, const QString &to);

    /// Whether the term, however short, stands in a file of this name.
    bool contains(const QString &name, const QString &term) const;
    /// Whether at least one term does. Those of a single character don't count: recognition finds them everywhere.
    bool matches(const QString &name, const QStringList &terms) const;
    /// The keys (`AttachmentFile::key`) of those names for which that holds.
    QSet<QString> matchingNames(const QStringList &terms, const QStringList &among) const;
    /// When each term stands in the note or in one of its files, and not all in the note alone.
    std::optional<RecognisedHit> match(const NoteSummary &note, const QStringList &terms) const;

private:
    struct File {
        QString path;
        Text text;
    };
    const File *find(const QString &key, const QString &term) const;

    QHash<QString, QList<File>> m_files; ///< by key
};
