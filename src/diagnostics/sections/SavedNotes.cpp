/*
 * Checks how a note gets its title and what becomes of its text when it is saved or left. Titles
 * are tested as plain functions from text to text; the other checks open a real file through
 * DocumentSession with an editor held in memory, type into it, and compare the session's text with
 * the bytes on disk. For conflicts the order matters: open, type, change the file from outside,
 * then save.
 */
#include "core/session/DocumentSession.h"
#include "core/session/TitleSuggester.h"
#include "diagnostics/MemoryEditor.h"
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using ScratchFiles::read;
using ScratchFiles::write;
using SelfTest::same;

namespace {

// Stands for a title that was refused, so that optional results can be compared in one list of
// strings.
const QString nothing = u"(なし)"_s;

/// An open note in an editor without a window.
struct OpenNote {
    // Writes the file first, because the session opens it from disk. A note that cannot be opened
    // throws, so the checks that follow never meet a null session.
    OpenNote(const QString &path, const QString &text, bool showsTitle = true)
    {
        write(path, text.toUtf8());
        auto opened = DocumentSession::open(path, showsTitle, MemoryEditor::factory(editor));
        if (!opened)
            throw SelfTest::Missing(opened.error().text());
        session = *std::move(opened);
    }
    // Finishes the pending work as well, since callers read the file right afterwards.
    void save() const
    {
        session->saveNow();
        session->finishWork();
    }

