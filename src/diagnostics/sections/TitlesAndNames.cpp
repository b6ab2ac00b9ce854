/*
 * Checks how a note's title and its file name follow each other. One part covers the names
 * themselves: dates in templates, provisional names, and characters or words that a file system
 * may refuse. The other adds titles to notes with TitleLine::adding and asks FileNamer whether the
 * result would rename the file. Small wrappers turn optional results into strings, so that a
 * missing value can be compared like any other.
 */
#include "core/markdown/FileNamer.h"
#include "base/PortableName.h"
#include "core/markdown/TemplateText.h"
#include "core/markdown/TitleLine.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

// Stands for an empty optional. Being a visible word, it cannot be mistaken for a title or name
// that is present but empty.
const QString nothing = u"(なし)"_s;

// Gives the name the file should change to. The word for nothing means that no change is wanted,
// either because the name already fits or because the note has no title to take one from.
QString desired(const QString &text, const QString &name)
{
    return FileNamer::desiredBaseName(text, name).value_or(nothing);
}

QString heading(const QString &text)
{
    const auto found = FileNamer::firstHeading1(text);
    return found ? found->title : nothing;
}

QString titleLine(const QString &text)
{
    // The search starts behind the front matter. The result reads as marker offset+length, then
    // line offset+length.
    const auto title = TitleLine::locate(text, TitleLine::frontMatterEnd(text));
    return title ? u"%1+%2 %3+%4"_s.arg(title->marker.location).arg(title->marker.length).arg(title->line.location).arg(title->line.length)
                 : nothing;
}

void names()
{
    same(u"{{日付}}・{{時刻}} を作るときの日時にする（ほかの {{ }} はそのまま）"_s,
         TemplateText::fill(u"# {{日付}} 定例\n\n開始 {{時刻}}\n{{ほか}}"_s, QDateTime({2026, 1, 5}, {9, 3})),
         u"# 2026-01-05 定例\n\n開始 09:03\n{{ほか}}"_s);

    QStringList untitled = {u"無題のメモ"_s, u"無題のメモ 12"_s, u"無題のメモについて"_s, u"無題"_s, u"無題のメモ 2a"_s};
    // Leaves the names that count as provisional: the bare name or the name with a number. "無題のメモ
    // 2a" drops out because its suffix is not purely a number.
    untitled.removeIf([](const QString &name) { return !FileNamer::isUntitled(name); });
    same(u"アプリが付けた仮の名前を見分ける"_s, untitled, QStringList{u"無題のメモ"_s, u"無題のメモ 12"_s});

    SelfTest::report(u"ずれているファイルは「変える名前がある」＝一致していない"_s,
                     desired(u"# MIDORI ABOUT\n本文"_s, u"MIDORI_ABOUT"_s) != nothing, QString());
    same(u"一致・題なし・題が空は、一致している扱い"_s,
         QStringList{desired(u"# 会議\n本文"_s, u"会議"_s), desired(u"本文だけ"_s, u"何か"_s), desired(u"# \n本文"_s, u"無題のメモ"_s)},
         QStringList(3, nothing));
    // The file name spells ö as o followed by U+0308. Compared character by character it would
    // differ from the title and cause a pointless rename.
    same(u"2文字で書かれた字も、ファイル名と題で同じ字"_s, desired(u"# Blöd\n"_s, u"Blo\u0308d"_s), nothing);
    same(u"題からは隠れるファイル名を作らない"_s, FileNamer::sanitize(u"... .gitignore の書き方"_s), u"gitignore の書き方"_s);
    QStringList portable;
    for (const QString &name : {u"何故?\t<夜>"_s, u"aux"_s, u"Com1.月.md"_s, u"完了."_s, u"con 2.md"_s, u"com0"_s, u"10:19"_s})
        portable.append(portableName(name));
    // The four refused characters in the first name each become a hyphen. Reserved device names
    // count up to the first dot, so "Com1.月.md" gets its hyphen after Com1, while "con 2.md" and
    // "com0" are not reserved and stay.
    same(u"ほかのシステムのドライブが断る名前は、受け入れる名前にする"_s, portable,
         QStringList{u"何故---夜-"_s, u"aux-"_s, u"Com1-.月.md"_s, u"完了-"_s, u"con 2.md"_s, u"com0"_s, u"10-19"_s});
}

