/*
 * Checks how a text is divided into list levels, tables, callouts, footnotes and front matter.
 * Small helpers parse the text anew and write the part in question as a short list or string, so
 * that a failed check shows at once what was found. Line numbers in them count from 0.
 */
#include "core/markdown/DocumentStructure.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

QList<int> listLevels(const QString &text)
{
    QList<int> levels;
    // Lines that aren't list items add nothing, so the result has one level for each item and not
    // for each line.
    for (const StructureLine &line : DocumentStructure(text).lines) {
        if (line.kind.isListItem())
            levels.append(line.level);
    }
    return levels;
}

/// Each table as "first-last".
QString tableLines(const QString &text)
{
    QStringList tables;
    for (const TableBlock &table : DocumentStructure(text).tables)
        tables.append(u"%1-%2"_s.arg(table.firstLine).arg(table.lastLine));
    return tables.join(u' ');
}

/// Each callout as "first-last", its kind (-1: none), and its marker as written.
QString calloutLines(const QString &text)
{
    QStringList callouts;
    for (const CalloutBlock &callout : DocumentStructure(text).callouts) {
        // The marker is cut out of the source by its range, which also checks that the range
        // covers the brackets and a fold sign behind them.
        callouts.append(u"%1-%2 %3 %4"_s.arg(callout.firstLine).arg(callout.lastLine).arg(callout.kind ? int(*callout.kind) : -1)
                            .arg(text.sliced(callout.marker.location, callout.marker.length)));
    }
    return callouts.join(u", ");
}

} // namespace

void Sections::blockStructure()
{
    same(u"リストの段: 空白4つの字下げも1段ずつ"_s, listLevels(u"- a\n    - b\n        - c"_s), QList<int>{0, 1, 2});
    same(u"リストの段: 空白2つの字下げは1段ずつ"_s, listLevels(u"- a\n  - b\n    - c"_s), QList<int>{0, 1, 2});
    same(u"リストの段: タブは1つで1段（Tab を2回押した項目は2段）"_s, listLevels(u"- a\n\t\t- c"_s), QList<int>{0, 2});
    // Indents of four and of two spaces both mean one level here, because the empty line ends the
    // first list and the width is judged anew.
    same(u"リストの段: 空の行をはさんだ別のリストは、それぞれの書き方で数える"_s, listLevels(u"- a\n    - b\n\n- c\n  - d"_s),
         QList<int>{0, 1, 0, 1});

    // A colon may stand at the ends of a delimiter cell, not in its middle.
    same(u"表の判定: 不正な区切り行（--:--）を表扱いして消さない"_s, tableLines(u"| A | B |\n| --:-- | --- |\n| 1 | 2 |"_s), u""_s);
    same(u"表の判定: 空行なしで並ぶ2つの表が合体せず2つに分かれる"_s,
         tableLines(u"| A | B |\n| --- | --- |\n| 1 | 2 |\n| C | D |\n| --- | --- |\n| 3 | 4 |"_s), u"0-2 3-5"_s);

    const QString note = u"# 題\n> [!TIP] 鍵の場所\n> 植木鉢の下\n>\n> 2段目\n\n本文[^1]と[^memo]と[^nai]\n\n[^memo]: 名前の注\n[^1]: 番号の注"_s;
    same(u"コールアウト: 「> [!TIP]」で始まる引用を、ヒントの1つのかたまりにする（「>」だけの行も中に入れる）"_s, calloutLines(note), u"1-4 1 [!TIP]"_s);
    same(u"コールアウト: 知らない種類は補足の見た目にして、書いてある名前を残す"_s, calloutLines(u"> [!foo] 自分の種類\n> 中身"_s), u"0-1 -1 [!foo]"_s);
    same(u"コールアウト: 小文字の種類とたたむ印（-）も読む"_s, calloutLines(u"> [!warning]-\n> たたむ印つき"_s), u"0-1 3 [!warning]-"_s);
    same(u"コールアウト: 1行目が「[!種類]」でない引用は、ふつうの引用のまま"_s, calloutLines(u"> ふつうの引用\n> [!NOTE] 2行目"_s), u""_s);
    same(u"コールアウト: 「>[!NOTE]」（> の後ろに空白なし）も読む"_s, calloutLines(u">[!NOTE]\n> 空白なし"_s), u"0-1 0 [!NOTE]"_s);
    same(u"コールアウト: タイトルだけの1行コールアウトも1つのかたまりになる"_s, calloutLines(u"# 題\n> [!IMPORTANT] 1行だけ"_s), u"1-1 2 [!IMPORTANT]"_s);

    const DocumentStructure structure(note);
    // The order of the references counts, not that of the notes: 1 comes first and memo second.
    // nai has no note and gets no number.
    same(u"脚注: 本文に出てくる順に番号を振る（注の無い名前には振らない）"_s, structure.footnoteNumbers, QHash<QString, int>{{u"1"_s, 1}, {u"memo"_s, 2}});
    same(u"脚注: 行の頭の「[^名前]: 」を注の行にする"_s, structure.footnoteNames.value(8), u"memo"_s);
    const DocumentStructure withCode(u"# 題\nコード `[^a]` と本文[^b]\n\n[^a]: コード内の偽参照\n[^b]: 本物\n"_s);
    // A reference inside inline code is plain text. If it counted, a would take number 1 and b
    // would get 2.
    SelfTest::report(u"脚注採番: インラインコード内の [^a] を最初の参照にしない"_s,
                     withCode.footnoteNumbers.value(u"b"_s) == 1 && !withCode.footnoteFirstReferences.contains(u"a"_s),
                     SelfTest::described(withCode.footnoteNumbers));

    // The front matter takes 4 + 8 + 4 = 16 characters, so the body begins at offset 16, with a #
    // that has nothing behind it.
    const DocumentStructure behindFrontMatter(u"---\ntags: a\n---\n#\n本文"_s, 16);
    const StructureLineKind kind = behindFrontMatter.lines[behindFrontMatter.lineIndex(16)].kind;
    SelfTest::report(u"前書き: 直後の空白なし # も見出しとして扱う"_s, kind.type == StructureLineKind::Heading && kind.level == 1,
                     QString::number(kind.type));
}
