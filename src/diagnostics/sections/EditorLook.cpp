/*
 * Checks how the editor draws a note: body font, line height, margins, hidden heading signs,
 * letters during composition and the colours of a selection around a table. Each check builds an
 * editor probe on a short note, drives it with typing, clicks or commands, then compares the laid
 * out text flow or a grabbed picture with the current theme. The entry function runs its own
 * measurements first and then the two helpers, which share nothing with it or each other. One more
 * helper prints heading positions and reports no result; it runs when an environment variable asks
 * for it.
 */
#include "base/AppIdentity.h"
#include "diagnostics/EditorProbe.h"
#include "diagnostics/MarkedText.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/ShownLines.h"
#include "diagnostics/sections/Sections.h"
#include "tools/PrintLine.h"
#include "ui/theme/EditorTheme.h"

#include <algorithm>
#include <cmath>
#include <functional>

using namespace Qt::StringLiterals;
using SelfTest::report;

namespace {

/// Letters have their final size from the first one on, also while they are being composed.
void newLetters()
{
    // The ‸ in each text is where the caret starts. The third row types "1. " first, so its
    // composition begins right behind a list sign that has just come into being.
    const struct {
        QString name, text, typed;
    } rows[] = {{u"タスクの記号の後ろで打つ文字は見える書式"_s, u"# 題\n- [ ] ‸"_s, u"あ"_s},
                {u"見出し直下の空行（文書途中）で打つ文字は本文サイズ"_s, u"# 題\n‸\n下の本文"_s, u"あ"_s},
                {u"番号付きリスト「1. 」の直後で打つ文字は本文サイズ（変換前が大きくならない）"_s, u"# 題\n‸\n下の本文"_s, u"1. "_s}};
    for (const auto &row : rows) {
        const MarkedText before = MarkedText::from(row.text);
        EditorProbe probe(before.text, before.selection.value());
        probe.type(row.typed);
        // The composition is left open on purpose: the style is read while かな is still marked
        // text, with the caret behind its two letters.
        probe.view().setMarkedText(u"かな"_s, {2, 0});
        SelfTest::same(row.name, [&probe] {
            const CharStyle look = ShownLines::style(probe.view().flow(), u"かな"_s);
            // Both values count. Letters taken for part of the list sign would be hidden, and
            // letters that took over the heading's look would have another pixel size.
            return std::pair(look.hidden, look.font.pixelSize());
        }, std::pair(false, EditorTheme::current().bodyFont().pixelSize()));
    }
}

/// A selection goes on beside a table and in the gaps around it; a table that is selected alone shows it in every cell.
void selectedTable()
{
    EditorProbe probe(u"# 題\n上の本文\n\n| あ | い |\n| --- | --- |\n| う |  |\n|  |  |\n\n下の本文\n"_s, {});
    // Works the frame out afresh on each call and moves it by the text origin, from the flow's
    // coordinates to those of the grabbed picture.
    const auto frame = [&probe] { return DrawnBlocks::frame(probe.view().flow(), probe.context().blocks.all().first()).value().translated(probe.view().textOrigin()); };
    const auto picture = [&probe] { return probe.view().grab().toImage(); };
    const auto cells = [&](const QImage &picture) {
        // The cast holds because the table is the first block of this note. A note with another
        // block before it would break this.
        const auto &table = static_cast<const DrawnTable &>(*probe.context().blocks.all().first().block);
        QStringList colours;
        // The line of dashes is no row of the grid, so three rows of two cells give six colours,
        // row by row. Each is sampled six pixels up and left of the cell's bottom right corner,
        // away from the border.
        for (int row = 0; row < 3; ++row) {
            for (int column = 0; column < 2; ++column)
                colours.append(picture.pixelColor((table.grid().rect({row, column}).bottomRight() + frame().topLeft()).toPoint() - QPoint(6, 6)).name());
        }
        return colours;
    };
    // Taken before the click, as the unselected state that the later colours are compared with.
    const QStringList plain = cells(picture());
    probe.clickCell(u"0,0"_s);
    // Given twice, as the check is about the table as a whole and the caret starts inside a single
    // cell.
    probe.perform(u"selectAll"_s);
    probe.perform(u"selectAll"_s);
    const QStringList selected = cells(picture());
    // The mismatch search runs on for as long as the paired colours differ, so reaching the end
    // means that all six cells changed. The set starts at index 2 and so leaves out the two header
    // cells: they have to change too, but may have a colour of their own. The four cells below
    // must share one.
    report(u"表だけを選ぶと、全部のセルを同じに塗る（先頭のセル・終わりの空のセルも）"_s,
           std::ranges::mismatch(plain, selected, std::not_equal_to()).in1 == plain.end() && QSet(selected.begin() + 2, selected.end()).size() == 1,
           plain.join(u' ') + u" → "_s + selected.join(u' '));

    probe.view().takeInput();
    probe.view().setSelectedRange({0, probe.text().size()});
    const QImage all = picture();
    // Collects the colours of one pixel column, three pixels inside the right edge of the text,
    // from 30 above the table to 30 below it. A gap left unpainted would add a second colour, so
    // the set must hold the selection colour and nothing else.
    QSet<QRgb> beside;
    for (int y = int(frame().top()) - 30; y < frame().bottom() + 30; ++y)
        beside.insert(all.pixel(int(probe.view().textOrigin().x() + probe.view().flow().width()) - 3, y));
    report(u"メモ全体を選ぶと、表の上下の空きも塗って、上下の行と切れ目なくつながる"_s, beside == QSet{probe.view().colors().selection.rgb()}, QString::number(beside.size()));
}

/// For whoever looks for the reason why a heading stands elsewhere after it was laid out anew. No check.
void printHeading()
{
    EditorProbe probe(u"# 題\n\n本文\n\n## 見出し2\n本文\n"_s, {});
    TextFlow &flow = probe.view().flow();
    const auto print = [&flow](const QString &state) {
        // Everything has to be laid out before the line is looked up. The line is also searched
        // anew for each print, because the flow was invalidated in between.
        flow.ensureAll();
        const TextFlow::PlacedLine line = ShownLines::with(flow, u"見出し2"_s);
        const LineLayout::VisualLine &row = line->lines().first();
        const QRectF sign = flow.caretRect({line.range.location});
        printLine(u"HEAD %1: 行 y=%2 h=%3 used h=%4 基線=%5 記号の行 y=%6 記号 null=%7"_s.arg(state).arg(line.top).arg(line->height())
                      .arg(row.bounds.height()).arg(row.baseline).arg(sign.top()).arg(line->paragraph().styleAt(0).hidden ? u"true"_s : u"false"_s));
    };
    // Taken once and used for each invalidation, which is fine as the text itself doesn't change
    // here.
    const TextRange heading = ShownLines::with(flow, u"見出し2"_s).range;
    print(u"最初"_s);
    // A line's letters are shaped whenever it is laid out: the next two do the same here.
    for (const QString &state : {u"レイアウトだけやり直し"_s, u"字形もやり直し"_s}) {
        flow.invalidate({heading});
        print(state);
    }
    flow.invalidateAll();
    print(u"全部やり直し"_s);
}

} // namespace

