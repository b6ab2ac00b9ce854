/*
 * Holds a text with its attributes and its undo history. Edits go through `apply`, which changes
 * text and runs together and answers `Change`s; `record` and `close` make undo steps of them, and
 * `note` gathers what listeners are told once the outermost `endEditing` is reached. Composed text
 * stands in the text at once but becomes a step only in `unmarkText`. Rewritings by the program
 * are kept between the user's steps, or as an overlay while there is something to redo. Text must
 * not be changed from within a notice.
 */
#include "ui/text/TextStore.h"

#include "base/TextDifference.h"
#include "ui/text/PutIn.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace {

qsizetype movedBy(TextRange before, TextRange now, qsizetype offset)
{
    // Behind the place, an offset shifts with its end; inside, it keeps its distance from the
    // start, but not beyond the new end. When 10 to 20 becomes 10 to 13, then 25 goes to 18, 12
    // stays, and 17 goes to 13.
    return offset >= before.end() ? offset + now.end() - before.end() : std::min(now.location + offset - before.location, now.end());
}

} // namespace

qsizetype TextEdit::moved(qsizetype offset) const
{
    // An offset right where the edit starts stays in front of what is inserted there.
    if (offset <= range.location)
        return offset;
    if (places.isEmpty())
        return movedBy(oldRange(), range, offset);
    // The places are in order, so the one before the first that starts at or after the offset
    // decides. There is one, as the offset lies beyond the start of the first place.
    const auto next = std::ranges::lower_bound(places, offset, {}, [](const Place &place) { return place.before.location; });
    return movedBy(std::prev(next)->before, std::prev(next)->now, offset);
}

bool TextEdit::touches(TextRange before) const
{
    // Ranges that merely meet at a border touch, too.
    if (places.isEmpty())
        return before.location <= oldRange().end() && oldRange().location <= before.end();
    const auto place = std::ranges::lower_bound(places, before.location, {}, [](const Place &place) { return place.before.end(); });
    return place != places.end() && place->before.location <= before.end();
}

TextStore::TextStore(QObject *parent)
    : QObject(parent)
{
}

TextStore::~TextStore() = default;

QString TextStore::committedText() const
{
    QString text = m_text;
    // What the composed text replaced is not put back.
    if (m_marked)
        text.remove(m_marked->location, m_marked->length);
    return text;
}

void TextStore::setText(const QString &text)
{
    Q_ASSERT(!m_announcing);
    m_marked.reset();
    m_composing.reset();
    const TextRange old{0, m_text.size()};
    m_text = text;
    m_runs.clear();
    // There is a run exactly when there is text, and the first one starts at 0: `runIndex` relies
    // on both.
    if (!text.isEmpty())
        m_runs.append(Run{});
    note(old, text.size(), true);
    clearUndo();
}

// With `again`, the differences become a rewriting that goes back and forth with the user's steps.
// Without it, they are no step at all, and the steps on both stacks are moved to fit the new text.
void TextStore::changeTo(const QString &text, const Rewriting &again)
{
    if (m_text.isEmpty() && !again)
        return setText(text);
    unmarkText();
    if (again) {
        rewritten(replaceDifferences(text), again);
    } else {
        // The overlay has to be in the history first, since `passOver` walks back from the text as
        // it stands.
        keepRewriting();
        // Follows change by change, because each pass needs the text with just the edits made so
        // far.
        QString now = m_text;
        for (const Change &change : replaceDifferences(text)) {
            now.replace(change.location, change.removed.size(), change.inserted);
            passOver(m_undo, change, now, Replaying::Undo);
            passOver(m_redo, change, now, Replaying::Redo);
        }
        // When older steps were dropped, a rewriting may be at the bottom now, with no step of the
        // user before it to go with.
        while (!m_undo.isEmpty() && m_undo.first().again)
            m_undo.removeFirst();
    }
    breakUndo();
    emit undoChanged();
}

QList<TextStore::Change> TextStore::replaceDifferences(const QString &text)
{
    QList<NewText> places;
    for (const TextDifference &difference : TextDifference::between(m_text, text))
        places.append({difference.range, difference.text, runsFor(difference.range, difference.text.size())});
    return apply(places);
}

