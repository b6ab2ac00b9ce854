/*
 * Lists the notes that link to the active one, each with the line that holds the link. This takes
 * two jobs on a queue: the first picks the linking notes from the library's summaries, and only if
 * these or the active note changed does the second read their files. Results come back to this
 * object, which drops those that are out of date.
 */
#include "core/workspace/Backlinks.h"

#include "base/NameOrder.h"
#include "core/notes/NoteFile.h"
#include "core/notes/SystemFolders.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"

#include <QFileInfo>

#include <algorithm>

Backlinks::Backlinks(Workspace &workspace, QObject *parent) : QObject(parent), m_workspace(workspace)
{
    connect(&workspace.openNotes(), &OpenNotes::activeChanged, this, &Backlinks::refresh);
    connect(&workspace.library(), &NoteLibrary::notesChanged, this, &Backlinks::refresh);
    refresh();
}

QList<Backlink> Backlinks::read(const QList<Source> &sources, const QString &note)
{
    const QString key = WikiLinks::key(QFileInfo(note).completeBaseName());
    QList<Backlink> found;
    for (const Source &source : sources) {
        // A note that can't be read, or whose text doesn't hold the link, is left out.
        const auto content = NoteFile::read(source.path);
        if (const auto line = content ? WikiLinks::linkingLine(content->text, key) : std::nullopt)
            found.append({source.path, source.title, line->text, line->link});
    }
    std::stable_sort(found.begin(), found.end(), [](const Backlink &left, const Backlink &right) {
        return NameOrder::isBefore(left.title, right.title);
    });
    return found;
}

void Backlinks::refresh()
{
    // Raised even when no note is open, so that a search still under way can't bring back old
    // links. Clearing `m_note` does the same for a reading.
    ++m_generation;
    const DocumentSession *open = m_workspace.openNotes().active();
    if (!open) {
        m_note.clear();
        return take({});
    }
    const auto find = [notes = m_workspace.library().notes(), note = open->file(), key = WikiLinks::key(QFileInfo(open->file()).completeBaseName())] {
        QList<Source> sources;
        for (const NoteSummary &summary : notes) {
            if (summary->linkKeys.contains(key) && summary->path != note && !SystemFolders::contains(SystemFolders::trash, summary->relativePath()))
                sources.append({summary->path, summary->title, summary->modified});
        }
        return sources;
    };
    m_queue.async(find, this, [this, generation = m_generation, note = open->file()](const QList<Source> &sources) {
        // Every letter that is typed changes the library, but hardly ever what links here.
        if (generation != m_generation || (note == m_note && sources == m_sources))
            return;
        m_note = note;
        m_sources = sources;
        m_queue.async([sources, note] { return read(sources, note); }, this, [this, note](const QList<Backlink> &items) {
            // Compares the note and not the generation. A letter typed during the reading raises
            // the generation, but starts no new reading if the sources stay the same, so this
            // result would be lost.
            if (note == m_note)
                take(items);
        });
    });
}

void Backlinks::take(const QList<Backlink> &items)
{
    if (items == m_items)
        return;
    m_items = items;
    emit changed();
}
