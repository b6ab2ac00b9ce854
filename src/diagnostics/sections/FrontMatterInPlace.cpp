/*
 * Checks that front matter is shown and edited as a box of its own at the head of a note, and that
 * a note merely opening with a divider isn't mistaken for one. Two helpers drive an EditorProbe
 * through edits and read back fonts, line structure and text; a table of key presses follows. A
 * probe keeps its text between steps, so later positions rest on earlier edits.
 */
#include "core/markdown/TitleLine.h"
#include "diagnostics/EditorProbe.h"
#include "diagnostics/KeyChecks.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/ShownLines.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using SelfTest::report;
using SelfTest::same;

namespace {

QFont fontOf(EditorProbe &probe, const QString &part) { return ShownLines::style(probe.view().flow(), part).font; }

bool hasFrontMatter(const EditorProbe &probe) { return probe.context().lines.structure().frontMatterLines.has_value(); }

void properties()
{
    const QString text = u"---\n出典: \"https://example.com\"\n保存日: 2026-12-02\n---\n# 題\n本文の行\n"_s;
    EditorProbe probe(text, {text.size(), 0});
    same(u"前書きは、コードブロックと同じ等幅の文字で出す"_s, [&] { return fontOf(probe, u"保存日"_s).family(); }, probe.context().style.code.family());
    const auto buttons = [&probe] {
        // The frame is measured in the flow's coordinates, while codeBlockAt takes a point in the
        // view's, so the text origin is added.
        const QPointF inBox = ShownLines::with(probe.view().flow(), u"保存日"_s).frame().center();
        return probe.view().codeBlockAt(inBox + probe.view().textOrigin()).has_value();
    };
    same(u"前書きの箱には、言語・コピーのボタンを出さない"_s, buttons, false);
    const qsizetype closing = text.indexOf(u"---\n# 題"_s);
    // Four characters are the three dashes and their line break, so the whole closing line goes
    // and the opening --- has no partner.
    probe.view().setSelectedRange({closing, 4});
    probe.perform(u"deleteBackward"_s);
    same(u"閉じる --- を消すと、前書きだった行も本文の文字に戻る"_s,
         [&] { return !hasFrontMatter(probe) && fontOf(probe, u"保存日"_s) == fontOf(probe, u"本文の行"_s); }, true);

    // closing + 3 is the end of the dashes, where a plain ⌦ would take the line break and give
    // ---# 題.
    EditorProbe writing(text, {closing + 3, 0});
    writing.perform(u"deleteForward"_s);
    same(u"前書き: 閉じる --- の末尾で ⌦ を押しても、直後のタイトルとくっつけない"_s, writing.text().contains(u"---\n# 題"_s), true);
    // closing - 1 lies before the line break that ends the 保存日 line, so the typed text becomes a
    // last line in the box with no colon yet. The position still holds because the ⌦ above acted
    // after it.
    writing.view().setSelectedRange({closing - 1, 0});
    writing.type(u"\nauthor"_s);
    report(u"前書き: 新しいキーを打ち始めた瞬間（: の前）でも、箱と直後のタイトルを崩さない"_s, hasFrontMatter(writing) && writing.context().lines.titleLine(), writing.text());
}

/// Two lines that divide the text aren't the front matter's.
void dividers()
{
    const QString text = u"---\n## 見出し\n[リンク](https://example.com)\n---\n本文"_s;
    const QString opened = TitleLine::adding(text, u"題");
    EditorProbe probe(opened, {opened.size(), 0});
    const auto kind = [&probe](const QString &part) { return probe.context().lines.lineAt(probe.text().indexOf(part)).kind; };
    report(u"1行目が区切り線のメモ: 前書きの箱にせず、見出し・リンクの行はふつうの本文のまま"_s,
           !hasFrontMatter(probe) && kind(u"## 見出し"_s).level == 2 && kind(u"[リンク]"_s).type != StructureLineKind::Code, probe.text());
    probe.type(u"あ"_s);
    // endsWith demands the whole original text, unbroken, before the typed あ, so a title line may
    // stand ahead of it but not inside it.
    report(u"1行目が区切り線のメモ: 1字打っても、本文の途中に題の行が入らない"_s, !probe.text().contains(u"---\n# 題"_s) && probe.text().endsWith(text + u'あ'), probe.text());
}

} // namespace

void Sections::frontMatterInPlace()
{
    properties();
    dividers();
    // In the first row one ← from the head of 題 passes both the "# " and the line break to land
    // after ---, so ⌫ takes a dash and leaves --.
    SelfTest::keys({
        {u"前書きの後ろのタイトル: 字の頭で ←・⌫"_s, u"---\ntags: a\n---\n# ‸題\n本文"_s, u"← ⌫"_s, u"---\ntags: a\n--‸\n# 題\n本文"_s},
        {u"前書きの後ろに打つ字は、次の行に入る"_s, u"---\ntags: a\n---‸\n本文"_s, u"「b」 「c」"_s, u"---\ntags: a\n---\nbc‸\n本文"_s},
        {u"メモの頭に打つ字と改行も、前書きに入る"_s, u"‸---\ntags: a\n---\n# 題"_s, u"改行 「b: c」"_s, u"---\nb: c‸\ntags: a\n---\n# 題"_s},
        {u"閉じる --- のすぐ前に打つ字は、前書きに入る"_s, u"---\ntags: a\n‸---\n# 題"_s, u"「b: c」"_s, u"---\ntags: a\nb: c‸\n---\n# 題"_s},
    });
}
