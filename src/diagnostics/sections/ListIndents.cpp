/*
 * Checks how Tab, ⇧Tab and Return change the depth of list items, and where nested items are
 * drawn. The first part sends keys to an editor and compares text and caret, the second measures
 * caret positions in the laid-out text. Both are needed, since the text can be right while tabs
 * and spaces are still drawn at different depths.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/KeyChecks.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"
#include "ui/text/TextSurface.h"

using namespace Qt::StringLiterals;

namespace {

void keys()
{
    // Each row gives a name, the text before, the keys and the text after. One ‸ is the caret, two
    // enclose a selection. Moving 2. 二 down makes it 1. below 一, and 三 closes the gap as 2. With
    // two lines selected the selection grows to whole lines. In the heading and in a quote Tab is
    // an ordinary character.
    SelfTest::keys({
        {u"箇条書きの行末で Tab"_s, u"# 題\n- りんご\n- みかん‸"_s, u"⇥"_s, u"# 題\n- りんご\n\t- みかん‸"_s},
        {u"箇条書きの字の頭で Tab"_s, u"# 題\n- りんご\n- ‸みかん"_s, u"⇥"_s, u"# 題\n- りんご\n\t- ‸みかん"_s},
        {u"箇条書きの途中で Tab"_s, u"# 題\n- りんご\n- み‸かん"_s, u"⇥"_s, u"# 題\n- りんご\n\t- み‸かん"_s},
        {u"Tab を2回（3段目）"_s, u"# 題\n- りんご\n- みかん\n- ぶどう‸"_s, u"⇥ ⇥"_s, u"# 題\n- りんご\n- みかん\n\t\t- ぶどう‸"_s},
        {u"2段目で ⇧Tab"_s, u"# 題\n- りんご\n\t- みかん‸"_s, u"⇧⇥"_s, u"# 題\n- りんご\n- みかん‸"_s},
        {u"空白2つの2段目で ⇧Tab"_s, u"# 題\n- りんご\n  - みかん‸"_s, u"⇧⇥"_s, u"# 題\n- りんご\n- みかん‸"_s},
        {u"1段目で ⇧Tab"_s, u"# 題\n- りんご\n- みかん‸"_s, u"⇧⇥"_s, SelfTest::nothing},
        {u"最初の項目で Tab"_s, u"# 題\n- りんご‸\n- みかん"_s, u"⇥"_s, u"# 題\n\t- りんご‸\n- みかん"_s},
        {u"番号の2つ目で Tab"_s, u"# 題\n1. 一\n2. 二‸\n3. 三"_s, u"⇥"_s, u"# 題\n1. 一\n\t1. 二‸\n2. 三"_s},
        {u"番号の2つ目で Tab のあと ⇧Tab"_s, u"# 題\n1. 一\n2. 二‸\n3. 三"_s, u"⇥ ⇧⇥"_s, u"# 題\n1. 一\n2. 二‸\n3. 三"_s},
        {u"タスクの2つ目で Tab"_s, u"# 題\n- [ ] 一\n- [ ] 二‸"_s, u"⇥"_s, u"# 題\n- [ ] 一\n\t- [ ] 二‸"_s},
        {u"2行を選んで Tab"_s, u"# 題\n- りんご\n- ‸みかん\n- ぶど‸う"_s, u"⇥"_s, u"# 題\n- りんご\n‸\t- みかん\n\t- ぶどう‸"_s},
        {u"2行を選んで Tab のあと ⇧Tab"_s, u"# 題\n- りんご\n- ‸みかん\n- ぶど‸う"_s, u"⇥ ⇧⇥"_s, u"# 題\n- りんご\n‸- みかん\n- ぶどう‸"_s},
        {u"空の項目で Tab"_s, u"# 題\n- りんご\n- ‸"_s, u"⇥"_s, u"# 題\n- りんご\n\t- ‸"_s},
        {u"2段目の行末で改行して打つ"_s, u"# 題\n- りんご\n\t- みかん‸"_s, u"改行 「もも」"_s, u"# 題\n- りんご\n\t- みかん\n\t- もも‸"_s},
        {u"2段目の空の項目で改行"_s, u"# 題\n- りんご\n\t- ‸"_s, u"改行"_s, u"# 題\n- りんご\n- ‸"_s},
        {u"本文の行の頭で Tab"_s, u"# 題\n‸本文です"_s, u"⇥"_s, u"# 題\n\t‸本文です"_s},
        {u"本文の行で ⇧Tab"_s, u"# 題\n\t本文‸です"_s, u"⇧⇥"_s, u"# 題\n本文‸です"_s},
        {u"題の行で Tab（字になる）"_s, u"# 題‸\n本文です"_s, u"⇥"_s, u"# 題\t‸\n本文です"_s},
        {u"引用の行で Tab"_s, u"# 題\n> 引用‸です"_s, u"⇥"_s, u"# 題\n> 引用\t‸です"_s},
    });
}

/// However a nested item is indented, it begins at the same place.
void places()
{
    EditorProbe probe(u"# 題\n- [ ] 一\n\t- [ ] 子\n  - [x] 空白の子\n\n1. 二\n\t1. 孫"_s, {});
    // Gives the left edge of the caret before the first place where the text occurs. 子 therefore
    // means the item indented by a tab, which comes before 空白の子.
    const auto x = [&probe](const QString &part) { return probe.view().flow().caretRect({probe.text().indexOf(part)}).left(); };
    SelfTest::same(u"タスクの入れ子の表示: タブでも空白でも同じ所から始まる"_s, x(u"子"_s), x(u"空白の子"_s));
    // Equal places alone would also be found if neither child were indented, so the child must
    // begin more than 8 to the right of its parent.
    SelfTest::report(u"タスクの入れ子の表示: 親より右から始まる"_s, x(u"子"_s) > x(u"一"_s) + 8, QString::number(x(u"子"_s)));
    SelfTest::report(u"番号の入れ子の表示: 親より右から始まる"_s, x(u"孫"_s) > x(u"二"_s) + 8, QString::number(x(u"孫"_s)));
}

} // namespace

void Sections::listIndents()
{
    keys();
    places();
}