void TextStore::replace(TextRange range, QStringView text, EditKind kind, const std::optional<TextAttributes> &attributes)
{
    Q_ASSERT(TextRange(0, length()).contains(range));
    if (range.isEmpty() && text.isEmpty())
        return;
    // Composed text is finished first, so that it becomes a step of its own below this one. That
    // doesn't alter the text, so the range still fits.
    unmarkText();
    QList<Run> runs = runsFor(range, text.size());
    if (attributes && !text.isEmpty())
        runs = {{0, *attributes}};
    Change change = apply(range, text, runs);
    change.kind = kind;
    record(change);
}

// The places must be in order and apart, as `apply` copies what lies between them.
void TextStore::replace(const QList<Replacement> &places)
{
    unmarkText();
    QList<NewText> texts;
    for (const Replacement &place : places) {
        const bool hasOwn = place.attributes && !place.text.isEmpty();
        texts.append({place.range, place.text, hasOwn ? QList<Run>{{0, *place.attributes}} : runsFor(place.range, place.text.size())});
    }
    beginUndoGroup();
    // Goes straight into the group, which supplies the selections before and after and makes one
    // step of it.
    m_group.changes += apply(texts);
    endUndoGroup();
}

// Batches and notices

void TextStore::beginEditing()
{
    ++m_editing;
}

void TextStore::endEditing()
{
    Q_ASSERT(m_editing > 0);
    if (--m_editing == 0)
        announce();
}

/// Adds a change to those that the next notice tells: their union, in the newest text.
void TextStore::note(TextRange oldRange, qsizetype newLength, bool changesText, const QList<TextEdit::Place> &places)
{
    const qsizetype delta = newLength - oldRange.length;
    // The pending range is in the text as it was just before this change, and so is `oldRange`:
    // their union only has to grow by the difference. If 3 to 5 is pending and the unit at 8
    // becomes three, the union 3 to 9 grows to 3 to 11. The single places don't fit any more then,
    // and the range alone has to do.
    if (m_pending) {
        const TextRange both = m_pending->range.united(oldRange);
        m_pending->range = {both.location, both.length + delta};
        m_pending->delta += delta;
        m_pending->changesText |= changesText;
        m_pending->places.clear();
    } else {
        m_pending = TextEdit{{oldRange.location, newLength}, delta, changesText, places};
    }
    if (m_editing == 0)
        announce();
}

void TextStore::announce()
{
    if (!m_pending)
        return;
    // Taken out before anyone is told, so that a note made by a listener starts a notice of its
    // own.
    const TextEdit edit = *std::exchange(m_pending, std::nullopt);
    // A counter, since a listener may set attributes, which leads to another notice inside this
    // one.
    ++m_announcing;
    // Three rounds: those who keep offsets follow in `moved`, before `edited` and `settled` are
    // told.
    emit moved(edit);
    emit edited(edit);
    emit settled(edit);
    --m_announcing;
}

/// Puts text with its attributes in place of a range, and answers how to do and undo it.
TextStore::Change TextStore::apply(TextRange range, QStringView text, const QList<Run> &runs)
{
    Q_ASSERT_X(!m_announcing, "TextStore", "a notice is no place to change the text");
    // Copied before anything changes: this is all that undo has of the old text and its
    // attributes.
    Change change{range.location, view(range).toString(), text.toString(), copyRuns(m_runs, range), runs};
    // After both splits the range consists of whole runs. The start goes first, as splitting at
    // the end inserts behind it and leaves `first` right.
    const qsizetype first = splitRun(range.location);
    const qsizetype last = splitRun(range.end());
    // Uses the copy, as `text` might be a view into this very string.
    m_text.replace(range.location, range.length, change.inserted.constData(), change.inserted.size());
    m_runs.remove(first, last - first);
    const qsizetype delta = text.size() - range.length;
    for (qsizetype i = first; delta != 0 && i < m_runs.size(); ++i)
        m_runs[i].start += delta;
    for (qsizetype i = 0; i < runs.size(); ++i)
        m_runs.insert(first + i, {runs[i].start + range.location, runs[i].attributes});
    // Only at the two borders and between the new runs can equal neighbours have arisen.
    joinRuns(first, first + runs.size());

    // Records undoing and redoing as well, since those come through here, too.
    if (m_trial)
        m_trial->changes.append(change);
    note(range, text.size(), true);
    return change;
}

