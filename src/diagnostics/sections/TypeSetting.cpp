/*
 * Lays out one sample note at several text sizes and checks its line heights and the gaps a reader
 * sees. The sample gives each line a label of its own, and Page uses these labels to find a line
 * and measure its ink or the box around its block. One set of checks compares heights and spacing
 * with values worked out from the theme; the other compares measured gaps with each other. The
 * font size and line height are shared settings: they must be set before a Page is built and are
 * reset at the end.
 */
#include "base/AppSettings.h"
#include "diagnostics/EditorProbe.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/ShownLines.h"
#include "diagnostics/WaitFor.h"
#include "diagnostics/sections/Sections.h"
#include "ui/writing/LineMarks.h"

#include <QImage>
#include <QTemporaryDir>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;
using SelfTest::report;

namespace {

/// One line of each kind, each between paragraphs, without blank lines. Kanji and capitals end where the eye sees a line end.
QString sample()
{
    // Lines are looked up by these labels, so a label must not occur inside another line. A line
    // with 国永K10, for example, would also match 国永K1.
    QString text = u"# 国永T\n国永A\n国永B\n- 国永L1\n- 国永L2\n国永C\n![](probe.png)\n国永D\n```\n国永K1\n国永K2\n```\n国永E\n> 国永Q\n国永F\n"
                   "[国永W](https://example.com/probe \"preview\")\n国永G\n| 国永X | 国永 |\n| --- | --- |\n| 国永 | 国永 |\n国永J\n"_s;
    // Level 3 adds "国永P3\n### 国永H3\n国永N3\n", so each heading has a paragraph directly above and
    // below it to measure against.
    for (int level = 1; level <= 6; ++level)
        text += u"国永P%1\n%2 国永H%1\n国永N%1\n"_s.arg(level).arg(QString(level, u'#'));
    return text;
}

/// Where the ink of a line or the box of a block begins and ends.
struct Edges {
    qreal top = 0, bottom = 0;
};

class Page {
public:
    explicit Page(const QString &folder)
        : m_probe(sample(), {0, 0}, SyntaxReveal::Mode::Hidden, folder)
    {
    }

    TextFlow::PlacedLine line(const QString &part) { return ShownLines::with(flow(), part); }
    // Looks at the first visual line only; a wrapped line would not add to the height.
    qreal lineHeight(const QString &part) { return line(part)->lines().first().bounds.height(); }
    const ParagraphStyle &style(const QString &part) { return line(part)->paragraph().style; }
    // Runs from the lower edge of one to the upper edge of the other, so it turns negative if they
    // overlap.
    qreal gap(const QString &upper, const QString &lower) { return edges(lower).top - edges(upper).bottom; }
    // The test picture is 30 pixels high. A lower frame means that it isn't shown yet, which is
    // why the caller waits for this.
    bool hasPicture() { return edges(u"probe.png"_s).bottom - edges(u"probe.png"_s).top >= 30; }

private:
    TextFlow &flow() const { return m_probe.view().flow(); }

    Edges edges(const QString &part)
    {
        // The position of a line depends on the height of what stands above it, so the whole text
        // is laid out before anything is measured.
        flow().ensureAll();
        const TextFlow::PlacedLine line = this->line(part);
        // Drawn blocks such as a picture come first: what the eye sees there is the frame, not the
        // letters of the source text.
        if (const PlacedBlock *block = m_probe.context().blocks.at(line.range.location)) {
            const QRectF frame = SelfTest::found(DrawnBlocks::frame(flow(), *block), part);
            return {frame.top(), frame.bottom()};
        }
        // A label inside a code block gives the edges of the box, so 国永K1 also serves to measure
        // the gap below 国永K2.
        if (dynamic_cast<const CodeBox *>(line.painter()))
            return around<CodeBox>([](const CodeBox &mark, const LineLayout &layout) { return mark.box(layout); });
        if (dynamic_cast<const QuoteBars *>(line.painter()))
            return around<QuoteBars>([](const QuoteBars &mark, const LineLayout &layout) { return mark.bar(layout, 0); });
        // For plain text the ink counts, not the line box, which contains leading. The ink box is
        // relative to the baseline: with a baseline at 100, ink from -12 to 2 gives edges at 88
        // and 102.
        const QRectF ink = Fonts::inkBox(part, ShownLines::style(flow(), part).font);
        const qreal baseline = line.top + line->lines().first().baseline;
        return {baseline + ink.top(), baseline + ink.bottom()};
    }

