/*
 * Lets footnotes travel with text. `citedIn` collects the notes that a part needs from its text,
 * and `fitted` adapts them to the target: a note whose wording is there already is reused under
 * its name there, and a name in use for something else is replaced. `takeNotes` cuts notes out of
 * a text, while `placesOfNames` finds the exact places of names, so that renaming leaves other
 * text alone.
 */
#include "core/markdown/CarriedFootnotes.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/FootnoteEditing.h"

#include <QSet>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

struct Note {
    QString name;
    // Begins right behind the colon, blanks included, and holds further lines too, so that
    // `markdown()` gives back what was cut out.
    QString text; ///< behind its name

    QString markdown() const { return u"[^"_s + name + u"]:"_s + text; }
};

/// Takes the notes out of a text that `isTaken` says so of.
template <typename IsTaken>
QList<Note> takeNotes(QString &text, IsTaken isTaken)
{
    // These are views into `text`: it must not change before the end, and what is kept or taken is
    // copied.
    const QList<QStringView> lines = Lines::splitAtLineFeeds(text);
    QStringList rest;
    QList<Note> taken;
    // The first line that is neither kept nor taken yet.
    qsizetype next = 0;
    const auto keepUntil = [&](qsizetype end) {
        for (; next < end; ++next)
            rest += lines[next].toString();
    };
    for (const FootnoteEditing::Note &note : FootnoteEditing::notes(lines)) {
        if (!isTaken(note.name))
            continue;
        keepUntil(note.lines.first);
        next = note.lines.last + 1;
        // The four units are "[^" and "]:". For "[^a]: Hi" five are cut and " Hi" remains.
        QString content = lines[note.lines.first].sliced(note.name.size() + 4).toString();
        for (qsizetype line = note.lines.first + 1; line < next; ++line)
            content += u'\n' + lines[line].toString();
        taken.append({note.name, content});
    }
    if (taken.isEmpty())
        return taken;
    // At most one line follows the last note taken, such as the empty one behind a final line
    // feed. Blank lines left at the end then go: "A[^1]", a blank line and the note become
    // "A[^1]", with its final line feed if there was one.
    const bool endedWithNote = next >= lines.size() - 1;
    keepUntil(lines.size());
    while (endedWithNote && !rest.isEmpty() && Trim::blanks(rest.last()).isEmpty())
        rest.removeLast();
    text = rest.join(u'\n') + (endedWithNote && lines.last().isEmpty() ? u"\n"_s : QString());
    return taken;
}

QList<Note> notesOf(QStringView text)
{
    QString all = text.toString();
    return takeNotes(all, [](const QString &) { return true; });
}

/// Where names stand: in marks, and at the beginning of notes.
QList<TextRange> placesOfNames(QStringView text, bool withNotes)
{
    QList<TextRange> places;
    const DocumentStructure structure(text);
    for (const StructureLines::Placed &placed : structure.lines.sections()) {
        for (const StructureSection::Footnote &mark : placed.section->references)
            places.append({placed.start + mark.place + 2, mark.name.size()});
        for (const StructureSection::Footnote &note : placed.section->definitions) {
            if (withNotes)
                places.append({placed.start + placed.section->lines[note.place].start + 2, note.name.size()});
        }
    }
    // Marks and notes are gathered separately, but `renamed` needs them in ascending order.
    std::ranges::sort(places, {}, &TextRange::location);
    return places;
}

QSet<QString> namesIn(QStringView text, bool withNotes)
{
    QSet<QString> names;
    for (const TextRange place : placesOfNames(text, withNotes))
        names.insert(text.sliced(place.location, place.length).toString());
    return names;
}

QString renamed(const QString &text, const QHash<QString, QString> &names)
{
    QString result = text;
    const QList<TextRange> places = names.isEmpty() ? QList<TextRange>() : placesOfNames(text, true);
    // From the end to the start, so that a name of another length doesn't move the places still to
    // come. Names are read from the unchanged `text`, so a new name is never renamed again.
    for (auto place = places.crbegin(); place != places.crend(); ++place) {
        const QString name = text.sliced(place->location, place->length);
        result.replace(place->location, place->length, names.value(name, name));
    }
    return result;
}

QString freeName(const QString &name, const QSet<QString> &taken)
{
    bool isNumber = false;
    name.toInt(&isNumber);
    // The loop counts up before its first try: "1" with three names taken tries "4", and "a" tries
    // "a-2".
    int number = isNumber ? int(taken.size()) : 1; // mostly, they are counted from 1 on
    QString free;
    do
        free = (isNumber ? QString() : name + u'-') + QString::number(++number);
    while (taken.contains(free));
    return free;
}

} // namespace

QString CarriedFootnotes::citedIn(QStringView part, QStringView text)
{
    if (!part.contains(u"[^"))
        return {};
    QSet<QString> cited = namesIn(part, false), taken;
    // Notes that the part holds itself count as taken, so they aren't brought a second time.
    for (const Note &own : notesOf(part))
        taken.insert(own.name);
    const QList<Note> notes = notesOf(text);
    QStringList result;
    // Passes repeat until one adds nothing. If the part cites 2 and note 2 cites 1, the first pass
    // skips 1 and adds 2, and the second adds 1. `taken` lets a name in once, so notes that cite
    // each other can't loop forever.
    for (bool grew = true; std::exchange(grew, false);) { // a note may cite another
        for (const Note &note : notes) {
            if (!cited.contains(note.name) || taken.contains(note.name))
                continue;
            taken.insert(note.name);
            cited.unite(namesIn(note.text, false));
            result += note.markdown();
            grew = true;
        }
    }
    return result.join(u'\n');
}

CarriedFootnotes::Fitted CarriedFootnotes::fitted(const QString &text, const QString &notes, QStringView into)
{
    if (!text.contains(u"[^"))
        return {text, {}};
    Fitted result{text, {}};
    const QSet<QString> cited = namesIn(text, false);
    // Notes in the text that it doesn't cite stay where they are. Its own come before those in
    // `notes`, so they win where names are the same.
    const QList<Note> brought = takeNotes(result.text, [&cited](const QString &name) { return cited.contains(name); }) + notesOf(notes);
    if (brought.isEmpty())
        return result;

    QHash<QString, QString> there; // names by their text
    for (const Note &note : notesOf(into))
        there.insert(Trim::blanksAndNewlines(note.text).toString(), note.name);
    const QSet<QString> used = namesIn(into, true);
    QSet<QString> taken = used + cited; // a new name must not meet another mark of the text
    QHash<QString, QString> names;
    QList<Note> added;
    for (const Note &note : brought) {
        if (names.contains(note.name)) // of two with the same name the first holds
            continue;
        const auto known = there.constFind(Trim::blanksAndNewlines(note.text).toString());
        const bool isThere = known != there.cend();
        // The same wording in the target gives its name there; a name used there for another note
        // gets a free one; otherwise it stays. If the target uses 1 and 2, a different note 1
        // becomes 3.
        names[note.name] = isThere ? *known : used.contains(note.name) ? freeName(note.name, taken) : note.name;
        // Keeps the next note from being given the same new name.
        taken.insert(names[note.name]);
        if (!isThere)
            added.append(note);
    }
    result.text = renamed(result.text, names);
    QStringList markdown;
    for (const Note &note : std::as_const(added))
        markdown += note.markdown();
    // The notes still have their old names here. Renaming them together changes their heads and
    // the marks by which they cite each other.
    result.notes = renamed(markdown.join(u'\n'), names);
    return result;
}