/// The changes are those that would have been made one by one from the end.
QList<TextStore::Change> TextStore::apply(const QList<NewText> &places)
{
    // Builds the new text in one pass from the kept stretches and the new ones, instead of moving
    // the rest of the text for each place.
    if (places.isEmpty())
        return {};
    if (places.size() == 1)
        return {apply(places.first().range, places.first().text, places.first().runs)};
    Q_ASSERT_X(!m_announcing, "TextStore", "a notice is no place to change the text");
    QList<Change> changes;
    QList<TextEdit::Place> told;
    QList<Run> runs;
    QString text;
    text.reserve(std::accumulate(places.begin(), places.end(), length(), [](qsizetype size, const NewText &place) { return size + place.text.size() - place.range.length; }));
    // Takes over the unchanged text up to `end` and goes on from `next`. The runs come first,
    // because their offset is the length before the text is added.
    auto keepUntil = [&, kept = qsizetype(0)](qsizetype end, qsizetype next) mutable {
        append(runs, text.size(), copyRuns(m_runs, TextRange::between(kept, end)));
        text += view(TextRange::between(kept, end));
        kept = next;
    };
    for (const NewText &place : places) {
        keepUntil(place.range.location, place.range.end());
        // Prepended, so that they are in order from the end. Each location is then right in the
        // old text, as nothing before it has changed yet: places at 2 and 10 give the changes 10,
        // 2.
        changes.prepend({place.range.location, view(place.range).toString(), place.text, copyRuns(m_runs, place.range), place.runs});
        // Places that meet are told as one, because `moved` and `touches` search for places that
        // lie apart.
        if (!told.isEmpty() && told.last().before.end() == place.range.location) {
            told.last().before.length += place.range.length;
            told.last().now.length += place.text.size();
        } else {
            told.append({place.range, {text.size(), place.text.size()}});
        }
        append(runs, text.size(), place.runs);
        text += place.text;
    }
    keepUntil(length(), length());
    m_text = text;
    m_runs = runs;

    if (m_trial)
        m_trial->changes += changes;
    const TextRange old = told.first().before.united(told.last().before);
    // The start is the same in both texts, so the new length is the new end less that start.
    note(old, told.last().now.end() - old.location, true, told);
    return changes;
}

// Attributes

/// The run that holds the offset.
qsizetype TextStore::runIndex(const QList<Run> &runs, qsizetype offset)
{
    // Finds the first run that starts after the offset and steps back by one; the list must not be
    // empty.
    const auto after = std::upper_bound(runs.begin(), runs.end(), offset,
                                        [](qsizetype at, const Run &run) { return at < run.start; });
    return after - runs.begin() - 1;
}

/// Makes a run start at the offset, and answers its index.
qsizetype TextStore::splitRun(qsizetype offset)
{
    // No run holds the text's end, nor anything in an empty text.
    if (offset == length())
        return m_runs.size();
    const qsizetype i = runIndex(m_runs, offset);
    if (m_runs[i].start == offset)
        return i;
    m_runs.insert(i + 1, {offset, m_runs[i].attributes});
    return i + 1;
}

/// Joins equal neighbours from the run before `first` to the run `last`.
void TextStore::joinRuns(qsizetype first, qsizetype last)
{
    // From the back, so that removing a run doesn't move those still to be compared.
    for (qsizetype i = std::min(last, m_runs.size() - 1); i > 0 && i >= first; --i) {
        if (m_runs[i].attributes == m_runs[i - 1].attributes)
            m_runs.remove(i);
    }
}

/// The runs of a range, counted from its start.
QList<TextStore::Run> TextStore::copyRuns(const QList<Run> &all, TextRange range)
{
    QList<Run> runs;
    if (range.isEmpty())
        return runs;
    // The first run may begin before the range; its start is cut to 0.
    for (qsizetype i = runIndex(all, range.location); i < all.size() && all[i].start < range.end(); ++i)
        runs.append({std::max<qsizetype>(0, all[i].start - range.location), all[i].attributes});
    return runs;
}

/// What new text takes over from the text that it replaces or continues.
QList<TextStore::Run> TextStore::runsFor(TextRange range, qsizetype length) const
{
    if (length == 0)
        return {};
    // Inserted text looks like the character before it, or like the first one at the very start; a
    // replacement looks like the first character it replaces. In an empty text there are no
    // attributes to take over.
    return {{0, attributes(range.isEmpty() ? std::max<qsizetype>(0, range.location - 1) : range.location)}};
}