    /// Of all lines with such a mark: the sample has one such block.
    template <typename Mark, typename Rect>
    Edges around(Rect rect)
    {
        // Starts as a null rectangle, which QRectF ignores when uniting, so the first mark sets
        // the bounds instead of stretching them up from 0. Each box is moved by the top of its
        // line into page coordinates.
        QRectF all;
        flow().visitLines(0, flow().height(), [&](const TextFlow::PlacedLine &line) {
            if (const auto *mark = dynamic_cast<const Mark *>(line.painter()))
                all |= rect(*mark, *line.layout).translated(0, line.top);
            return true;
        });
        return {all.top(), all.bottom()};
    }

    EditorProbe m_probe;
};

// One decimal is also the precision of the checks in heights(), since they compare these strings.
QString list(const QList<qreal> &values)
{
    QStringList texts;
    for (const qreal value : values)
        texts.append(QString::number(value, 'f', 1));
    return texts.join(u' ');
}

void heights(const QString &name, Page &page, const EditorTheme &theme)
{
    const qreal size = theme.fontSize;
    // Measured and expected values grow side by side and must stay in the same order. At size 16
    // and line height 1.7 the body line is 27.2, rounded to 27.
    QList<qreal> heights{page.lineHeight(u"国永A"_s), page.lineHeight(u"国永K2"_s)}, expected{std::round(size * theme.lineHeight), std::round(theme.codeFontSize() * 1.5)};
    const auto spaces = [&page](const QString &part) { return std::pair(page.style(part).spaceBefore, page.style(part).spaceAfter); };
    // Holds the space above the first heading and then the space below a paragraph, an inner list
    // item and the last item. The last item gets twice the factor of an inner one, as much as a
    // paragraph.
    QList<qreal> room{spaces(u"国永T"_s).first, spaces(u"国永A"_s).second, spaces(u"国永L1"_s).second, spaces(u"国永L2"_s).second};
    QList<qreal> expectedRoom{0, std::round(size * 0.5), std::round(size * 0.25), std::round(size * 0.5)};
    const qreal factors[] = {1.75, 1.45, 1.25, 1.1, 1, 1};
    for (int level = 1; level <= 6; ++level) {
        const QString heading = u"国永H%1"_s.arg(level);
        heights.append(page.lineHeight(heading));
        // Rounds twice, first the heading's font size and then its line. Level 2 at size 16 gives
        // 23.2, so 23, and then 32.2, so 32.
        expected.append(std::round(1.4 * std::round(size * factors[level - 1])));
        room += {spaces(heading).first, spaces(heading).second};
        expectedRoom += {std::round(size * (level < 3 ? 1 : 0.75)), std::round(size * 0.25)};
    }
    SelfTest::same(u"文字（%1）: 行の高さは、本文が文字×設定の倍率、見出しが文字×1.4、コードブロックが文字×1.5"_s.arg(name), list(heights), list(expected));
    SelfTest::same(u"文字（%1）: 余白は本文の大きさの倍率で、メモの先頭の見出しの上は 0"_s.arg(name), list(room), list(expectedRoom));
}

/// What belongs together stands closer than what doesn't.
void gaps(const QString &name, Page &page)
{
    const qreal paragraph = page.gap(u"国永A"_s, u"国永B"_s), item = page.gap(u"国永L1"_s, u"国永L2"_s), listEnd = page.gap(u"国永L2"_s, u"国永C"_s);
    QList<qreal> before, after;
    for (int level = 1; level <= 6; ++level) {
        before.append(page.gap(u"国永P%1"_s.arg(level), u"国永H%1"_s.arg(level)));
        after.append(page.gap(u"国永H%1"_s.arg(level), u"国永N%1"_s.arg(level)));
    }
    const QString order = u"空きの順序（%1）: "_s.arg(name);
    const QString got = u"見出しの前 %1 後ろ %2 段落 %3 項目 %4 終わり %5"_s.arg(list(before), list(after), list({paragraph}), list({item}), list({listEnd}));
    // Takes the tighter of levels 1 and 2, so the limits below hold for both.
    const qreal large = std::min(before[0], before[1]);
    // Skips levels 1 and 2 and looks at levels 3 to 6.
    const auto [smallest, largest] = std::minmax_element(before.begin() + 2, before.end());
    report(order + u"見出しの前 ＞ 段落の間 ＞ リストの項目の間"_s, *smallest > paragraph && paragraph > item && item > 0, got);
    report(order + u"見出し1・2 の前は、段落の間の 1.5 倍以上"_s, large >= 1.5 * paragraph, got);
    // Compares the widest gap of the lower levels with the tightest of the upper two, so no lower
    // heading may stand as far off as a higher one.
    report(order + u"見出し3 以下の前は、段落の間の 1.25 倍以上で、見出し1・2 の前より狭い"_s, *smallest >= 1.25 * paragraph && large > *largest, got);
    report(order + u"見出しの後ろは、段落の間より広くしない"_s, std::ranges::max(after) <= paragraph + 0.01, got);
    report(order + u"リストの終わりは、段落の間と同じ"_s, listEnd > item && std::abs(listEnd - paragraph) < 0.01, got);

    // Each block is named with the paragraphs directly before and after it in the sample; moving a
    // block there means changing its neighbours here.
    const struct {
        QString name, upper, block, lower;
    } blocks[] = {{u"画像"_s, u"国永C"_s, u"probe.png"_s, u"国永D"_s}, {u"コードブロック"_s, u"国永D"_s, u"国永K1"_s, u"国永E"_s},
                  {u"引用"_s, u"国永E"_s, u"国永Q"_s, u"国永F"_s}, {u"リンクのカード"_s, u"国永F"_s, u"国永W"_s, u"国永G"_s},
                  {u"表"_s, u"国永G"_s, u"国永X"_s, u"国永J"_s}};
    for (const auto &block : blocks) {
        const qreal above = page.gap(block.upper, block.block), below = page.gap(block.block, block.lower);
        // A gap may be up to one pixel wider than between paragraphs, but not narrower beyond a
        // rounding error. With a paragraph gap of 10, values from 9.99 to 11 pass.
        const auto fits = [paragraph](qreal gap) { return gap >= paragraph - 0.01 && gap <= paragraph + 1; };
        report(order + block.name + u"の上下は同じ空きで、段落の間より狭くしない"_s, std::abs(above - below) <= 1 && fits(above) && fits(below),
               u"上 %1 下 %2 段落 %3"_s.arg(list({above}), list({below}), list({paragraph})));
    }
}

} // namespace