    // Not owned here. It is filled in through the factory while the session opens, and the checks
    // type through it.
    MemoryEditor *editor = nullptr;
    std::unique_ptr<DocumentSession> session;
};

void titles()
{
    const auto clean = [](const QString &title) { return TitleSuggester::clean(title).value_or(nothing); };
    same(u"題の案: かっこ・前置き・句点を外す"_s,
         QStringList{clean(u"「ロゴ改修案」"_s), clean(u"タイトル: 予算の見直し。"_s), clean(u"# **会議メモ**\n説明の文"_s)},
         QStringList{u"ロゴ改修案"_s, u"予算の見直し"_s, u"会議メモ"_s});
    same(u"題の案: ファイル名に使えない字を置き換え、30字まで"_s, QStringList{clean(u"A/B: 案"_s), clean(u"あ"_s.repeated(50))},
         QStringList{u"A-B- 案"_s, u"あ"_s.repeated(30)});
    same(u"題の案: 空・仮の名前そのものは使わない"_s, QStringList{clean(u"  "_s), clean(u"無題のメモ"_s)}, QStringList{nothing, nothing});
    same(u"モデルが使えないときは、本文の最初の文"_s,
         TitleSuggester::firstLineTitle(u"\n\n- [ ] **来週**の打ち合わせの準備をする。資料も作る。\n次の行").value_or(nothing),
         u"来週の打ち合わせの準備をする"_s);
    same(u"表で始まるメモの題は、見出しの行の言葉"_s, TitleSuggester::firstLineTitle(u"| | |\n|-|-|\n| 曜日 | **時間** |"_s).value_or(nothing), u"曜日 時間"_s);
    same(u"画像・タグだけの行は飛ばす"_s, TitleSuggester::firstLineTitle(u"![[a.png]]\n#仕事\n本当の一行目").value_or(nothing), u"本当の一行目"_s);
    // Five letters remain; the full-width space and the line breaks are left out as well.
    same(u"本文の字数は空白を数えない"_s, TitleSuggester::bodyLength(u" あい う\n\nえ　お "), 5);
    const QString unsaid = u"![](_Attachments/screenshot-20270101-120000.png)\n#仕事 #会議/月曜 #第4四半期 "_s;
    // The picture and tags alone are longer than 50 characters, so if they counted, the first text
    // would be long enough too. Without them it has three letters and the second has fifty.
    same(u"書いている途中の題: 画像とタグは字数に入れない"_s, QList{TitleSuggester::saysEnough(unsaid + u"絵の下"_s), TitleSuggester::saysEnough(unsaid + u"あ"_s.repeated(50))},
         QList{false, true});
}

void leaving(const QString &folder)
{
    // A row holds the name of the check, the file's name, the text before and the text after
    // leaving. The file's name is part of the rule: the one note with a name of its own, 買い物, has
    // to keep its empty title.
    const struct {
        QString check, file, text, left;
    } rows[] = {
        {u"離れるとき: 短いメモは最初の行を題へ上げる（同じ文を2回並べない）"_s, u"無題のメモ"_s, u"# \n牛乳を買う\n卵も\n"_s, u"# 牛乳を買う\n卵も\n"_s},
        {u"離れるとき: 題と本文の間の空行は残す"_s, u"無題のメモ 2"_s, u"# \n\n牛乳を買う\n"_s, u"# 牛乳を買う\n\n"_s},
        {u"離れるとき: 長い行は最初の文を題にして、本文はそのまま"_s, u"無題のメモ 3"_s, u"# \n今日は雨。家で本を読んだ\n"_s, u"# 今日は雨\n今日は雨。家で本を読んだ\n"_s},
        {u"離れるとき: リストの行は題に写して、本文に残す"_s, u"無題のメモ 4"_s, u"# \n- 牛乳\n- 卵\n"_s, u"# 牛乳\n- 牛乳\n- 卵\n"_s},
        {u"離れるとき: 名前のあるメモには題を入れない"_s, u"買い物"_s, u"# \n牛乳を買う\n"_s, u"# \n牛乳を買う\n"_s},
        {u"離れるとき: 題を書いてあるメモは変えない"_s, u"無題のメモ 5"_s, u"# 自分で書いた題\n牛乳を買う\n"_s, u"# 自分で書いた題\n牛乳を買う\n"_s},
        {u"離れるとき: 本文が無いメモは変えない"_s, u"無題のメモ 6"_s, u"# \n"_s, u"# \n"_s},
        {u"離れるとき: 記号だけの題にも入れる"_s, u"無題のメモ 7"_s, u"#\n牛乳を買う\n"_s, u"# 牛乳を買う\n"_s},
    };
    for (const auto &row : rows) {
        const OpenNote note(folder + u'/' + row.file + u".md"_s, row.text);
        note.session->titleFromFirstLineIfUntitled();
        same(row.check, note.session->text(), row.left);
    }
    const auto edit = TitleSuggester::firstLineTitleEdit(u"# \n牛乳を買う\n卵も\n"_s);
    // The new first line is "# " and five letters, so the title ends at 7. No edit, or one that
    // leaves the line in the body, gives -1.
    same(u"離れるとき: 題へ上げた行と、題の終わりの位置が分かる"_s, edit && edit->promoted ? edit->titleEnd : -1, 7);
    const auto below = TitleSuggester::firstLineTitleEdit(u"---\ntags: [a]\n---\n\n買い物\n牛乳\n"_s);
    // The front matter takes 18 characters and the blank line one more, so "# " goes in at 19,
    // just before 買い物.
    same(u"離れるとき: 前書きを打ったメモでは、その下の行が題になる"_s, below ? below->replacement + QString::number(below->range.location) : QString(), u"# 19"_s);
}

void unsavedText(const QString &folder)
{
    const QString guide = folder + u"/使い方.md"_s;
    const OpenNote outside(guide, u"## 手順\n本文"_s, false);
    const QString shown = outside.session->text();
    // Opens the same file a second time, now as a note that shows its title. It writes back the
    // text just read, so the file is unchanged, and it is gone by the end of the line.
    const QString asNote = OpenNote(guide, shown).session->text();
    outside.editor->typeAtEnd(u"\n追記"_s);
    outside.save();
    // The first seven characters are "# ", the three of the file's name and two line breaks.
    same(u"外のファイル: 見出し1が無くても「# ファイル名」を足さず、直した所だけを書く"_s, QStringList{shown, asNote.first(7), read(guide)},
         QStringList{u"## 手順\n本文"_s, u"# 使い方\n\n"_s, u"## 手順\n本文\n追記"_s});

    const QString readMe = folder + u"/README.md"_s;
    const OpenNote shared(readMe, u"# README\n最初の文"_s);
    shared.editor->typeAtEnd(u"\nここで書いた分"_s);
    write(readMe, "# README\nほかのアプリが書いた分");
    // True although the note's own file was not written: the typed text has found a place in a
    // second file.
    const bool isSettled = shared.session->saveOrPreserve();
    same(u"外のファイル: ほかのアプリが書き換えていたら上書きせず、書いた分を別のファイルに残す"_s,
         QStringList{SelfTest::described(isSettled), read(readMe), read(folder + u"/README（この Mac の変更）.md"_s)},
         QStringList{u"true"_s, u"# README\nほかのアプリが書いた分"_s, u"# README\n最初の文\nここで書いた分"_s});

    // A file in the folder's place refuses everybody, the system's administrator included.
    const QString lost = folder + u"/失われる"_s;
    QDir().mkpath(lost);
    // Opened while the folder still exists; it is taken away only after the typing, so that there
    // is unsaved text to lose.
    const OpenNote stuck(lost + u"/書けない.md"_s, u"# 書けない\n最初の文"_s);
    stuck.editor->typeAtEnd(u"\n大切な追記"_s);
    QDir(lost).removeRecursively();
    write(lost, {});
    const ScratchFiles::NoRescue nowhereElse;
    const bool isSafe = stuck.session->saveOrPreserve();
    SelfTest::report(u"外のファイル: 保存も別のファイルに残すこともできないときは、閉じる前に聞けるよう知らせる"_s,
                     !isSafe && stuck.session->text().contains(u"大切な追記"_s), SelfTest::described(isSafe));

    const QString changed = folder + u"/外部変更.md"_s;
    const OpenNote mine(changed, u"# 題\n元の文"_s);
    mine.editor->replaceWholeText(u"# 題\n手元の追記"_s);
    // The byte FF does not occur in UTF-8, so this cannot be read as text.
    const QByteArray unreadable("\xFF\xFF\xFF\xFF\x80\xFF");
    write(changed, unreadable);
    mine.save();
    QFile file(changed);
    // Compares the raw bytes, as decoding them could hide a change.
    const bool isKept = file.open(QIODevice::ReadOnly) && file.readAll() == unreadable;
    SelfTest::report(u"外部変更を読み直せないときは保存を止め、手元と外部の両方を残す"_s,
                     isKept && mine.session->conflict() == DocumentSession::Conflict::ChangedElsewhere
                         && mine.session->text() == u"# 題\n手元の追記"_s,
                     mine.session->text());
}

} // namespace

// The checks share one folder, so their file names must differ. It is deleted with its contents
// when this function returns.
void Sections::savedNotes()
{
    const QTemporaryDir folder;
    titles();
    leaving(folder.path());
    unsavedText(folder.path());
}