void titles()
{
    const QString note = u"買うもの\n- 牛乳\n\n# 来週の予定\n- 月曜"_s;
    // The expected texts fix the spacing: an added title is followed by one blank line. "\n本文"
    // already starts with one, so it becomes "# 名前\n\n本文" and not a text with two.
    const struct {
        QString name, text, title, expected;
    } added[] = {
        {u"見出し1の無いメモには題を足す"_s, u"本文\n"_s, u"名前"_s, u"# 名前\n\n本文\n"_s},
        {u"見出し2で始まるメモにも題を足す"_s, u"## 小見出し\n本文"_s, u"名前"_s, u"# 名前\n\n## 小見出し\n本文"_s},
        {u"見出し1のあるメモはそのまま"_s, u"# 題\n本文"_s, u"名前"_s, u"# 題\n本文"_s},
        {u"途中に見出し1のあるメモには、上に題を足す"_s, u"本文\n# 題\n"_s, u"名前"_s, u"# 名前\n\n本文\n# 題\n"_s},
        {u"空のメモは題だけ"_s, u""_s, u"名前"_s, u"# 名前"_s},
        {u"1行目がファイル名と同じなら、その行を題にする"_s, u"名前\n\n本文"_s, u"名前"_s, u"# 名前\n\n本文"_s},
        {u"空行の後の1行目がファイル名と同じでも、その行を題にする"_s, u"\n名前\n本文"_s, u"名前"_s, u"\n# 名前\n本文"_s},
        {u"空行で始まるメモは空行を足さない"_s, u"\n本文"_s, u"名前"_s, u"# 名前\n\n本文"_s},
        {u"前書き（YAML）の後ろに足す"_s, u"---\ntitle: x\ntags:\n  - a\n---\n本文\n"_s, u"名前"_s,
         u"---\ntitle: x\ntags:\n  - a\n---\n# 名前\n\n本文\n"_s},
        {u"いちばん上の水平線は前書きと取り違えない"_s, u"---\n住所 〒123-4567\n---\n本文\n"_s, u"名前"_s,
         u"---\n住所 〒123-4567\n---\n本文\n"_s},
        {u"ほかのアプリの前書き（---の後の空白、コロンのある名前）も前書き"_s, u"--- \nms:assetid: x\n--- \n本文"_s, u"名前"_s, u"--- \nms:assetid: x\n--- \n# 名前\n\n本文"_s},
        {u"+++ の前書きの上には何も足さない"_s, u"+++\na = 1\n+++\n本文"_s, u"名前"_s, u"+++\na = 1\n+++\n本文"_s},
        {u"下に === のある1行目は題"_s, u"会議\n====\n本文"_s, u"名前"_s, u"会議\n====\n本文"_s},
        {u"下線の続く名前も題にできる"_s, u"本文"_s, u"てすと____"_s, u"# てすと____\n\n本文"_s},
        {u"見出し1の上に本文があるメモは、いちばん上にファイル名の題を見せる"_s, note, u"メモ"_s, u"# メモ\n\n"_s + note},
        {u"下線を含む名前はそのまま題にできる"_s, u"本文"_s, u"みどり台_7期_役員"_s, u"# みどり台_7期_役員\n\n本文"_s},
    };
    for (const auto &row : added)
        same(row.name, TitleLine::adding(row.text, row.title), row.expected);

    // The lines between the two rules are not YAML fields, so they must not be taken for front
    // matter with a title added below.
    const QString rules = u"---\n## 見出し\n[リンク](https://example.com)\n---\n本文"_s;
    same(u"1行目が区切り線のメモには題を足さない"_s, TitleLine::adding(rules, u"題"), rules);
    // Adding a title must change nothing the second time, or each opening would grow the note.
    const QString titled = u"---\ntags: a\n---\n# 題\n本文"_s;
    same(u"開き直しても前書きの前に題を足さない"_s, TitleLine::adding(titled, u"題"), titled);

    // These names contain characters that are also Markdown. If the title were read without them,
    // "**太字**の名前" would turn into "太字の名前" and the file would be renamed by an unrelated edit.
    for (const QString &name : {u"てすと____"_s, u"みどり台_7期_役員"_s, u"気分を整える香り。_SORA_ソラ_-_Less_is_gentle"_s, u"**太字**の名前"_s,
                                u"a `code`"_s, u"==x== ~~y~~"_s, u"20210207_【手しごと】drip"_s})
        same(u"足した題のままなら、編集してもファイル名は変わらない（"_s + name + u"）"_s, desired(TitleLine::adding(u"本文"_s, name), name), nothing);

    same(u"足した題を書き換えたら、ファイル名はそれに合わせる"_s, desired(u"# 新しい名前\n\n本文"_s, u"てすと____"_s), u"新しい名前"_s);
    same(u"題の中の下線は名前のまま（外さない）"_s, heading(u"# 気分を整える香り。_SORA_ソラ_-_Less"_s), u"気分を整える香り。_SORA_ソラ_-_Less"_s);
    same(u"見出し1の上に本文があるメモは、途中の見出し1を題にしない"_s, heading(note), nothing);
    same(u"見出し1の上に本文があるメモは、編集しても途中の見出しの名前にしない"_s, desired(note, u"メモ"_s), nothing);
    same(u"前書きの下の見出し1は題になる"_s, heading(u"---\n出典: x\n---\n# 題\n本文"_s), u"題"_s);
    // The line starts at 1, after the empty one, and its length of 4 includes the trailing space
    // but not the line break.
    same(u"題の行の場所"_s, titleLine(u"\n# 題 \n本文"_s), u"1+2 1+4"_s);
    same(u"本文で始まるメモに題の行は無い"_s, titleLine(u"本文\n# 題"_s), nothing);
}

} // namespace

void Sections::titlesAndNames()
{
    names();
    titles();
}
