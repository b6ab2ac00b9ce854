#pragma once

#include "core/notes/NoteSummary.h"

#include <QStringList>

#include <vector>

/// Finding a note by a few letters: what is asked for, and which notes answer it best.
namespace QuickOpen {

/// All terms are folded.
struct ParsedQuery {
    QStringList words;
    QStringList tags; ///< without "#"
    QStringList excludedWords;
    QStringList excludedTags;
    bool requiresTag = false; ///< "#" alone: any tag will do

    friend bool operator==(const ParsedQuery &, const ParsedQuery &) = default;
};
ParsedQuery parseQuery(const QString &query);

/// Notes to choose from, folded once for many queries. Those in the archive, the trash and among the templates are left out.
class Candidates {
public:
    explicit Candidates(const QList<NoteSummary> &notes);

    enum class Depth {
        Names, ///< titles and folders, at once
        Texts, ///< what the notes say, too: may wait until their texts are read
    };
    /// Best first: titles that begin with the first word, titles or files' names with all words, these with the folder, texts with
    /// all words in one line, other texts; in each the latest first.
    QList<NoteSummary> filter(const ParsedQuery &query, qsizetype limit, Depth depth) const;

private:
    struct Candidate {
        NoteSummary note;
        QString title;
        QString name; ///< the file's
        QString folder;
        QStringList tags;
    };
    static bool isAllowed(const Candidate &candidate, const ParsedQuery &query);
    static int tier(const Candidate &candidate, const ParsedQuery &query, Depth depth);

    std::vector<Candidate> m_candidates; ///< latest first
};

} // namespace QuickOpen
