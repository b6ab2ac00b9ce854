/*
 * Keeps the edits that turn notes back into their earlier text, for when the next round of moves
 * reverses the last one. start() opens a round and shifts what remember() gathered in m_now to
 * m_last, where editsBack() looks it up by a hash of path and text.
 */
#include "core/workspace/FormerTexts.h"

#include "core/markdown/LinkEdits.h"

#include <QCryptographicHash>

#include <algorithm>
#include <utility>

namespace {

QByteArray key(const QString &note, const QString &text)
{
    QCryptographicHash hash(QCryptographicHash::Sha1);
    // The added one takes in the closing zero of utf16(), which keeps the parts apart: "ab" and
    // "c" hash otherwise than "a" and "bc".
    for (const QString &part : {note, text})
        hash.addData(QByteArrayView(reinterpret_cast<const char *>(part.utf16()), (part.size() + 1) * qsizetype(sizeof(QChar))));
    return hash.result();
}

} // namespace

void FormerTexts::start(const QList<FileMover::Moved> &moves)
{
    const QMutexLocker locker(&m_mutex);
    // Where something got another name instead, links have to say that.
    const auto isBack = [](const FileMover::Moved &move, const FileMover::Moved &last) { return move.from == last.to && move.to == last.from; };
    // After a→b, c→d only d→c, b→a counts as undone.
    const bool isUndone = std::equal(moves.begin(), moves.end(), m_moves.rbegin(), m_moves.rend(), isBack);
    m_last = std::exchange(m_now, {});
    if (!isUndone)
        m_last.clear();
    m_seen.clear();
    m_moves = moves;
}

void FormerTexts::remember(const QString &note, const QString &before, const QList<TextReplacement> &edits)
{
    QList<TextReplacement> back;
    // If an edit at 10 turns 3 signs into 5, the next one at 20 is taken back at 22. This needs
    // ascending edits.
    qsizetype growth = 0;
    for (const TextReplacement &edit : edits) {
        back.append({{edit.range.location + growth, edit.text.size()}, before.sliced(edit.range.location, edit.range.length)});
        growth += edit.growth();
    }
    const QByteArray key = ::key(note, LinkEdits::apply(edits, before).value_or(before));
    const QMutexLocker locker(&m_mutex);
    const bool wasSeen = m_seen.contains(note);
    m_seen.insert(note);
    // A first look is stored even without edits, so editsBack() can tell an unedited note from an
    // unknown one.
    if (!wasSeen || !back.isEmpty())
        m_now.insert(key, back);
}

bool FormerTexts::hasEdits() const
{
    const QMutexLocker locker(&m_mutex);
    return std::ranges::any_of(m_last, [](const QList<TextReplacement> &back) { return !back.isEmpty(); });
}

std::optional<QList<TextReplacement>> FormerTexts::editsBack(const QString &note, const QString &text) const
{
    const QByteArray key = ::key(note, text);
    const QMutexLocker locker(&m_mutex);
    const auto known = m_last.constFind(key);
    return known == m_last.cend() ? std::nullopt : std::optional(*known);
}
