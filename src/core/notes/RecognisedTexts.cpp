/*
 * Finds terms in recognised texts and makes the excerpt to show for them. Texts are filed under a
 * key made from the last part of the path, so files of the same name in different folders share a
 * list. Terms are looked up in the folded text, while excerpts are cut from the text as it was
 * read. `match` joins this with the note's own text.
 */
#include "core/notes/RecognisedTexts.h"

#include "base/Characters.h"
#include "base/Trim.h"
#include "core/notes/AttachmentFile.h"
#include "core/notes/NoteSummary.h"
#include "core/notes/SearchHits.h"
#include "core/notes/SearchText.h"

#include <QRegularExpression>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype shortestTerm = 2;
/// What an excerpt shows around the hit, and without one.
constexpr qsizetype before = 16, behind = 40, withoutHit = 72;

// Without a slash, lastIndexOf gives -1, and the whole path is taken.
QString keyOf(const QString &path) { return AttachmentFile::key(path.sliced(path.lastIndexOf(u'/') + 1)); }

QString excerpt(const QString &term, const QString &text)
{
    // The term was found in the folded text, which lacks some blanks, so a plain search here can
    // miss it. The compact search comes next, and failing that, the beginning of the text is
    // shown.
    auto hit = SearchText::firstRange({term}, text, 0);
    if (!hit) {
        const QList<TextRange> apart = SearchText::compactRanges({term}, text, 0, 1);
        if (apart.isEmpty())
            return text.first(std::min(withoutHit, text.size())).replace(u'\n', u' ');
        hit = apart.first();
    }
    const auto whole = [&text](qsizetype at) { return at <= 0 ? 0 : at >= text.size() ? text.size() : Characters::range(text, at).location; };
    // A hit of 3 units at 100 shows 84 to 143. The end is counted from the start, so a hit at 5
    // shows 0 to 59 and the passage isn't shorter for standing near the beginning.
    const qsizetype start = whole(hit->location - before);
    QString passage = text.sliced(start, whole(start + before + hit->length + behind) - start).replace(u'\n', u' ');
    static const QRegularExpression blanks(u"[ \t]{2,}"_s);
    passage.replace(blanks, u" "_s);
    return (start > 0 ? u"…"_s : QString()) + Trim::blanks(passage).toString();
}

} // namespace

// A term has no blanks, so what stands in the text also stands in the text without some of its blanks.
RecognisedTexts::Text::Text(const QString &text) : recognised(text), folded(SearchText::compactJapanese(SearchText::fold(text))) {}

void RecognisedTexts::insert(const QString &path, const Text &text)
{
    // Keeps one entry for each path. It comes before the check, so an empty text also clears what
    // was known.
    remove(path);
    if (!text.folded.isEmpty())
        m_files[keyOf(path)].append({path, text});
}

void RecognisedTexts::remove(const QString &path)
{
    const auto files = m_files.find(keyOf(path));
    if (files == m_files.end())
        return;
    files->removeIf([&path](const File &file) { return file.path == path; });
    // No empty lists stay behind, so `match` can tell from `m_files` alone that there is nothing
    // to search.
    if (files->isEmpty())
        m_files.erase(files);
}

void RecognisedTexts::move(const QString &from, const QString &to)
{
    // A copy of the list, since `file` points into it and is still needed after `remove` has
    // changed the hash.
    const QList<File> files = m_files.value(keyOf(from));
    const auto file = std::ranges::find(files, from, &File::path);
    if (file == files.end())
        return;
    remove(from);
    if (!to.isEmpty())
        insert(to, file->text);
}

const RecognisedTexts::File *RecognisedTexts::find(const QString &key, const QString &term) const
{
    const auto files = m_files.constFind(key);
    if (files == m_files.cend())
        return nullptr;
    // The pointer leads into `m_files` and holds only until that changes.
    const auto found = std::ranges::find_if(*files, [&term](const File &file) { return file.text.folded.contains(term); });
    return found == files->cend() ? nullptr : &*found;
}

bool RecognisedTexts::contains(const QString &name, const QString &term) const { return find(AttachmentFile::key(name), term); }

bool RecognisedTexts::matches(const QString &name, const QStringList &terms) const
{
    return std::ranges::any_of(terms, [&](const QString &term) { return term.size() >= shortestTerm && contains(name, term); });
}

QSet<QString> RecognisedTexts::matchingNames(const QStringList &terms, const QStringList &among) const
{
    QSet<QString> names;
    for (const QString &name : among) {
        if (matches(name, terms))
            names.insert(AttachmentFile::key(name));
    }
    return names;
}

std::optional<RecognisedHit> RecognisedTexts::match(const NoteSummary &note, const QStringList &terms) const
{
    // Attachment names are used as keys just as they are, unlike in `contains`. A term of one
    // character is never found here, so it has to stand in the note itself.
    const auto find = [&](const QString &term) -> const File * {
        if (term.size() < shortestTerm)
            return nullptr;
        for (const QString &name : note->attachmentNames) {
            if (const File *file = this->find(name, term))
                return file;
        }
        return nullptr;
    };
    // Most notes end here: their own texts, which are longer, aren't read once more.
    if (m_files.isEmpty() || std::ranges::none_of(terms, find))
        return {};
    std::optional<RecognisedHit> hit;
    for (const QString &term : terms) {
        // If "cat" is in the note and "invoice" only in a file, the excerpt shows "invoice". The
        // first such term gives it, but the loop goes on, as a later term found nowhere still
        // undoes the match.
        if (note.matches({term}))
            continue;
        const File *file = find(term);
        if (!file)
            return {};
        if (!hit)
            hit = {file->path.endsWith(u".pdf", Qt::CaseInsensitive), excerpt(term, file->text.recognised)};
    }
    return hit;
}
