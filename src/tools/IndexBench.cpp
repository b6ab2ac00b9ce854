/*
 * Measures how long the note index takes to scan a folder, to save and to follow a changed note,
 * and can write out what the index knows as plain text. Every step begins with the same scan,
 * whose notes and indexer the later steps use. The written text has a fixed order and fixed
 * queries, so that two of them can be compared line by line.
 */
#include "tools/IndexBench.h"

#include "base/AppIdentity.h"
#include "base/FileContents.h"
#include "base/FileWriter.h"
#include "base/TextDecoding.h"
#include "core/markdown/WikiLinks.h"
#include "core/notes/Checksum.h"
#include "core/notes/NoteIndexer.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SearchBytes.h"
#include "core/notes/SearchText.h"
#include "core/notes/TagNode.h"
#include "tools/NoteListing.h"
#include "tools/PrintLine.h"
#include "tools/Stopwatch.h"

#include <QDir>
#include <QFileInfo>
#include <QStringBuilder>

using namespace Qt::StringLiterals;
using Stopwatch::milliseconds;

namespace {

constexpr qint64 since2001 = 978307200;
// Limits the notes whose backlinks are looked up, as each of them costs a pass over all notes.
constexpr qsizetype listedBacklinks = 300;

QString fixed(double value) { return QString::number(value, 'f', 1); }

// An empty value means that the last save had nothing to write, which is told apart from a save
// with zero rows.
QString described(const std::optional<NoteIndexer::Save> &save)
{
    if (!save)
        return u"書くものなし"_s;
    return u"書き直した行 %1・消した行 %2%3"_s.arg(save->written).arg(save->removed).arg(save->replacedAll ? u"（全部を入れ替え）"_s : QString());
}

// Turns nanoseconds since 1970 into seconds since 2001: 978307201500000000 becomes 1.5. Earlier
// times come out negative.
QString date(FileTime time) { return NoteListing::seconds(double(time.nanoseconds) / 1e9 - since2001); }

/// A text's length and a number that changes with it.
QString fingerprint(const QString &name, const QString &text)
{
    // The size counts UTF-16 units, the checksum is taken over the UTF-8 bytes. The listing thus
    // shows that a long text changed without containing it.
    return u"%1 %2/%3"_s.arg(name).arg(text.size()).arg(Checksum().add(text.toUtf8()).value());
}

// Puts all that is compared of a note on one line. The order of the fields is part of the format:
// changing it makes every line differ from an earlier dump.
QString listed(const NoteSummary &note)
{
    const SearchableText::Content &texts = note->texts.content();
    return QStringList{note->relativePath().toString(), note->title, note->snippet, note->folder, note->tags.join(u','), note->tagKeys.join(u','),
                       date(note->modified), date(note->created), NoteListing::sortedLinkKeys(note), NoteListing::attachment(note),
                       note->attachmentNames.join(u','), QString::number(note->openTaskCount), note->taskSnippet,
                       SearchText::fold(note->title), fingerprint(u"検索用"_s, SearchBytes::text(texts.search())),
                       fingerprint(u"記号なし"_s, SearchBytes::text(texts.plain())),
                       fingerprint(u"元の文"_s, texts.written())}
        .join(" | "_L1);
}

// Writes the tag tree from the top down, two blanks deeper for each level. Every tag is counted by
// a pass over all notes, and a tag without children ends the recursion.
void appendTags(const QList<TagNode> &nodes, const QString &indent, const QList<NoteSummary> &notes, QStringList &lines)
{
    for (const TagNode &node : nodes) {
        const auto count = std::count_if(notes.begin(), notes.end(), [&node](const NoteSummary &note) { return note.hasTag(node.id); });
        lines.append(u"%1%2（%3）"_s.arg(indent, node.name).arg(count));
        appendTags(node.children, indent + "  "_L1, notes, lines);
    }
}

bool isInTitle(const NoteSummary &note, const QStringList &terms)
{
    const QString title = SearchText::fold(note->title);
    // Without terms this is true, so a query that only excludes keeps its hits in their order.
    return std::all_of(terms.begin(), terms.end(), [&title](const QString &term) { return title.contains(term); });
}

void appendSearch(const QString &field, const QList<NoteSummary> &notes, QStringList &lines)
{
    const SearchText::Query query = SearchText::parse(field);
    QList<NoteSummary> hits;
    std::copy_if(notes.begin(), notes.end(), std::back_inserter(hits), [&query](const NoteSummary &note) {
        return note.matches(query.include) && !note.matchesAny(query.exclude);
    });
    // Moves hits with all terms in the title to the front. The partition is stable, so within both
    // groups the order of the notes, newest first, remains.
    std::stable_partition(hits.begin(), hits.end(), [&query](const NoteSummary &note) { return isInTitle(note, query.include); });
    lines.append(u"### %1: %2 件"_s.arg(field).arg(hits.size()));
    for (const NoteSummary &note : hits)
        lines.append(note->relativePath() % u" → "_s % note.hitSnippet(query.include).value_or(u"（題だけ）"_s));
}

void appendBacklinks(const QList<NoteSummary> &notes, QStringList &lines)
{
    // Only the targets are limited; links are looked for in all notes. With 120 notes the minimum
    // is 120, which keeps first() within the list.
    for (const NoteSummary &target : notes.first(std::min(listedBacklinks, notes.size()))) {
        // Links are matched by the key of the file's base name, so notes of the same name in
        // different folders list the same linking notes.
        const QString key = WikiLinks::key(NotePaths::baseName(target->path));
        QStringList linking;
        for (const NoteSummary &note : notes) {
            if (note->linkKeys.contains(key))
                linking.append(note->relativePath().toString());
        }
        if (!linking.isEmpty())
            lines.append(target->relativePath() % u" ← "_s % linking.join(", "_L1));
    }
}

/// Adds a line to a note and measures how the index follows.
void edit(NoteIndexer &indexer, const QString &root, const QSet<QString> &excluding, const QString &note)
{
    const auto contents = FileContents::read(note);
    if (!contents || !TextDecoding::decode(*contents, TextDecoding::Encoding::Utf8)) { // the new line is
        printLine(u"読めません: "_s + note);
        return;
    }
    // The leading line break keeps the addition off an unfinished last line, and the time makes it
    // differ from one second to the next. It stays in the note after the measurement.
    const QByteArray line = u"\n計測のために足した行 %1。\n"_s.arg(QDateTime::currentSecsSinceEpoch()).toUtf8();
    if (const auto written = FileWriter::write(note, *contents + line); !written) {
        printLine(u"書けません: "_s + note);
        return;
    }
    // The order matters: the scan has to meet the file already changed, and the save writes what
    // that scan found. Each is timed by itself.
    const double scanning = milliseconds([&] { indexer.scanFromStoreAndWait(root, excluding); });
    qint64 bytes = 0;
    const double saving = milliseconds([&] { bytes = indexer.saveAndWait(root); });
    printLine(u"1件変えて読み直す %1 ms"_s.arg(fixed(scanning)));
    printLine(u"1件変えて控えに書く %1 ms・%2 バイト・"_s.arg(fixed(saving)).arg(bytes) + described(indexer.lastSave()));
}

} // namespace

