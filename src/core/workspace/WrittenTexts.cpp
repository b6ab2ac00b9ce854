/*
 * Keeps the texts written to notes, newest first, each with the earlier texts it grew from, so
 * that a differing text from elsewhere can be merged against a common ancestor. begin() starts a
 * chain, add() and addJoined() extend it by finding the text that was replaced, and follow() keeps
 * the paths right after moves. joined() looks up the known text, decides whether the other one
 * belongs to it, and merges them or answers nothing.
 */
#include "core/workspace/WrittenTexts.h"

#include "core/markdown/FileNamer.h"
#include "core/notes/MovedPaths.h"
#include "core/workspace/TextPlaces.h"
#include "core/workspace/TwoVersions.h"

#include <algorithm>
#include <numeric>

namespace {

/// In letters; the latest text is kept however long it is.
constexpr qsizetype room = 4'000'000;
// Limits `between`, because merged() measures each of these texts against the other version.
constexpr qsizetype soonCompared = 100'000;

std::optional<WrittenTexts::Text> first(const QList<WrittenTexts::Text> &texts, QString WrittenTexts::Text::*member, const QString &value)
{
    const auto found = std::ranges::find(texts, value, member);
    if (found == texts.cend())
        return {};
    WrittenTexts::Text text = *found;
    const FileTime now = FileTime::now();
    // Once `arrival` has passed, the ancestors are reduced to what TextPlaces::left() gives and
    // `between` shrinks to one text. Only the returned copy changes; the list takes it over when
    // add() builds on it.
    if (now.nanoseconds - text.since.nanoseconds >= std::chrono::nanoseconds(WrittenTexts::arrival).count()) {
        text.since = now;
        text.left = TextPlaces::left(text.left, text.text);
        if (!text.between.isEmpty())
            text.between = {TextPlaces::left(text.between.last(), text.text)};
    }
    return text;
}

qsizetype letters(const QStringList &texts)
{
    return std::accumulate(texts.cbegin(), texts.cend(), qsizetype(0), [](qsizetype sum, const QString &text) { return sum + text.size(); });
}

/// Else another program may still be writing it, or its disk was full: then what it lacks wasn't deleted.
bool hasEnd(const QString &text, const QString &before)
{
    const QList<TextLines::Line> lines = TextLines(text).lines, old = TextLines(before).lines;
    const auto count = [&old](const QList<TextLines::Line> &lines) { return std::ranges::count(lines, old.last().text, &TextLines::Line::text); };
    // The empty check comes first because count() reads the last old line. If that line stood
    // twice before and stands once now, the end counts as missing.
    return old.isEmpty() || count(lines) >= count(old);
}

QString title(const QString &text) { return FileNamer::displayTitle(text, {}); }

} // namespace

bool WrittenTexts::Text::isOneWith(const QString &theirs) const
{
    // Only a chain that began without a title can be refused; a shared title settles it, too.
    if (!isBlank || (!title(theirs).isEmpty() && title(theirs) == title(text)))
        return true;
    const auto difference = [&theirs](const QString &text) { return TextPlaces::difference(text, theirs); };
    const qsizetype whole = difference(source);
    // At 40 from the source and 25 from a written text, theirs belongs here; at 40 from both it
    // doesn't. Equal to the source, nothing could be nearer, hence the check for 0.
    return whole == 0 || std::ranges::any_of(texts(), [&](const QString &text) { return difference(text) < whole; });
}

std::optional<QString> WrittenTexts::Text::merged(const QString &here, const QString &theirs) const
{
    const QStringList all = QStringList{text} + between + QStringList{left};
    // On a tie the first one wins, which is the newer: differences of 12, 3, 3 and 20 choose the
    // second text.
    const QString seen = *std::ranges::min_element(all, {}, [&theirs](const QString &text) { return TextPlaces::difference(text, theirs); });
    const auto both = TwoVersions::merged(seen, here, theirs);
    // What they lack they may not have seen yet.
    return both && TwoVersions::holds(*both, here) ? both : TwoVersions::merged(left, here, theirs);
}

void WrittenTexts::begin(const QString &note, const QString &text)
{
    add(note, text, text);
    // Set after add(), which would otherwise pass on the flag of an earlier chain.
    m_texts.first().isBlank = title(text).isEmpty();
}

void WrittenTexts::add(const QString &note, const QString &text, const QString &replaced)
{
    // Must come before the removal, which drops this very entry. Removing equal texts, too, keeps
    // each text in the list once, so find() has one answer.
    const auto before = find(replaced);
    m_texts.removeIf([&](const Text &written) { return written.text == replaced || written.text == text; });
    QStringList between = before ? before->between : QStringList();
    if (before && replaced != before->source)
        between.prepend(replaced);
    while (letters(between) > soonCompared)
        between.removeAt(std::max<qsizetype>(between.size() - 2, 0)); // the first one stands in all that was made of a new note
    // `since` is inherited, so steady writing doesn't put off the ageing in first().
    m_texts.prepend({note, text, between, before ? before->source : replaced, before ? before->left : replaced, before ? before->since : FileTime::now(),
        std::make_shared<std::atomic_bool>(false), true, before && before->isBlank});
    qsizetype size = 0;
    // The newest isn't counted. If older entries hold 3,000,000, 2,000,000 and 10 letters, the
    // second exceeds the room, and it goes along with everything older.
    const auto end = std::find_if(m_texts.cbegin() + 1, m_texts.cend(), [&size](const Text &written) { return (size += letters(written.texts())) > room; });
    m_texts.resize(end - m_texts.cbegin());
}

void WrittenTexts::addJoined(const QString &note, const QString &text, const QString &from)
{
    add(note, text, from);
    m_texts.first().isTyped = false;
}

void WrittenTexts::follow(const QList<FileMover::Moved> &moves)
{
    const MovedPaths moved(moves);
    for (Text &written : m_texts)
        written.note = moved.now(written.note);
}

std::optional<WrittenTexts::Text> WrittenTexts::in(const QString &note) const { return first(m_texts, &Text::note, note); }

std::optional<WrittenTexts::Text> WrittenTexts::find(const QString &text) const { return first(m_texts, &Text::text, text); }

std::optional<QString> WrittenTexts::joined(const QString &known, const QString &here, const QString &theirs) const
{
    const auto written = find(known);
    if (written && !written->isOneWith(theirs))
        return {};
    auto both = written ? written->merged(here, theirs) : TwoVersions::merged(known, here, theirs);
    // A merge that leaves the wording here alone is given up when theirs lacks the old end.
    if (!both || (!TwoVersions::rewords(*both, here) && !hasEnd(theirs, TextPlaces::left(written ? written->left : known, here))))
        return {};
    // Somebody may be about to write in an empty line at the end.
    const auto emptyLines = [](const QString &text) { return std::ranges::find_if(text.crbegin(), text.crend(), [](QChar unit) { return unit != u'\n'; }) - text.crbegin(); };
    // With three line breaks at the end here, one in theirs and one in the merge, two are added.
    const qsizetype missing = std::max(emptyLines(here), emptyLines(theirs)) - emptyLines(*both);
    return both->append(QString(std::max<qsizetype>(missing, 0), u'\n'));
}