/// Heights and spaces of a page, whatever size people read in.
void Sections::typeSetting()
{
    // Deletes the folder when it goes out of scope, so it has to live as long as the pages that
    // load the picture from it.
    const QTemporaryDir folder;
    QImage picture(40, 30, QImage::Format_RGB32);
    picture.fill(Qt::darkCyan);
    picture.save(folder.filePath(u"probe.png"_s));
    for (const auto &[name, size, lineHeight] : {std::tuple(u"既定の値"_s, 16, 1.7), {u"広い画面の値"_s, 17, 1.6}, {u"いちばん小さい文字"_s, 12, 1.7}, {u"いちばん大きい文字"_s, 32, 1.7}}) {
        // Both settings must be in place before the Page is built, and EditorTheme::current()
        // below has to describe the same values.
        AppSettings::fontSize.set(size);
        AppSettings::lineHeight.set(lineHeight);
        Page page(folder.path());
        // The picture may appear some time after the page is built. Gaps measured before that
        // would use a frame without its final height.
        report(u"文字（%1）: 画像が出る"_s.arg(name), waitFor([&page] { return page.hasPicture(); }), {});
        heights(name, page, EditorTheme::current());
        gaps(name, page);
    }
    // Otherwise the last size of the loop, 32, would remain for whatever runs next.
    AppSettings::fontSize.reset();
    AppSettings::lineHeight.reset();
}