void TextStore::setAttribute(const QString &name, const QVariant &value, TextRange range)
{
    range = range.intersection({0, length()});
    if (range.isEmpty())
        return;
    const qsizetype first = splitRun(range.location);
    const qsizetype last = splitRun(range.end());
    for (qsizetype i = first; i < last; ++i) {
        // An invalid value takes the attribute away, which is how `removeAttribute` works.
        if (value.isValid())
            m_runs[i].attributes.insert(name, value);
        else
            m_runs[i].attributes.remove(name);
    }
    joinRuns(first, last);
    // Told as a change of looks only. Attributes set this way are no undo step.
    note(range, range.length, false);
}

void TextStore::removeAttribute(const QString &name, TextRange range)
{
    setAttribute(name, {}, range);
}

QVariant TextStore::attribute(const QString &name, qsizetype offset) const
{
    return attributes(offset).value(name);
}

TextAttributes TextStore::attributes(qsizetype offset) const
{
    return offset >= 0 && offset < length() ? m_runs[runIndex(m_runs, offset)].attributes : TextAttributes();
}

TextRange TextStore::attributeRun(const QString &name, qsizetype offset) const
{
    if (offset < 0 || offset >= length())
        return {std::clamp<qsizetype>(offset, 0, length()), 0};
    // Neighbouring runs may differ in other attributes. They count as one here while the value
    // under this name is the same, also where it is missing.
    qsizetype first = runIndex(m_runs, offset);
    qsizetype last = first + 1;
    const QVariant value = m_runs[first].attributes.value(name);
    while (first > 0 && m_runs[first - 1].attributes.value(name) == value)
        --first;
    while (last < m_runs.size() && m_runs[last].attributes.value(name) == value)
        ++last;
    return TextRange::between(m_runs[first].start, last < m_runs.size() ? m_runs[last].start : length());
}

QList<TextStore::AttributeRun> TextStore::runs(const QString &name, TextRange range) const
{
    QList<AttributeRun> result;
    range = range.intersection({0, length()});
    // Goes from run to run, not from unit to unit. Inside the text a run is at least one unit
    // long, so the loop moves on.
    for (qsizetype at = range.location; at < range.end();) {
        const TextRange run = attributeRun(name, at).intersection(range);
        if (const QVariant value = attribute(name, at); value.isValid())
            result.append({run, value});
        at = run.end();
    }
    return result;
}

// Undo

TextRange TextStore::selection() const
{
    return m_selectionSource ? m_selectionSource() : TextRange();
}

void TextStore::setSelectionSource(std::function<TextRange()> source)
{
    m_selectionSource = std::move(source);
}

void TextStore::beginUndoGroup()
{
    // Only the outermost group asks for the selection. During composing, it takes the one from
    // before the composing began.
    if (m_grouping++ == 0)
        m_group = {{}, hasMarkedText() ? m_selectionBeforeComposing : selection(), {}};
}

bool TextStore::endUndoGroup()
{
    Q_ASSERT(m_grouping > 0);
    // A group in which nothing changed leaves no step and keeps what can be redone.
    if (--m_grouping > 0 || m_group.changes.isEmpty())
        return false;
    m_group.selectionAfter = selection();
    close(std::exchange(m_group, {}));
    return true;
}

void TextStore::record(const Change &change)
{
    if (m_grouping > 0) {
        // Inside a group, typing is joined without regard to pauses.
        if (m_group.changes.isEmpty() || !join(m_group.changes.last(), change))
            m_group.changes.append(change);
        return;
    }
    // Alone: the selection before it is taken to be what it replaced.
    close({{change}, {change.location, change.removed.size()}, {change.location + change.inserted.size(), 0}});
}