/// The user's choice of font, size, line height and width is what the text has.
void Sections::editorLook()
{
    if (AppIdentity::environment(u"DUMP_HEADING"_s) == u"1")
        printHeading();
    EditorProbe probe(u"# 題\n本文の行\n## 見出し\n- 項目\n**太字**の行"_s, {0, 0});
    const EditorTheme theme = EditorTheme::current();
    const QFont body = probe.context().style.body;
    SelfTest::same(u"本文の文字が、設定のフォントと大きさ"_s, body, theme.bodyFont());
    const auto height = [&probe] { return qRound(ShownLines::with(probe.view().flow(), u"本文の行"_s).frame().height()); };
    // The two parts are rounded separately. With a font size of 16 and a line height of 1.6, this
    // expects 26 + 8 = 34.
    SelfTest::same(u"本文の行の高さが、設定の行の高さ＋段落の下の余白"_s, height, qRound(theme.fontSize * theme.lineHeight) + qRound(theme.fontSize * 0.5));
    // The margin is half of what the widest text leaves over, but at least 48. A view of 1000 with
    // a text width of 700 gives 150; a view of 760 would give 30 and so gets 48.
    const qreal margin = probe.view().textOrigin().x(), expected = std::max(std::floor((probe.view().width() - theme.maxWidth) / 2), 48.0);
    report(u"本文の幅を最大の幅までにして、中央に寄せる"_s, std::abs(margin - expected) < 1, u"左右の余白 %1（期待 %2）"_s.arg(margin).arg(expected));
    const qsizetype heading = probe.text().indexOf(u"## "_s);
    TextFlow &flow = probe.view().flow();
    // The sign "## " has three characters. If they take no room, the caret before them and the
    // caret behind them have the same x.
    report(u"見出しの「## 」は幅を取らない"_s, std::abs(flow.caretRect({heading}).x() - flow.caretRect({heading + 3}).x()) < 0.2, {});
    newLetters();
    selectedTable();
}
