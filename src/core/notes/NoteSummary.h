#pragma once

#include "base/FileDates.h"
#include "base/NameOrder.h"
#include "core/notes/AttachmentRef.h"
#include "core/notes/PackedText.h"
#include "core/notes/SearchableText.h"

#include <QStringList>

#include <memory>

/// What a note's file says about it: read once, then shared by all copies of its summary.
struct NoteFacts {
    qint64 id = 0;
    QString path;
    qsizetype below = 0;  ///< where the part of the path below the workspace begins; 0 for a note outside it
    QString folder;       ///< the relative path without the file's name; empty at the top
    QString title;
    PackedText snippet;   ///< at most 160 characters
    FileTime modified;
    FileTime created;
    FileDates::Stamp stamp; ///< of the file that was read; empty when that isn't known
    QStringList tags;     ///< as first written, without "#"
    QStringList tagKeys;  ///< the same in lower case
    QStringList linkKeys; ///< the notes it links to, each once (`WikiLinks::key`)
    std::optional<AttachmentRef> attachment; ///< the first one
    QStringList attachmentNames; ///< composed and in lower case
    int openTaskCount = 0;
    PackedText taskSnippet; ///< what is still to do; empty without open tasks
    NameOrder::Key titleOrder;
    KeptBytes names;      ///< folded: the file's name, and each tag with its "#", on lines of their own
    SearchableText texts;

    /// The path below the workspace; the whole path of a note outside it.
    QStringView relativePath() const { return QStringView(path).sliced(below); }

    /// Fills in what follows from the path.
    void place(const QString &file, const QString &root);
    /// Fills in what follows from title, tags and path.
    void derive();
};

/// One note as lists, counts and searches see it: `note->title`. A copy costs next to nothing.
class NoteSummary {
public:
    NoteSummary() = default;
    explicit NoteSummary(std::shared_ptr<const NoteFacts> facts) : m_facts(std::move(facts)) {}

    /// Reads a note's text. `root` is the workspace folder; without a creation date the modification date serves.
    /// Many notes read at once share `blocks`.
    static NoteSummary make(const QString &path, const QString &text, FileTime modified, std::optional<FileTime> created,
                            const QString &root, const FileDates::Stamp &stamp = {}, MemoryBlocks *blocks = nullptr);
    /// The same note, read from a file with this stamp.
    NoteSummary stamped(const FileDates::Stamp &stamp) const;

    const NoteFacts *operator->() const { return m_facts.get(); }
    const NoteFacts &facts() const { return *m_facts; }

    /// From now on a list shows this under the title, and highlights the folded terms.
    void show(const PackedText &snippet, const QStringList &terms = {});
    /// From now on the note stands for a hit of these terms.
    void showHits(const QStringList &terms);
    /// What a list shows under the title: the text around the first hit if there is one, else what was given, else the note's
    /// own snippet. Only rows that somebody sees need it, so a hit is looked for when it is first asked for.
    QString excerpt() const;
    QStringList hitTerms() const;

    /// Whether it has the tag or one nested below it. The key is in lower case.
    bool hasTag(const QString &key) const;
    /// Whether every folded term occurs, with or without the Markdown inside words, in the file's name or as a tag.
    bool matches(const QStringList &terms) const;
    /// Whether at least one folded term occurs. A tag has to be the whole one, or one that has others below it.
    bool matchesAny(const QStringList &terms) const;
    /// The text around the first hit outside the title, ready to be shown; nothing when only the title has one.
    std::optional<QString> hitSnippet(const QStringList &terms) const;

    /// Whether a list shows the same for both.
    friend bool operator==(const NoteSummary &left, const NoteSummary &right);

private:
    struct Shown;

    PackedText snippet() const;

    std::shared_ptr<const NoteFacts> m_facts;
    std::shared_ptr<Shown> m_shown; ///< instead of its own snippet
};
