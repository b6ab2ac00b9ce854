/*
 * Finds notes for what is typed into quick open. `parseQuery` splits the text into wanted and
 * excluded words and tags; `Candidates` folds names and tags once, in advance, and sorts the notes
 * newest first. `filter` then walks them in that order and puts each hit into the list of its
 * tier, 0 being the best. The lists are joined at the end, so tier comes before age, and age
 * decides within a tier.
 */
#include "core/workspace/QuickOpen.h"

#include "core/notes/HitLine.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SearchText.h"
#include "core/workspace/LibraryContents.h"

#include <QRegularExpression>

#include <algorithm>
#include <array>

using namespace Qt::StringLiterals;

namespace QuickOpen {
namespace {

constexpr int scatteredTier = 4; ///< all words are somewhere in the text, but in no line together
constexpr int noTier = 5;

bool isNumberSign(QStringView text) { return text.startsWith(u'#') || text.startsWith(u'＃'); }

bool holdsAll(const QString &text, const QStringList &words)
{
    // Words match anywhere, also inside longer ones. An empty list is held by any text.
    return std::all_of(words.begin(), words.end(), [&](const QString &word) { return text.contains(word); });
}

} // namespace

ParsedQuery parseQuery(const QString &query)
{
    static const QRegularExpression spaces(u"[ \\x{3000}]"_s);
    ParsedQuery parsed;
    // Composed first, so that an accent typed as a separate character equals the single one. The
    // ideographic space separates like the plain one.
    const QStringList pieces = query.normalized(QString::NormalizationForm_C).split(spaces, Qt::SkipEmptyParts);
    for (const QString &piece : pieces) {
        const bool excludes = piece.startsWith(u'-');
        QStringView rest = QStringView(piece).sliced(excludes ? 1 : 0);
        const bool isTag = isNumberSign(rest);
        if (isTag)
            rest = rest.sliced(1);
        const QString term = SearchText::fold(rest);
        // "plan -#work #" gives the word "plan", the excluded tag "work" and, from the lone sign,
        // `requiresTag`. A lone "-" or "-#" adds nothing.
        if (!term.isEmpty())
            (excludes ? isTag ? parsed.excludedTags : parsed.excludedWords : isTag ? parsed.tags : parsed.words).append(term);
        else if (isTag && !excludes)
            parsed.requiresTag = true;
    }
    return parsed;
}

Candidates::Candidates(const QList<NoteSummary> &notes)
{
    m_candidates.reserve(size_t(notes.size()));
    for (const NoteSummary &note : notes) {
        if (LibraryContents::hides(note))
            continue;
        QStringList tags;
        for (const QString &key : note->tagKeys)
            tags.append(SearchText::fold(key));
        // Folded in the same way as the query's terms, or plain comparison would miss hits.
        m_candidates.push_back({note, SearchText::fold(note->title), SearchText::fold(NotePaths::baseName(note->path)), SearchText::fold(note->folder), tags});
    }
    std::sort(m_candidates.begin(), m_candidates.end(), [](const Candidate &left, const Candidate &right) {
        if (left.note->modified != right.note->modified)
            return left.note->modified > right.note->modified;
        // Notes of the same time need a fixed order, or equal queries could list them differently.
        return left.note->path.toUtf8() < right.note->path.toUtf8();
    });
}

bool Candidates::isAllowed(const Candidate &candidate, const ParsedQuery &query)
{
    const QStringList &tags = candidate.tags;
    if (query.requiresTag && tags.isEmpty())
        return false;
    const auto hasTag = [&tags](const QString &term) {
        // A wanted tag matches from its beginning, so that hits appear while it is still being
        // typed: "wo" finds "work".
        return std::any_of(tags.begin(), tags.end(), [&](const QString &tag) { return tag.startsWith(term); });
    };
    const auto isBelow = [&tags](const QString &term) {
        // Exclusion is stricter: "work" drops "work" and "work/plan", but not "workshop".
        return std::any_of(tags.begin(), tags.end(), [&](const QString &tag) { return tag == term || tag.startsWith(term + u'/'); });
    };
    return std::all_of(query.tags.begin(), query.tags.end(), hasTag)
        && std::none_of(query.excludedTags.begin(), query.excludedTags.end(), isBelow)
        && std::none_of(query.excludedWords.begin(), query.excludedWords.end(), [&](const QString &word) { return candidate.folder.contains(word); })
        && (query.excludedWords.isEmpty() || !candidate.note.matchesAny(query.excludedWords));
}

int Candidates::tier(const Candidate &candidate, const ParsedQuery &query, Depth depth)
{
    // Without words each note is equally good, leaving the order to age. It also guards `first()`
    // below, which needs a word.
    if (query.words.isEmpty())
        return 0;
    if (holdsAll(candidate.title, query.words))
        return candidate.title.startsWith(query.words.first()) ? 0 : 1;
    if (holdsAll(candidate.name, query.words))
        return 1;
    // The words may be spread over the three here. The spaces between keep a word from matching
    // across a seam.
    if (holdsAll(candidate.folder + u' ' + candidate.title + u' ' + candidate.name, query.words))
        return 2;
    if (depth != Depth::Texts || !candidate.note.matches(query.words))
        return noTier;
    // A single word can't be scattered, which saves looking for a common line.
    return query.words.size() == 1 || HitLine::withAll(candidate.note->texts.content().search(), 0, query.words) ? 3 : scatteredTier;
}

QList<NoteSummary> Candidates::filter(const ParsedQuery &query, qsizetype limit, Depth depth) const
{
    std::array<QList<NoteSummary>, noTier> found;
    qsizetype taken = 0; // by notes that no other one drives out
    for (const Candidate &candidate : m_candidates) {
        // Later notes are older, so none could get ahead of a full best tier.
        if (found[0].size() >= limit)
            break;
        // Texts take the longest to look through: not for notes that would have no place any more.
        const int tier = Candidates::tier(candidate, query, taken >= limit ? Depth::Names : depth);
        // Tags and exclusions come last, as they may have to look through the text too.
        if (tier == noTier || found[size_t(tier)].size() >= limit || !isAllowed(candidate, query))
            continue;
        found[size_t(tier)].append(candidate.note);
        // Scattered hits don't count, because an older note with all words in one line would still
        // go before them. With a limit of 2 and two scattered hits, texts are still searched;
        // after two hits in tiers 0 to 3, only names can improve the result.
        taken += tier < scatteredTier;
    }
    const QList<NoteSummary> all = found[0] + found[1] + found[2] + found[3] + found[4];
    return all.first(std::min(limit, all.size()));
}

} // namespace QuickOpen
