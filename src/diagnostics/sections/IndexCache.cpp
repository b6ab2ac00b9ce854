/*
 * Checks that the stored note index gives the same list as reading the notes, writes just what
 * changed, and is rebuilt when it can't be used. IndexCache lays out a folder of notes and takes
 * it through a series of steps, with a fresh NoteIndexer standing for a new start of the program.
 * The steps share that folder, so later ones build on the notes and rows left by earlier ones. A
 * separate check ties the rules for reading facts from a note to a version number.
 */
#include "core/notes/Checksum.h"
#include "core/notes/NoteIndexStore.h"
#include "core/notes/NoteIndexer.h"
#include "core/notes/SearchBytes.h"
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using SelfTest::report;
using SelfTest::same;
using Notes = QList<NoteSummary>;

namespace {

QString described(const std::optional<NoteIndexer::Save> &save)
{
    // No save at all gives なし, which differs from a save that wrote zero rows. Save{5, 0, false}
    // reads "5 書いた・0 消した・変わった分".
    return save ? u"%1 書いた・%2 消した・%3"_s.arg(save->written).arg(save->removed).arg(save->replacedAll ? u"全部"_s : u"変わった分"_s) : u"なし"_s;
}

/// All that is known of a note, except its dates.
QStringList facts(const NoteSummary &note)
{
    // Sorted so that two notes with the same links compare equal whatever order the keys come in.
    QStringList keys = note->linkKeys;
    keys.sort();
    const SearchableText::Content &texts = note->texts.content();
    return {note->title, note->snippet, note->folder, note->tags.join(u','), note->tagKeys.join(u','), SearchBytes::text(texts.search()),
            SearchBytes::text(texts.plain()), texts.written(), keys.join(u','),
            note->attachment ? u"%1 %2"_s.arg(int(note->attachment->kind)).arg(note->attachment->target) : QString(),
            note->attachmentNames.join(u','), QString::number(note->openTaskCount), note->taskSnippet};
}

// Makes one line per note, with its times to the nanosecond, so two lists agree only if paths,
// times and facts do. Sorting keeps the order of the list out of the comparison.
QStringList shape(const Notes &notes)
{
    QStringList shape;
    for (const NoteSummary &note : notes)
        shape.append(note->path + u'|' + QString::number(note->modified.nanoseconds) + u'|' + QString::number(note->created.nanoseconds) + u'|'
                     + facts(note).join(u'|'));
    shape.sort();
    return shape;
}

/// Thirty-three notes and their index, from one start of the program to the next.
class IndexCache {
public:
    IndexCache()
    {
        // With the three files below this makes 33 notes, the number the first checks count on.
        // One arg call fills in every %1 of the text.
        for (int number = 1; number <= 30; ++number) {
            write(noteName(number), u"# 題%1\n\n#仕事/議事録 #タグ%1\n本文 %1 の**重要**な文と ｶﾀｶﾅ 😀。[[メモ1]] と [別](仕事/メモ2.md)\n"
                                     "![絵](attachments/a%1.png)\n- [ ] やること%1\n"_s.arg(number));
        }
        write(u"空.md"_s, QString());
        write(u"記号なし.md"_s, u"題のないメモ\nふつうの文だけ"_s);
        // Names that would tear a list of names apart.
        write(u"変な名前.md"_s, u"# 変な名前\n[別](仕事/a%0Ab%1Fc.md) と ![絵](attachments/x%0Ay%1Fz.png) と [[\"引用\"のメモ]]\n"_s);
    }

    // The order matters: changedRows removes a note, so later counts are 32 rather than 33, and
    // otherStamp looks at a note that neither changedRows nor interrupted rewrote.
    void run()
    {
        written();
        changedRows();
        interrupted();
        otherStamp();
        otherFolder();
        damaged();
    }

private:
    // Odd numbers lie in the root and even ones in 仕事: 1 gives メモ1.md, 2 gives 仕事/メモ2.md.
    static QString noteName(int number) { return (number % 2 ? u"メモ%1.md"_s : u"仕事/メモ%1.md"_s).arg(number); }
    QString root() const { return m_folder.filePath(u"メモ"_s); }
    // Kept beside the notes folder, not in it, so the index is no part of what a scan of root()
    // covers.
    QString store() const { return m_folder.filePath(u"控え/notes-index.sqlite"_s); }
    QString path(const QString &name) const { return root() + u'/' + name; }
    void write(const QString &name, const QString &text) const { ScratchFiles::write(path(name), text.toUtf8()); }
    // Gives なし for a note that isn't in the list, so absence can be compared like a title.
    QString title(const Notes &notes, const QString &name) const
    {
        const auto found = std::find_if(notes.begin(), notes.end(), [&](const NoteSummary &note) { return note->path == path(name); });
        return found == notes.end() ? u"なし"_s : (*found)->title;
    }
    static qsizetype halfDone(const Notes &notes)
    {
        return std::count_if(notes.begin(), notes.end(), [](const NoteSummary &note) { return note->title.startsWith(u"途中の題"_s); });
    }