/// Puts a finished step on the stack, or makes it part of the last one.
void TextStore::close(Step step)
{
    // The step was made on top of the overlay, so that has to go into the history below it.
    keepRewriting();
    m_redo.clear();
    // The flag holds for one step. It is not added to a rewriting, which doesn't belong to the
    // user.
    if (std::exchange(m_continuesStep, false) && !m_undo.isEmpty() && !m_undo.last().again) {
        m_undo.last().changes += step.changes;
        m_undo.last().selectionAfter = step.selectionAfter;
        m_joins = false;
        emit undoChanged();
        return;
    }
    const bool typed = step.changes.size() == 1 && step.changes.first().kind == EditKind::Typing;
    const bool paused = !m_sinceTyped.isValid() || m_sinceTyped.elapsed() >= m_typingPause.count();
    // If `*a*` was put in at 4 and the caret left at 6, a `b` at 6 isn't at the end of that
    // insertion, so `join` refuses it. It becomes another change of the same step.
    const auto goesInside = [&next = step.changes.first()](Step &previous) { // the first letter brought marks along, and the next ones come before these
        const bool isInside = next.removed.isEmpty() && !previous.changes.last().inserted.isEmpty() && previous.selectionAfter == TextRange{next.location, 0};
        if (isInside)
            previous.changes += next;
        return isInside;
    };
    // `m_joins` is asked before `last()`: it is set only after a typed step, so the stack isn't
    // empty then.
    if (typed && m_joins && !paused && (join(m_undo.last().changes.last(), step.changes.first()) || goesInside(m_undo.last())))
        m_undo.last().selectionAfter = step.selectionAfter;
    else
        m_undo.append(std::move(step));
    m_joins = typed;
    m_sinceTyped.start();
    emit undoChanged();
}

/// Neighbours stay different.
void TextStore::append(QList<Run> &runs, qsizetype offset, const QList<Run> &more)
{
    for (const Run &run : more) {
        // A run lasts until the next one starts, so leaving out an equal one lengthens the last.
        if (runs.isEmpty() || runs.last().attributes != run.attributes)
            runs.append({offset + run.start, run.attributes});
    }
}

/// Makes `next` part of `previous` when it goes on typing or deleting in the same place.
bool TextStore::join(Change &previous, const Change &next)
{
    if (previous.kind != EditKind::Typing || next.kind != EditKind::Typing)
        return false;
    const auto append = [](QString &text, QList<Run> &runs, const QString &more, const QList<Run> &moreRuns) {
        TextStore::append(runs, text.size(), moreRuns);
        text += more;
    };
    if (!previous.inserted.isEmpty()) {
        // Typing goes on only right behind what was inserted, and only if nothing is replaced.
        if (!next.removed.isEmpty() || next.location != previous.location + previous.inserted.size())
            return false;
        append(previous.inserted, previous.insertedRuns, next.inserted, next.insertedRuns);
        return true;
    }
    if (!next.inserted.isEmpty())
        return false;
    // Deleting forwards: the place stays and the text comes from behind it. Removing `a` and then
    // `b` at 0 gives `ab`.
    if (next.location == previous.location) {
        append(previous.removed, previous.removedRuns, next.removed, next.removedRuns);
        return true;
    }
    // Deleting backwards: the next piece ends where the last one began and goes in front. Removing
    // `c` at 2 and then `b` at 1 gives `bc` at 1.
    if (next.location + next.removed.size() != previous.location)
        return false;
    Change joined = next;
    append(joined.removed, joined.removedRuns, previous.removed, previous.removedRuns);
    previous = joined;
    return true;
}

void TextStore::breakUndo()
{
    m_joins = false;
}

void TextStore::clearUndo()
{
    m_undo.clear();
    m_redo.clear();
    m_overlay.clear();
    m_overlaid = {};
    m_latest = {};
    // An open group stays open, but forgets what was changed in it so far.
    m_group.changes.clear();
    m_joins = false;
    emit undoChanged();
}

bool TextStore::canUndo() const
{
    return !m_undo.isEmpty();
}

bool TextStore::canRedo() const
{
    return !m_redo.isEmpty();
}

std::optional<TextRange> TextStore::undo()
{
    // Composed text becomes a step first, and that is then the one undone.
    unmarkText();
    return replay(m_undo, m_redo, Replaying::Undo);
}

std::optional<TextRange> TextStore::redo()
{
    unmarkText();
    return replay(m_redo, m_undo, Replaying::Redo);
}

