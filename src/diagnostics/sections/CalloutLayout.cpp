/*
 * Checks how callouts and footnotes are laid out and painted, without a window being shown. Most
 * checks find a line by its text and look at the painter attached to it; the selection is judged
 * by pixels, and clicks by asking the hit tests about points in the flow. One note serves nearly
 * all of them, and a second has a callout without a title.
 */
#include "diagnostics/SelfTest.h"
#include "diagnostics/ShownNote.h"
#include "diagnostics/sections/Sections.h"
#include "ui/writing/HitTests.h"
#include "ui/writing/LineMarks.h"
#include "ui/text/TextSurface.h"

#include <QImage>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

template <typename Marks>
const Marks *marks(const TextFlow::PlacedLine &line)
{
    // Null when the line has no painter or one of another kind, so callers test the result before
    // they use it.
    return dynamic_cast<const Marks *>(line.painter());
}

std::array<qreal, 3> averageColor(const QImage &picture)
{
    std::array<qreal, 3> sum{};
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x) {
            const QColor color = picture.pixelColor(x, y);
            sum[0] += color.redF();
            sum[1] += color.greenF();
            sum[2] += color.blueF();
        }
    }
    for (qreal &part : sum)
        part /= std::max(1, picture.width() * picture.height());
    return sum;
}

/// How much the picture of a text changes when it is selected.
qreal selectionContrast(ShownNote &note, const QString &part)
{
    TextSurface surface(note.editor.store(), note.editor.flow());
    const EditorStyle &style = note.editor.style();
    surface.setColors({style.background, style.text, style.caret, style.selection, style.selection});
    // As large as the whole layout, so that the line to be grabbed lies within the surface.
    surface.resize(int(note.editor.flow().width()), int(note.editor.flow().height()));
    // The frame is moved from the flow's coordinates to those of the surface, then trimmed by 20
    // at the sides and 2 above and below to keep the edges out of the average.
    const QRect area = note.lineWith(part).frame().translated(surface.textOrigin()).toRect().adjusted(20, 2, -20, -2);
    const auto look = [&] { return averageColor(surface.grab(area).toImage()); };
    // Has to be taken before the selection is set, as both pictures come from the same surface.
    const auto plain = look();
    surface.setSelectedRange({note.text.indexOf(part), part.size()});
    const auto selected = look();
    // The sum over three channels runs from 0 to 3.
    return std::abs(selected[0] - plain[0]) + std::abs(selected[1] - plain[1]) + std::abs(selected[2] - plain[2]);
}

} // namespace

void Sections::calloutLayout()
{
    using SelfTest::report;
    ShownNote note(u"# 題\n> [!TIP] 鍵の場所\n> 植木鉢の下\n>\n> 2段目\n\n本文[^1]と[^memo]と[^nai]\n\n[^memo]: 名前の注\n[^1]: 番号の注"_s,
                   SyntaxReveal::Mode::Hidden);
    const TextFlow::PlacedLine head = note.lineWith(u"鍵の場所"_s);
    const auto *first = marks<CalloutMarks>(head);
    report(u"コールアウトの1行目は、箱と印を描く行の部品"_s, first && first->symbol == u"lightbulb" && first->isFirst,
           first ? first->symbol : u"none"_s);
    const qreal contrast = selectionContrast(note, u"植木鉢の下"_s);
    // 0.015 is about 4 of 255 steps, added up over the channels and averaged over the area. A box
    // painted over the selection would leave the two pictures almost equal.
    report(u"コールアウトの中で文字を選ぶと、背景の箱の上に選択の色が見える"_s, contrast > 0.015, QString::number(contrast));
    const auto *last = marks<CalloutMarks>(note.lineWith(u"2段目"_s));
    // Only the first line carries the symbol, so here it must be empty.
    report(u"コールアウトの最後の行は、箱の下の角を丸める"_s, last && last->isLast && last->symbol.isEmpty(), last ? last->symbol : u"none"_s);
    const auto *number = marks<FootnoteNumber>(note.lineWith(u"名前の注"_s));
    // memo is the second name referred to in the text, so its note shows 2 although it is written
    // first.
    SelfTest::same(u"脚注の注の行は、左の余白に番号（「2.」）を描く"_s, number ? number->text : QString(), u"2."_s);
    // The first report has already failed if this is null; the guard keeps the program from
    // crashing on it.
    if (first) {
        // The icon's place is relative to its line, so the top of the line is added to get a point
        // in the flow.
        const QPointF icon = first->icon(*head.layout).center() + QPointF(0, head.top);
        SelfTest::same(u"コールアウトの印の上を押すと、種類を選ぶ所になる"_s,
                       HitTests::calloutIcon(note.editor.lines().structure(), note.editor.flow(), icon).value_or(-1), 0);
    }
    QStringList raised;
    for (const StyledParagraph::Run &run : note.lineWith(u"本文"_s)->paragraph().runs()) {
        if (run.style.footnoteMark)
            raised.append(run.style.footnoteMark->text);
    }
    SelfTest::same(u"注の無い [^nai] は、書いた名前を薄い上付きで見せる"_s, raised, QStringList{u"1"_s, u"2"_s, u"nai"_s});

    const qsizetype reference = note.text.indexOf(u"[^1]"_s);
    const QRectF caret = note.editor.flow().caretRect({reference});
    // A point 5 to the right of the caret still has to give the start of the reference, since the
    // raised number stands for all of [^1]. A miss becomes -1, which no offset can equal.
    SelfTest::same(u"脚注クリック: 上付き番号の右寄りでも脚注参照に当たる"_s,
                   HitTests::characterIndex(note.editor.flow(), caret.center() + QPointF(5, 0)).value_or(-1), reference);
    const EditorStyle &style = note.editor.style();
    report(u"脚注字下げ: 3桁番号（100.）では1桁より広い字下げを確保して切れを防ぐ"_s, style.footnoteIndent(100) > style.footnoteIndent(1),
           QString::number(style.footnoteIndent(100)));

    ShownNote untitled(u"# 題\n> [!NOTE]\n> 中身"_s, SyntaxReveal::Mode::Hidden);
    // Offset 13 is the end of [!NOTE], where no title follows; 17 is in the middle of the content.
    const qreal headCaret = untitled.editor.flow().caretRect({13}).height();
    const qreal bodyCaret = untitled.editor.flow().caretRect({17}).height();
    // A little less than the full height is accepted: with a body caret of 20, the first line
    // needs at least 16.
    report(u"タイトルの無いコールアウトの1行目にも、本文と同じ高さのカーソルが出る"_s, headCaret >= 0.8 * bodyCaret,
           u"1行目 %1 / 中身 %2"_s.arg(headCaret).arg(bodyCaret));
}