    void written()
    {
        NoteIndexer first(store());
        // No saveAndWait follows, yet a full save is expected: this scan writes the store itself,
        // unlike the scans from the store below, which are followed by an explicit save.
        const Notes read = first.scanAndWait(root());
        same(u"控え: 最初は全部のメモを書く"_s, described(first.lastSave()), u"33 書いた・0 消した・全部"_s);
        NoteIndexer second(store());
        const Notes stored = second.scanFromStoreAndWait(root());
        report(u"控え: 控えから作った一覧は、読み直した一覧と同じ"_s, stored.size() == 33 && shape(stored) == shape(read), QString::number(stored.size()));
        second.saveAndWait(root());
        same(u"控え: 変わっていなければ何も書かない"_s, described(second.lastSave()), u"なし"_s);
        same(u"控え: メモのフォルダを見なくても、控えだけで一覧を作れる"_s, shape(NoteIndexer(store()).loadAndWait(root())) == shape(read), true);
    }

    void changedRows()
    {
        NoteIndexer indexer(store());
        indexer.scanFromStoreAndWait(root());
        write(u"メモ1.md"_s, u"# 変えた題\n\n新しい本文\n"_s);
        indexer.updateAndWait({path(u"メモ1.md"_s)}, root());
        indexer.saveAndWait(root());
        same(u"控え: 1件変えたら、その1件だけ書く"_s, described(indexer.lastSave()), u"1 書いた・0 消した・変わった分"_s);
        QFile::remove(path(u"仕事/メモ2.md"_s));
        indexer.updateAndWait({path(u"仕事/メモ2.md"_s)}, root());
        indexer.saveAndWait(root());
        same(u"控え: 消したメモは、その行だけ消す"_s, described(indexer.lastSave()), u"0 書いた・1 消した・変わった分"_s);

        NoteIndexer next(store());
        const Notes notes = next.scanFromStoreAndWait(root());
        next.saveAndWait(root());
        // Four values in one comparison: 33 notes less the removed one, the new title, なし for the
        // note that is gone, and なし again for a save that had nothing to write.
        same(u"控え: 次の起動で、変えたメモは新しい題で出て、消したメモは出ない（読み直しもしない）"_s,
             QStringList{QString::number(notes.size()), title(notes, u"メモ1.md"_s), title(notes, u"仕事/メモ2.md"_s), described(next.lastSave())},
             QStringList{u"32"_s, u"変えた題"_s, u"なし"_s, u"なし"_s});
    }

    void interrupted()
    {
        {
            NoteIndexer indexer(store());
            indexer.scanFromStoreAndWait(root());
            QSet<QString> changed;
            // These odd numbers leave out メモ1, already rewritten, and メモ2, already removed, so
            // five notes change and the total stays at 32.
            for (const int number : {3, 5, 7, 9, 11}) {
                write(noteName(number), u"# 途中の題%1\n"_s.arg(number));
                changed.insert(path(noteName(number)));
            }
            indexer.updateAndWait(changed, root());
            // This save breaks off partway. The block then ends the indexer that knew of the five
            // changes, so the next one has just the store and the files to go by.
            indexer.saveAndWait(root(), 2);
        }
        const Notes stored = NoteIndexer(store()).loadAndWait(root());
        report(u"控え: 書いている途中で止まっても、半分だけ書かれない"_s, stored.size() == 32 && halfDone(stored) == 0,
               u"%1 %2"_s.arg(stored.size()).arg(halfDone(stored)));
        NoteIndexer next(store());
        const Notes notes = next.scanFromStoreAndWait(root());
        next.saveAndWait(root());
        // The five titles come from the files, and Save{5, 0, false} shows the store being patched
        // rather than replaced: the other 27 rows are still good.
        report(u"控え: 止まったあとの起動でも一覧は正しく、入らなかった分だけ書き直す"_s,
               halfDone(notes) == 5 && next.lastSave() == NoteIndexer::Save{5, 0, false}, described(next.lastSave()));
    }