/// An edit that is no step itself has come on top of these steps: they go on beside it. What leads through the edited place can't be
/// replayed any more, nor can the steps beyond. `text` is the one with the edit.
void TextStore::passOver(QList<Step> &steps, const Change &theirs, QString text, Replaying direction)
{
    const bool isUndo = direction == Replaying::Undo;
    // This edit is carried back through the steps, from the nearest to the farthest, and is moved
    // to where it would stand in the text between them.
    PutIn edit{theirs.location, theirs.removed.size(), theirs.inserted};
    const auto move = [&edit](TextRange &selection) {
        const TextEdit moves{{edit.location, edit.text.size()}, edit.text.size() - edit.removed, true};
        selection = TextRange::between(moves.moved(selection.location), moves.moved(selection.end()));
    };
    // What stands in the text before the change is played in this direction, and what stands there
    // afterwards.
    const auto sides = [isUndo](const Change &change) { return isUndo ? std::pair(change.inserted, change.removed) : std::pair(change.removed, change.inserted); };
    QList<Change> replayed; // but not yet in `text`
    // The text is brought up to date only when it is asked for, as most of the work needs just
    // positions where `isBefore` can tell from them.
    const auto textNow = [&]() -> QStringView {
        for (const Change &change : std::exchange(replayed, {})) {
            const auto [now, then] = sides(change);
            text.replace(change.location, now.size(), then);
        }
        return text;
    };
    for (qsizetype i = steps.size() - 1; i >= 0; --i) {
        Step &step = steps[i];
        // Moved while the edit is still placed for the near side of the step; the other selection
        // waits until the edit has passed all changes.
        move(isUndo ? step.selectionAfter : step.selectionBefore);
        for (qsizetype n = 0; n < step.changes.size(); ++n) {
            const qsizetype index = isUndo ? step.changes.size() - 1 - n : n;
            Change &change = step.changes[index];
            const auto [now, then] = sides(change);
            const auto isBefore = edit.isBefore(change.location, now, then, textNow);
            // The change and the edit overlap. It is split into its smaller parts and tried again;
            // if it can't be split, the edit may take it in, and it drops out. Failing both, this
            // step and those beyond it go, while the nearer ones remain.
            if (!isBefore) {
                const auto parts = places(change);
                if (!parts && !edit.takesIn(change.location, now, then)) {
                    steps.remove(0, i + 1);
                    return;
                }
                step.changes = step.changes.first(index) + parts.value_or(QList<Change>()) + step.changes.sliced(index + 1);
                // Tries the same turn again. In both directions that is the first of the new parts
                // to be played.
                --n;
                continue;
            }
            // Whichever comes first in the text shifts the other. With 3 units inserted at 0, a
            // change at 10 goes to 13.
            if (*isBefore)
                change.location += edit.text.size() - edit.removed;
            else
                edit.location += then.size() - now.size();
            if (edit.mayBeLines())
                replayed.append(change);
        }
        move(isUndo ? step.selectionBefore : step.selectionAfter);
        if (step.changes.isEmpty())
            steps.removeAt(i);
    }
}

/// The lines and cells in which a change really differs, as if they had been changed one by one from the end. Nothing when that is all of it.
std::optional<QList<TextStore::Change>> TextStore::places(const Change &change)
{
    if (change.removed.isEmpty() || change.inserted.isEmpty())
        return {};
    QList<TextDifference> differences = TextDifference::between(change.removed, change.inserted);
    if (differences.size() == 1 && !change.removed.contains(u'\n') && !change.inserted.contains(u'\n')) {
        // Within a single row the cells are compared as if they were lines. One character stands
        // for another, so the offsets still fit.
        const auto cells = [](QString row) { return row.replace(u'|', u'\n'); };
        differences = TextDifference::between(cells(change.removed), cells(change.inserted));
    }
    // A part as large as the whole would make `passOver` split the same change again and again.
    if (differences.size() == 1 && differences.first().range.length == change.removed.size())
        return {};
    QList<Change> places;
    qsizetype shift = 0;
    for (const TextDifference &difference : std::as_const(differences)) {
        // `shift` leads from offsets in the removed text to those in the inserted one: once a line
        // has grown by 2, the later ones are found 2 further on.
        const TextRange now{difference.range.location + shift, difference.text.size()};
        places.prepend({change.location + difference.range.location, change.removed.sliced(difference.range.location, difference.range.length),
                        change.inserted.sliced(now.location, now.length), copyRuns(change.removedRuns, difference.range), copyRuns(change.insertedRuns, now)});
        shift += now.length - difference.range.length;
    }
    return places;
}