// Takes the list by value, so sorting leaves the caller's order alone. Left and right are swapped
// to put the newest first; among equal times the path decides, also descending, which makes the
// order the same on every run. Searches and backlinks below build on it.
QString IndexBench::dump(QList<NoteSummary> notes)
{
    std::sort(notes.begin(), notes.end(), [](const NoteSummary &left, const NoteSummary &right) {
        return std::tie(left->modified, left->path) > std::tie(right->modified, right->path);
    });
    QStringList lines{u"## 一覧（更新の新しい順）%1 件"_s.arg(notes.size())};
    for (const NoteSummary &note : notes)
        lines.append(listed(note));
    lines.append(u"## タグ"_s);
    appendTags(TagNode::tree(notes), {}, notes, lines);
    lines.append(u"## 検索"_s);
    for (const QString &query : {u"草津温泉"_s, u"めも"_s, u"重要なこと"_s, u"ABC"_s, u"カタカナ"_s, u"markdown notes"_s, u"締め切り -旅館"_s,
                                 u"打ち合わせ 0042"_s, u"見積もり"_s, u"decoder"_s, u"別の名前"_s, u"存在しない言葉"_s})
        appendSearch(query, notes, lines);
    lines.append(u"## リンク（このメモへのリンクを持つメモ）"_s);
    appendBacklinks(notes, lines);
    return lines.join(u'\n') + u'\n';
}

// Scans first whatever the step is, so "launch" needs no branch of its own beyond being known. The
// status is 0 in every case; what went wrong is told only in the printed lines.
int IndexBench::run(const QStringList &operands)
{
    if (operands.size() < 2) {
        printLine(u"使い方: --indexbench launch|save|edit|dump <メモのフォルダ> [<引数>]"_s);
        return 0;
    }
    const QString step = operands[0];
    const QString root = QFileInfo(operands[1]).absoluteFilePath();
    // Without cleaning, "/notes/" would give "/notes//_Attachments" as the excluded folder, which
    // differs as text from "/notes/_Attachments". All steps get this same form of the root.
    const QString cleanRoot = QDir::cleanPath(root);
    const QSet<QString> excluding{cleanRoot + "/_Attachments"_L1};
    NoteIndexer indexer(AppIdentity::cachesFolder() + "/notes-index-v2.sqlite"_L1);
    QList<NoteSummary> notes;
    const double launch = milliseconds([&] { notes = indexer.scanFromStoreAndWait(cleanRoot, excluding); });
    printLine(u"一覧ができるまで %1 ms（%2 件）"_s.arg(fixed(launch)).arg(notes.size()));

    if (step == "save"_L1) {
        qint64 bytes = 0;
        const double saving = milliseconds([&] { bytes = indexer.saveAndWait(cleanRoot); });
        printLine(u"控えに書く %1 ms・%2 バイト・"_s.arg(fixed(saving)).arg(bytes) + described(indexer.lastSave()));
    } else if (step == "edit"_L1 && operands.size() > 2) {
        edit(indexer, cleanRoot, excluding, QFileInfo(operands[2]).absoluteFilePath());
    } else if (step == "dump"_L1 && operands.size() > 2) {
        const auto written = FileWriter::write(QFileInfo(operands[2]).absoluteFilePath(), dump(notes).toUtf8());
        printLine((written ? u"書き出しました: "_s : u"書けません: "_s) + operands[2]);
    } else if (step != "launch"_L1) {
        printLine(u"分からない段階: "_s + step);
    }
    return 0;
}