    void otherStamp()
    {
        {
            // The stored titles all become "old", so a list built from these rows would give
            // itself away. The block lets go of the database before the indexer opens the same
            // file.
            auto database = Sqlite::Database::open(store(), 0).first;
            database->run("UPDATE notes SET title = 'old'; UPDATE meta SET value = 'other' WHERE key = 'stamp'");
        }
        NoteIndexer indexer(store());
        const Notes notes = indexer.scanFromStoreAndWait(root());
        indexer.saveAndWait(root());
        // The earlier steps didn't rewrite note 13, so its file still says 題13. The true in Save
        // means that the 32 rows replaced the whole store.
        report(u"控え: 作ったときの印が違う控えは使わず、読み直して入れ替える"_s,
               title(notes, u"メモ13.md"_s) == u"題13"_s && indexer.lastSave() == NoteIndexer::Save{32, 0, true}, described(indexer.lastSave()));
    }

    void otherFolder()
    {
        // The .. climbs out of root(), so these notes land in a folder beside it, the one that
        // other names below.
        for (int number = 1; number <= 3; ++number)
            write(u"../別のメモ/別%1.md"_s.arg(number), u"# 別%1\n"_s.arg(number));
        const QString other = m_folder.filePath(u"別のメモ"_s);
        NoteIndexer indexer(store());
        indexer.scanFromStoreAndWait(root());
        indexer.scanAndWait(other);
        // A new indexer loads the store, so the count is of rows on disk and not of the list the
        // first one holds.
        const qsizetype count = NoteIndexer(store()).loadAndWait(other).size();
        report(u"控え: 別のフォルダを開いたら、そのフォルダの分だけに入れ替える"_s,
               count == 3 && indexer.lastSave() == NoteIndexer::Save{3, 0, true}, QString::number(count));
    }

    void damaged()
    {
        const QString broken = m_folder.filePath(u"壊れた控え.sqlite"_s);
        // These bytes aren't an SQLite database. The file has a path of its own, so this step
        // doesn't depend on what otherFolder left in the shared store.
        ScratchFiles::write(broken, QByteArray(20000, 'Z'));
        const Notes read = NoteIndexer(broken).scanAndWait(root());
        // A second start must find a usable store where the broken file was: the same list as from
        // the files, and nothing left to save.
        NoteIndexer next(broken);
        const Notes stored = next.scanFromStoreAndWait(root());
        next.saveAndWait(root());
        report(u"控え: 壊れて読めない控えは、メモのファイルから作り直す"_s, read.size() == 32 && shape(stored) == shape(read) && !next.lastSave(),
               u"%1 %2"_s.arg(read.size()).arg(stored.size()));
    }

    // Ready before the constructor body writes into it, and deleted with its contents when the
    // object goes.
    const QTemporaryDir m_folder;
};

/// Who changes what is read from a note must raise the version too, or old indexes go on with the old results.
void rulesVersion()
{
    const QString sample =
        u"---\ntitle: 前書き\ntags: [前書きのタグ, \"#引用符のタグ\"]\n---\n# 作り方の**見本**　ＡＢＣ ｶﾀｶﾅ\n#仕事/議事録 #Idea\n\n## 見出し2\n"
        "ふつうの文。**太字** と ==強調== と ~~取り消し~~ と `コード` と *斜体*。[表示名](https://example.com/a?b=1) と [別のメモ](フォルダ/別のメモ.md) と [括弧\\]のある[注\\]1]名前](フォルダ/括弧.md)。\n"
        "[[リンク先]] と [[リンク先2|別の名前]]\n![絵](attachments/Photo%201.PNG) [資料](attachments/資料.pdf)\n- [ ] やること1\n- [x] 済んだこと\n"
        "1. 番号つき\n> 引用の文\n\n> [!TIP] コールアウトの題\n> 中身[^1]\n---\n```swift\nlet x = 1 // #コードの中 - [ ] コードの中\n```\n"
        "| 表 | 値 |\n|---|---|\n| 草津 温泉 | 12,000円 |\n\n[^1]: 脚注の文"_s;
    const NoteSummary note = NoteSummary::make(u"/見本/メモ/作り方.md"_s, sample, {}, {}, u"/見本"_s);
    // The separator keeps neighbouring fields apart: without it, "ab" then "c" would give the same
    // sum as "a" then "bc".
    const qint64 fingerprint = Checksum().add(facts(note).join(u'\u001E').toUtf8()).value();
    // The two numbers are pinned together. A change in what facts returns for the sample moves the
    // fingerprint and fails here, until the version is raised and both expected values are brought
    // up to date.
    report(u"控え: 題・抜粋・検索用の文の作り方を変えたら、作り方の版を上げる"_s,
           NoteIndexStore::rulesVersion == 19 && fingerprint == -5131664226838365166, u"版 %1・結果の印 %2"_s.arg(NoteIndexStore::rulesVersion).arg(fingerprint));
}

} // namespace

void Sections::indexCache()
{
    IndexCache().run();
    rulesVersion();
}
