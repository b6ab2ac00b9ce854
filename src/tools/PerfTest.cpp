/*
 * Times the work on a folder of notes step by step: the folder tree, scans without and with a
 * cache, parsing, sorting, search, backlinks and counts. The order matters, as the second scan and
 * the start from the store need what the first scan left behind, and the later steps work on the
 * notes that it returned. The index lives in a temporary folder, so a run starts without a cache.
 * Totals come at the end, and then the figures for a large note if one is named.
 */
#include "tools/PerfTest.h"

#include "core/markdown/WikiLinks.h"
#include "core/notes/FileNode.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NoteIndexer.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SearchBytes.h"
#include "core/notes/SearchText.h"
#include "core/notes/TagNode.h"
#include "tools/LargeNoteTimes.h"
#include "tools/NoteListing.h"
#include "tools/TimedLine.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

/// All that the list knows of its notes, whatever their order.
QStringList shape(const QList<NoteSummary> &notes)
{
    QStringList lines;
    for (const NoteSummary &note : notes) {
        const SearchableText::Content &texts = note->texts.content();
        // One line for each note, its fields parted by "|". Times are turned from nanoseconds into
        // seconds, so 1,500,000,000 reads "1.5".
        lines.append(QStringList{note->path, note->title, note->snippet, note->folder, note->tags.join(u','), SearchBytes::text(texts.search()),
                                 SearchText::fold(note->title), texts.written(), NoteListing::sortedLinkKeys(note),
                                 NoteListing::attachment(note), note->attachmentNames.join(u','),
                                 NoteListing::seconds(double(note->modified.nanoseconds) / 1e9),
                                 NoteListing::seconds(double(note->created.nanoseconds) / 1e9)}
                         .join(u'|'));
    }
    // Sorted, so that two lists with the same notes in another order compare equal.
    lines.sort();
    return lines;
}

qsizetype folderCount(const QList<FileNode> &folders)
{
    // Three folders, one of them with two inside, give 3 + 2 = 5.
    qsizetype count = folders.size();
    for (const FileNode &folder : folders)
        count += folderCount(folder.children);
    return count;
}

// Brings a file's name into the form that linkKeys is compared in.
QString linkKey(const NoteSummary &note) { return WikiLinks::key(NotePaths::baseName(note->path)); }

/// The first note that another one links to.
const NoteSummary &linkedNote(const QList<NoteSummary> &notes)
{
    QSet<QString> linked;
    for (const NoteSummary &note : notes)
        linked.unite({note->linkKeys.begin(), note->linkKeys.end()});
    const auto found = std::find_if(notes.begin(), notes.end(), [&linked](const NoteSummary &note) { return linked.contains(linkKey(note)); });
    // Falls back on the first note when none is linked to, so the list must not be empty. The
    // reference points into `notes`, which has to stay unchanged while it is used.
    return found == notes.end() ? notes.first() : *found;
}

void timeBacklinks(const QList<NoteSummary> &notes)
{
    const NoteSummary &target = linkedNote(notes);
    const QString key = linkKey(target);
    QList<NoteSummary> candidates;
    // The first stage compares keys in memory and reads no file. It narrows the notes down to the
    // few that the second stage has to open.
    timed(u"バックリンクの絞り込み（全メモ）"_s, [&] {
        std::copy_if(notes.begin(), notes.end(), std::back_inserter(candidates), [&key](const NoteSummary &note) {
            return note->linkKeys.contains(key);
        });
    });
    timed(u"バックリンクの確定（候補を読込）"_s, [&] {
        QStringList lines;
        for (const NoteSummary &note : candidates) {
            // A candidate that can no longer be read is passed over. The lines are gathered for
            // the sake of the time alone.
            if (const auto file = NoteFile::read(note->path))
                lines.append(WikiLinks::linkingLine(file->text, key).value_or(WikiLinks::LinkingLine()).text);
        }
    });
    printLine(u"バックリンク候補 %1 件"_s.arg(candidates.size()));
}