std::optional<TextRange> TextStore::replay(QList<Step> &from, QList<Step> &to, Replaying direction)
{
    Q_ASSERT_X(m_grouping == 0, "TextStore", "undo inside a group");
    m_trial.reset();
    if (from.isEmpty())
        return {};
    m_joins = false;
    m_replaying = direction;
    // The steps don't know the overlay, and their offsets would be wrong with it in the text.
    liftRewriting();
    // Rewritings go back and forth with the step before them.
    const auto next = [&] {
        play(from.last(), direction);
        to.append(from.takeLast());
    };
    // Ends before the stack is empty, since a rewriting is put on it only above another step.
    while (direction == Replaying::Undo && from.last().again)
        next();
    next();
    // Read before the rewritings follow, while the user's step is still the last one.
    TextRange selection = direction == Replaying::Undo ? to.last().selectionBefore : to.last().selectionAfter;
    while (direction == Replaying::Redo && !from.isEmpty() && from.last().again)
        next();
    layRewriting();
    // The selection comes from the step, which knows nothing of the overlay that was just laid
    // over the text.
    for (const Change &change : std::as_const(m_overlay)) {
        const TextEdit edit{{change.location, change.inserted.size()}, change.inserted.size() - change.removed.size(), true};
        selection = TextRange::between(edit.moved(selection.location), edit.moved(selection.end()));
    }
    // With nothing left to redo, the overlay can become an ordinary rewriting in the past.
    if (m_redo.isEmpty())
        keepRewriting();
    m_replaying = Replaying::No;
    emit undoChanged();
    return selection;
}

void TextStore::play(const Step &step, Replaying direction)
{
    const bool isUndo = direction == Replaying::Undo;
    const QList<Change> &changes = step.changes;
    // Whether the next change lies wholly in front of the other one, as it does when they were
    // made from the end.
    const auto isBefore = [&changes](qsizetype next, qsizetype place) {
        return changes[next].location + changes[next].removed.size() <= changes[place].location;
    };
    beginEditing();
    for (qsizetype done = 0; done < changes.size();) {
        // What was made from the end on is played at once.
        qsizetype first = isUndo ? changes.size() - 1 - done : done, last = first;
        while (isUndo && first > 0 && isBefore(first, first - 1))
            --first;
        while (!isUndo && last + 1 < changes.size() && isBefore(last + 1, last))
            ++last;
        QList<NewText> places;
        qsizetype shift = 0; // by those before it in the text
        // Backwards through the list is forwards through the text, as `apply` wants it. When
        // undoing, a place also shifts by what those before it had added: if the change at 2
        // inserted 3 units, the one at 10 is now at 13.
        for (qsizetype i = last; i >= first; --i) {
            const Change &change = changes[i];
            if (isUndo) {
                places.append({{change.location + shift, change.inserted.size()}, change.removed, change.removedRuns});
                shift += change.inserted.size() - change.removed.size();
            } else {
                places.append({{change.location, change.removed.size()}, change.inserted, change.insertedRuns});
            }
        }
        apply(places);
        done += places.size();
    }
    endEditing();
}

// Rewritings by the program stand between the steps of the user, and go with them. Each knows what came after it, too: so of those
// that are due again, the first does all.

void TextStore::rewritten(const QList<Change> &changes, const Rewriting &again)
{
    // The steps to be redone fit the text without this rewriting, so it is laid over the text
    // instead of put among them.
    if (!m_redo.isEmpty()) {
        if (!m_latest)
            m_latest = again;
        if (!m_overlaid)
            m_overlaid = again;
        m_overlay += changes;
    } else if (!m_undo.isEmpty() && m_undo.last().again) {
        // Two rewritings in a row become one, which keeps the first one's function.
        m_undo.last().changes += changes;
    } else if (!m_undo.isEmpty()) {
        m_undo.append({.changes = changes, .again = again});
    }
}

/// Leaves the text as the steps know it.
void TextStore::liftRewriting()
{
    play({.changes = std::exchange(m_overlay, {})}, Replaying::Undo);
    m_overlaid = {};
}

/// Does again what the program did after the steps that are undone.
void TextStore::layRewriting()
{
    // The next step to be redone is last in the list, so searching from the back finds the
    // rewriting that is due soonest. If there is none, the latest one made over the undone steps
    // serves.
    const auto next = std::find_if(m_redo.crbegin(), m_redo.crend(), [](const Step &step) { return bool(step.again); });
    m_overlaid = next != m_redo.crend() ? next->again : m_latest;
    if (const auto text = m_overlaid ? m_overlaid(m_text) : std::nullopt)
        m_overlay = replaceDifferences(*text);
}

/// What is undone won't come back: the rewriting that lies over the text becomes part of its past.
void TextStore::keepRewriting()
{
    const Rewriting again = std::exchange(m_overlaid, {});
    const QList<Change> changes = std::exchange(m_overlay, {});
    m_latest = {};
    if (!again)
        return;
    // Must be empty before `rewritten` is called, which would otherwise make an overlay of it
    // again.
    m_redo.clear();
    rewritten(changes, again);
}

