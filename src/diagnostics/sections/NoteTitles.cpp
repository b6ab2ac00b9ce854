/*
 * Checks how a note's title and its file name follow each other, and some neighbouring text rules:
 * templates, placeholder names, tags and image widths. A title is added from the file name when
 * the text has none at its top, and a changed title in turn asks for a new file name. The two
 * directions must agree, or opening and editing a note would rename it by itself. The helpers turn
 * absent results into a visible placeholder, so that cases can be compared as strings.
 */
#include "core/markdown/FileNamer.h"
#include "core/markdown/ImageLine.h"
#include "core/markdown/MarkdownText.h"
#include "core/markdown/TemplateText.h"
#include "core/markdown/TitleLine.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

QString titled(const QString &text, const QString &name = u"名前"_s)
{
    return TitleLine::adding(text, name);
}

QString wantedName(const QString &text, const QString &current)
{
    // The placeholder stands for no renaming, which differs from a wish for an empty name.
    return FileNamer::desiredBaseName(text, current).value_or(u"（そのまま）"_s);
}

QString firstTitle(const QString &text)
{
    const auto heading = FileNamer::firstHeading1(text);
    return heading ? heading->title : u"（なし）"_s;
}

QString titlePlace(const QString &text)
{
    const auto place = TitleLine::locate(text, TitleLine::frontMatterEnd(text));
    if (!place)
        return u"（なし）"_s;
    // Printed as start+length, first for the heading mark and then for the whole line.
    return u"%1+%2 %3+%4"_s.arg(place->marker.location).arg(place->marker.length).arg(place->line.location).arg(place->line.length);
}

void titlesFromNames()
{
    // The heading comes after body text, so it must count neither as the title nor as a source for
    // the file name.
    const QString below = u"買うもの\n- 牛乳\n\n# 来週の予定\n- 月曜"_s;
    // What decides is the first line that is not blank, after any front matter. If it equals the
    // file name it just gets a # in front; otherwise a title and a blank line go on top. A text
    // that already starts with a blank line uses that one as the gap.
    const struct {
        QString name, text, expected;
        QString fileName = u"名前"_s;
    } rows[] = {
        {u"見出し1の無いメモには題を足す"_s, u"本文\n"_s, u"# 名前\n\n本文\n"_s},
        {u"見出し2で始まるメモにも題を足す"_s, u"## 小見出し\n本文"_s, u"# 名前\n\n## 小見出し\n本文"_s},
        {u"見出し1のあるメモはそのまま"_s, u"# 題\n本文"_s, u"# 題\n本文"_s},
        {u"途中に見出し1のあるメモには、上に題を足す"_s, u"本文\n# 題\n"_s, u"# 名前\n\n本文\n# 題\n"_s},
        {u"空のメモは題だけ"_s, u""_s, u"# 名前"_s},
        {u"1行目がファイル名と同じなら、その行を題にする"_s, u"名前\n\n本文"_s, u"# 名前\n\n本文"_s},
        {u"空行の後の1行目がファイル名と同じでも、その行を題にする"_s, u"\n名前\n本文"_s, u"\n# 名前\n本文"_s},
        {u"空行で始まるメモは空行を足さない"_s, u"\n本文"_s, u"# 名前\n\n本文"_s},
        {u"前書き（YAML）の後ろに足す"_s, u"---\ntitle: x\ntags:\n  - a\n---\n本文\n"_s,
         u"---\ntitle: x\ntags:\n  - a\n---\n# 名前\n\n本文\n"_s},
        {u"いちばん上の水平線は前書きと取り違えない"_s, u"---\n住所 〒123-4567\n---\n本文\n"_s,
         u"# 名前\n\n---\n住所 〒123-4567\n---\n本文\n"_s},
        {u"下線の続く名前も題にできる"_s, u"本文"_s, u"# てすと____\n\n本文"_s, u"てすと____"_s},
        {u"見出し1の上に本文があるメモは、いちばん上にファイル名の題を見せる"_s, below, u"# メモ\n\n"_s + below, u"メモ"_s},
        {u"下線を含む名前はそのまま題にできる"_s, u"本文"_s, u"# みどり台_7期_役員\n\n本文"_s, u"みどり台_7期_役員"_s},
        {u"開き直しても前書きの前に題を足さない"_s, u"---\ntags: a\n---\n# 題\n本文"_s, u"---\ntags: a\n---\n# 題\n本文"_s},
    };
    for (const auto &row : rows)
        same(row.name, titled(row.text, row.fileName), row.expected);

    // These names hold characters that Markdown could read as emphasis, code or highlighting.
    // Adding the title and reading it back must return the same name, otherwise the first edit
    // would rename the file.
    for (const QString &name : {u"てすと____"_s, u"みどり台_7期_役員"_s, u"気分を整える香り。_SORA_ソラ_-_Less_is_gentle"_s,
                                u"**太字**の名前"_s, u"a `code`"_s, u"==x== ~~y~~"_s, u"20210207_【手しごと】drip"_s})
        same(u"足した題のままなら、編集してもファイル名は変わらない（"_s + name + u"）"_s, wantedName(titled(u"本文"_s, name), name),
             u"（そのまま）"_s);

    same(u"見出し1の上に本文があるメモは、途中の見出し1を題にしない"_s, firstTitle(below), u"（なし）"_s);
    same(u"見出し1の上に本文があるメモは、編集しても途中の見出しの名前にしない"_s, wantedName(below, u"メモ"_s), u"（そのまま）"_s);
}

} // namespace

