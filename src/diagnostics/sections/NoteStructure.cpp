/*
 * Checks how a note's text is split into structure: list levels, callouts, footnotes, tables,
 * headings and front matter. Small helpers turn the parsed blocks into short strings or number
 * lists, so that a whole result can be compared in one step. Line numbers count from 0 throughout,
 * and spans include their last line.
 */
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/MarkdownText.h"
#include "core/markdown/TitleLine.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

/// The callouts as "first-last kind name marker", apart from each other by slashes.
QString calloutsIn(const QString &text)
{
    // Indexed by the number of the callout's kind, so the names must stay in the order of that
    // enum.
    static const QStringList kinds = {u"note"_s, u"tip"_s, u"important"_s, u"warning"_s, u"caution"_s};
    QStringList result;
    for (const CalloutBlock &callout : DocumentStructure(text).callouts()) {
        // A kind that is not known prints as ?, while the name is still given as written in the
        // text. The marker is cut from the text itself, which also checks its position and length.
        result += u"%1-%2 %3 %4 %5"_s.arg(QString::number(callout.firstLine), QString::number(callout.lastLine),
                                          callout.kind ? kinds[int(*callout.kind)] : u"?"_s, callout.name,
                                          text.sliced(callout.marker.location, callout.marker.length));
    }
    return result.join(u" / "_s);
}

// Lines that are no list items are skipped, so the result has one level for each item, in text
// order.
QList<int> listLevels(const QString &text)
{
    QList<int> levels;
    const DocumentStructure structure(text);
    for (const StructureLine &line : structure.lines) {
        if (line.kind.isListItem())
            levels.append(line.level);
    }
    return levels;
}

// Gives each table as first-last, with spaces between; no table gives an empty string.
QString tables(const QString &text)
{
    QStringList result;
    for (const TableBlock &table : DocumentStructure(text).tables())
        result += u"%1-%2"_s.arg(table.firstLine).arg(table.lastLine);
    return result.join(u' ');
}

} // namespace