/// How many notes each folder with those below it, and each tag, has.
QHash<QString, int> counts(const QList<NoteSummary> &notes)
{
    QHash<QString, int> counts;
    for (const NoteSummary &note : notes) {
        // "a/b/c" counts for a/b/c, a/b and a. With no slash left, lastIndexOf gives -1, which
        // becomes 0 and empties the string, and that ends the loop.
        for (QString folder = note->folder; !folder.isEmpty(); folder.truncate(std::max<qsizetype>(0, folder.lastIndexOf(u'/'))))
            ++counts[folder];
        // The "#" keeps a tag apart from a folder of the same name, as both share one table.
        for (const QString &tag : note->tagKeys)
            ++counts[u'#' + tag];
    }
    return counts;
}

} // namespace

int PerfTest::run(const QStringList &operands)
{
    // Cleaned of a trailing slash, so that the excluded path below is put together with a single
    // one.
    const QString root = QDir::cleanPath(QFileInfo(operands.first()).absoluteFilePath());
    const QSet<QString> excluding{root + "/_Attachments"_L1};
    // Deleted with its contents at the end of run. Being declared before the indexers, it is
    // destroyed after them.
    const QTemporaryDir scratch(QDir::tempPath() + "/Vantu-perftest-XXXXXX"_L1);
    const QString store = scratch.filePath(u"notes-index.sqlite"_s);

    QList<FileNode> folders;
    timed(u"フォルダツリー作成"_s, [&] { folders = FileNode::folders(root, excluding); });

    NoteIndexer indexer(store);
    QList<NoteSummary> notes, stored;
    timed(u"メモ一覧 初回走査（全ファイル読込）"_s, [&] { notes = indexer.scanAndWait(root, excluding); });
    timed(u"メモ一覧 2回目（キャッシュあり）"_s, [&] { indexer.scanAndWait(root, excluding); });
    // A second indexer on the same store plays the next start of the program. It is made inside
    // the timed call, so opening the store counts too.
    std::optional<NoteIndexer> next;
    timed(u"次の起動（前回の控えから）"_s, [&] { stored = next.emplace(store).scanFromStoreAndWait(root, excluding); });
    printLine(u"控えから作った一覧は、読み直した一覧と同じ: "_s + (shape(stored) == shape(notes) ? "true"_L1 : "false"_L1));

    // Read beforehand, so that the next figure holds the parsing without the disk. Notes that
    // can't be read are left out.
    QList<std::pair<NoteSummary, QString>> texts;
    for (const NoteSummary &note : notes) {
        if (const auto file = NoteFile::read(note->path))
            texts.append({note, file->text});
    }
    timed(u"メモの解析だけ（読み込み済みの文字から）"_s, [&] {
        QList<NoteSummary> parsed;
        for (const auto &[note, text] : texts)
            parsed.append(NoteSummary::make(note->path, text, note->modified, note->created, root));
    });
    timed(u"タグツリー作成"_s, [&] { TagNode::tree(notes); });
    timed(u"一覧の並べ替え"_s, [&] {
        // QList shares its data until begin() asks to write, so the copying falls into this figure
        // and `notes` keeps its order.
        QList<NoteSummary> sorted = notes;
        std::stable_sort(sorted.begin(), sorted.end(), [](const NoteSummary &left, const NoteSummary &right) {
            return left->modified > right->modified;
        });
    });
    timed(u"検索1回（全メモ）"_s, [&] {
        std::count_if(notes.begin(), notes.end(), [](const NoteSummary &note) { return note.matches({u"メモ"_s}); });
    });
    // linkedNote needs at least one note.
    if (!notes.isEmpty())
        timeBacklinks(notes);
    timed(u"フォルダ・タグ件数の集計（一括）"_s, [&] { counts(notes); });

    QSet<QString> tags;
    // Collects tags as they are written, while counts() goes by tagKeys.
    for (const NoteSummary &note : notes)
        tags.unite({note->tags.begin(), note->tags.end()});
    printLine(u"メモ数 %1 / フォルダ数 %2 / タグ数 %3"_s.arg(notes.size()).arg(folderCount(folders)).arg(tags.size()));
    if (operands.size() > 1)
        LargeNoteTimes::print(operands[1]);
    return 0;
}