void Sections::noteTitles()
{
    same(u"{{日付}}・{{時刻}} を作るときの日時にする（ほかの {{ }} はそのまま）"_s,
         TemplateText::fill(u"# {{日付}} 定例\n\n開始 {{時刻}}\n{{ほか}}"_s, QDateTime(QDate(2026, 1, 5), QTime(9, 3))),
         u"# 2026-01-05 定例\n\n開始 09:03\n{{ほか}}"_s);

    // One mark is added for each name, in order. Only the placeholder alone or followed by a space
    // and a number counts, so 12 passes and 2a does not.
    QString untitled;
    for (const QString &name : {u"無題のメモ"_s, u"無題のメモ 12"_s, u"無題のメモについて"_s, u"無題"_s, u"無題のメモ 2a"_s})
        untitled += FileNamer::isUntitled(name) ? u'○' : u'×';
    same(u"アプリが付けた仮の名前を見分ける"_s, untitled, u"○○×××"_s);

    titlesFromNames();

    same(u"足した題を書き換えたら、ファイル名はそれに合わせる"_s, wantedName(u"# 新しい名前\n\n本文"_s, u"てすと____"_s), u"新しい名前"_s);
    same(u"ずれているファイルは「変える名前がある」＝一致していない"_s, wantedName(u"# MIDORI ABOUT\n本文"_s, u"MIDORI_ABOUT"_s), u"MIDORI ABOUT"_s);
    // Three results are joined, so three placeholders in a row mean that none of the cases asks
    // for a new name.
    same(u"一致・題なし・題が空は、一致している扱い"_s,
         wantedName(u"# 会議\n本文"_s, u"会議"_s) + wantedName(u"本文だけ"_s, u"何か"_s) + wantedName(u"# \n本文"_s, u"無題のメモ"_s),
         u"（そのまま）"_s.repeated(3));
    same(u"題の中の下線は名前のまま（外さない）"_s, firstTitle(u"# 気分を整える香り。_SORA_ソラ_-_Less"_s), u"気分を整える香り。_SORA_ソラ_-_Less"_s);
    same(u"前書きの下の見出し1は題になる"_s, firstTitle(u"---\n出典: x\n---\n# 題\n本文"_s), u"題"_s);
    // The line starts at 1, after the blank one. The mark with its space is 2 long, and the line
    // is 4 with its trailing space but without the line break.
    same(u"題の行の場所"_s, titlePlace(u"\n# 題 \n本文"_s), u"1+2 1+4"_s);
    same(u"本文で始まるメモに題の行は無い"_s, titlePlace(u"本文\n# 題"_s), u"（なし）"_s);
    same(u"ウインドウの名前も同じ決まり"_s,
         QStringList{FileNamer::displayTitle(u"# \n\n本文"_s, u"無題のメモ"_s),
                     FileNamer::displayTitle(u"---\ntags: a\n---\n# **題** です\n本文"_s, u"x"_s),
                     FileNamer::displayTitle(u"本文だけ"_s, u"ファイル名"_s)},
         QStringList{u"無題のメモ"_s, u"題 です"_s, u"ファイル名"_s});

    // Tags come in order of first appearance and once each, so the second #仕事 adds nothing. A #
    // inside a word, an address or code makes no tag, nor do digits alone.
    same(u"タグの抽出"_s,
         MarkdownText::tags(u"#最初のタグ\n本文 #仕事 と #仕事/議事録 と #Private。#仕事\n# 見出しはタグではない\n`#code` は対象外 C#言語 "
                            "https://example.com/#anchor #123\n（#括弧内）\n```\n#コード内\n```"),
         QStringList{u"最初のタグ"_s, u"仕事"_s, u"仕事/議事録"_s, u"Private"_s, u"括弧内"_s});

    const QString image = ImageLine::resized(u"![説明](photo.png)", 320).value_or(QString());
    // The second image is appended to see that the width of 320 stays with the first.
    const auto tokens = ImageLine::tokens(QString(image + u" ![[other.jpg]]"_s)).value_or(QList<ImageLine::Token>());
    SelfTest::report(u"画像ごとの幅を同じ行の別画像と区別して読む"_s,
                     tokens.size() == 2 && tokens[0].manualWidth == 320 && tokens[0].label == u"説明" && !tokens[1].manualWidth, image);
    // Passing no width must remove exactly what setting 320 had added.
    same(u"画像を設定に従わせると元のMarkdownに戻る"_s, ImageLine::resized(image, {}).value_or(QString()), u"![説明](photo.png)"_s);
}