void Sections::noteStructure()
{
    same(u"リストの段: 空白4つの字下げも1段ずつ"_s, listLevels(u"- a\n    - b\n        - c"_s), QList<int>{0, 1, 2});
    same(u"リストの段: 空白2つの字下げは1段ずつ"_s, listLevels(u"- a\n  - b\n    - c"_s), QList<int>{0, 1, 2});
    same(u"リストの段: タブは1つで1段（Tab を2回押した項目は2段）"_s, listLevels(u"- a\n\t\t- c"_s), QList<int>{0, 2});
    // The indent width is judged for each list on its own: four spaces make one level in the first
    // list, two spaces make one in the second.
    same(u"リストの段: 空の行をはさんだ別のリストは、それぞれの書き方で数える"_s, listLevels(u"- a\n    - b\n\n- c\n  - d"_s),
         QList<int>{0, 1, 0, 1});

    const QString sample = u"# 題\n> [!TIP] 鍵の場所\n> 植木鉢の下\n>\n> 2段目\n\n本文[^1]と[^memo]と[^nai]\n\n[^memo]: 名前の注\n[^1]: 番号の注"_s;
    same(u"コールアウト: 「> [!TIP]」で始まる引用を、ヒントの1つのかたまりにする（「>」だけの行も中に入れる）"_s, calloutsIn(sample),
         u"1-4 tip TIP [!TIP]"_s);
    same(u"コールアウト: 知らない種類は補足の見た目にして、書いてある名前を残す"_s, calloutsIn(u"> [!foo] 自分の種類\n> 中身"_s), u"0-1 ? foo [!foo]"_s);
    same(u"コールアウト: 小文字の種類とたたむ印（-）も読む"_s, calloutsIn(u"> [!warning]-\n> たたむ印つき"_s), u"0-1 warning warning [!warning]-"_s);
    same(u"コールアウト: 1行目が「[!種類]」でない引用は、ふつうの引用のまま"_s, calloutsIn(u"> ふつうの引用\n> [!NOTE] 2行目"_s), QString());
    same(u"コールアウト: 「>[!NOTE]」（> の後ろに空白なし）も読む"_s, calloutsIn(u">[!NOTE]\n> 空白なし"_s), u"0-1 note NOTE [!NOTE]"_s);
    same(u"コールアウト: タイトルだけの1行コールアウトも1つのかたまりになる"_s, calloutsIn(u"# 題\n> [!IMPORTANT] 1行だけ"_s),
         u"1-1 important IMPORTANT [!IMPORTANT]"_s);

    const DocumentStructure structure(sample);
    // The notes are written in the opposite order to their references, so numbering by the notes
    // would give memo 1 instead of 2. The name nai has no note and gets no number.
    same(u"脚注: 本文に出てくる順に番号を振る（注の無い名前には振らない）"_s, structure.footnoteNumbers, QHash<QString, int>{{u"1"_s, 1}, {u"memo"_s, 2}});
    same(u"脚注: 行の頭の「[^名前]: 」を注の行にする"_s, structure.footnoteName(8), u"memo"_s);
    const DocumentStructure withCode(u"# 題\nコード `[^a]` と本文[^b]\n\n[^a]: コード内の偽参照\n[^b]: 本物\n"_s);
    SelfTest::report(u"脚注採番: インラインコード内の [^a] を最初の参照にしない"_s,
                     withCode.footnoteNumbers.value(u"b"_s) == 1 && !withCode.footnoteFirstReference(u"a"_s),
                     SelfTest::described(withCode.footnoteNumbers));

    same(u"表の判定: 不正な区切り行（--:--）を表扱いして消さない"_s, tables(u"| A | B |\n| --:-- | --- |\n| 1 | 2 |"_s), QString());
    same(u"表の判定: 空行なしで並ぶ2つの表が合体せず2つに分かれる"_s,
         tables(u"| A | B |\n| --- | --- |\n| 1 | 2 |\n| C | D |\n| --- | --- |\n| 3 | 4 |"_s), u"0-2 3-5"_s);

    QStringList titles;
    for (const OutlineItem &item : MarkdownText::outline(u"---\n# YAMLコメント\ntitle: テスト\n---\n# 題\n## 節1\n"_s))
        titles += item.title;
    same(u"目次: 前書きの中の # コメントを見出しとして拾わない"_s, titles, QStringList{u"題"_s, u"節1"_s});

    const QString properties = u"---\n出典: \"https://example.com\"\n保存日: 2026-12-02\n---\n# 題\n本文の行\n"_s;
    // The end of the front matter is passed on to the parser, which marks the lines before it as a
    // YAML block.
    const qsizetype titleStart = TitleLine::frontMatterEnd(properties);
    const DocumentStructure withProperties(properties, titleStart);
    QList<int> kinds;
    // Five lines cover the four of the front matter and the heading just below, which must not be
    // drawn into the block.
    for (int line = 0; line < 5; ++line)
        kinds += withProperties.lines[line].kind.type;
    using Kind = StructureLineKind;
    SelfTest::report(u"前書きの行（囲みの --- を含む）は、YAML のコードブロックの箱に入る"_s,
                     kinds == QList<int>{Kind::Fence, Kind::Code, Kind::Code, Kind::Fence, Kind::Heading}
                         && withProperties.frontMatterLines == LineSpan{0, 3} && withProperties.codeLanguage(0) == u"yaml",
                     SelfTest::described(kinds));
    const auto title = TitleLine::locate(properties, titleStart);
    same(u"前書きの下のタイトルは、ふつうのタイトルのまま"_s, title ? title->line.location : -1, properties.indexOf(u"# 題"));
    // 16 is the length of the front matter with its line breaks, 4 + 8 + 4, so it is also where
    // the lone # starts.
    const DocumentStructure behindFrontMatter(u"---\ntags: a\n---\n#\n本文"_s, 16);
    const StructureLineKind kind = behindFrontMatter.lines[behindFrontMatter.lineIndex(16)].kind;
    SelfTest::report(u"前書き: 直後の空白なし # も見出しとして扱う"_s, kind.type == StructureLineKind::Heading && kind.level == 1,
                     QString::number(kind.type));
}