// Edits on trial

void TextStore::beginTrial()
{
    Q_ASSERT(!m_trial);
    // The number of steps and a copy of the last one will do instead of the whole stack, as
    // `close` and `rewritten` append steps or change the last.
    m_trial = Trial{{}, m_undo.size(), m_undo.isEmpty() ? std::nullopt : std::optional(m_undo.last()), m_redo, m_overlay, m_overlaid, m_latest,
                    m_group, m_continuesStep, m_joins, m_marked, m_composing, m_selectionBeforeComposing};
}

QList<TextEdit> TextStore::triedEdits() const
{
    // In the order they were made, each in the text of its time; empty when there is no trial.
    QList<TextEdit> edits;
    for (const Change &change : m_trial ? m_trial->changes : QList<Change>())
        edits.append({{change.location, change.inserted.size()}, change.inserted.size() - change.removed.size(), true});
    return edits;
}

void TextStore::endTrial(bool keeps)
{
    // The trial is taken out first, so that taking its changes back isn't recorded in it.
    if (const auto trial = std::exchange(m_trial, std::nullopt); trial && !keeps) {
        beginEditing(); // told when all is as it was
        play({.changes = trial->changes}, Replaying::Undo);
        // Cut to the old number before the last step is put back, which may have been joined with
        // later ones.
        m_undo.resize(trial->steps);
        if (trial->lastStep)
            m_undo.last() = *trial->lastStep;
        m_redo = trial->redo;
        m_overlay = trial->overlay;
        m_overlaid = trial->overlaid;
        m_latest = trial->latest;
        m_group = trial->group;
        m_continuesStep = trial->continuesStep;
        m_joins = trial->joins;
        m_marked = trial->marked;
        m_composing = trial->composing;
        m_selectionBeforeComposing = trial->selectionBeforeComposing;
        endEditing();
        emit undoChanged();
    }
}

// Composed text

void TextStore::setMarkedText(TextRange replaced, QStringView text)
{
    // Input for another place ends the composing under way. Its text stays, so `replaced` still
    // fits.
    if (m_marked && !m_marked->contains(replaced))
        unmarkText();
    if (!m_marked && text.isEmpty() && replaced.isEmpty())
        return;
    // The notice comes when all is in place: who gets it sees what is marked, and may end the composing.
    beginEditing();
    if (!m_marked) {
        m_selectionBeforeComposing = selection();
        m_marked = TextRange{replaced.location, text.size()};
        // Only this first change is kept, for the text it replaced; `unmarkText` fills in what was
        // composed in the end.
        m_composing = apply(replaced, text, runsFor(replaced, text.size()));
    } else {
        // If 4 to 6 is marked and 5 to 6 becomes three units, 4 to 8 is marked.
        m_marked->length += text.size() - replaced.length;
        apply(replaced, text, runsFor(replaced, text.size()));
    }
    if (m_marked->isEmpty())
        unmarkText();
    endEditing();
}

void TextStore::commitMarkedText(QStringView text)
{
    if (!m_marked)
        return;
    beginEditing();
    setMarkedText(*m_marked, text);
    // Does nothing when an empty text has already ended the composing.
    unmarkText();
    endEditing();
}

void TextStore::unmarkText()
{
    if (!m_marked)
        return;
    const TextRange marked = *std::exchange(m_marked, std::nullopt);
    Change change = *std::exchange(m_composing, std::nullopt);
    change.location = marked.location;
    // Read from the text as it is now, so the stages in between leave no trace in the history.
    change.inserted = view(marked).toString();
    change.insertedRuns = copyRuns(m_runs, marked);
    // Remembered here, because `close` resets the flag.
    const bool continues = m_continuesStep;
    if (!change.inserted.isEmpty() || !change.removed.isEmpty()) {
        // Broken before and after, so that neither earlier nor later typing is joined with it.
        breakUndo();
        record(change);
        // `record` took the replaced range for the selection; here the real one is known. A group
        // or a continued step has its own already.
        if (m_grouping == 0 && !continues)
            m_undo.last().selectionBefore = m_selectionBeforeComposing;
        breakUndo();
    } else {
        m_continuesStep = false;
    }
    // It may look otherwise now that it belongs to the text.
    note(marked, marked.length, false);
}
