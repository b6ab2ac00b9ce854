/*
 * Checks callouts and footnotes with real clicks and key commands in an editor with a view. Each
 * part builds its own probe, but within a part the steps build on each other: the caret left by
 * one check is the start of the next. Look-ups that may fail are passed to same as functions, so
 * that a missing menu or line fails that check alone.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/ShownLines.h"
#include "diagnostics/sections/Sections.h"

#include <QMenu>

using namespace Qt::StringLiterals;
using SelfTest::report;
using SelfTest::same;

namespace {

void choose(TextSurface &view, const QString &title)
{
    // Throws when no menu was opened, so this has to be called from within a check.
    QMenu &menu = SelfTest::found(view.findChild<QMenu *>(), u"The menu"_s);
    for (QAction *action : menu.actions()) {
        if (action->text() == title)
            action->trigger();
    }
    // Triggering an action from code doesn't close the menu, so that is done here.
    menu.close();
}

void calloutIcons()
{
    EditorProbe probe(u"# 題\n\n> [!tip] 見出し\n> 本文\n\n次"_s, {});
    const auto iconMenu = [&] {
        const QPointF point = probe.view().textOrigin() + probe.view().flow().caretRect({probe.text().indexOf(u"見出し"_s)}).center();
        // The exact place of the icon isn't assumed: the search starts at the title and goes left
        // in steps of 4 until a point hits, then clicks there. If none does, no menu opens and the
        // look-up below fails.
        for (qreal x = point.x(); x > 0; x -= 4) {
            if (const auto action = dynamic_cast<EditorHost &>(probe.view()).calloutIconAt({x, point.y()})) {
                probe.clickAt({x, point.y()});
                break;
            }
        }
        QString titles;
        for (const QAction *action : SelfTest::found(probe.view().findChild<QMenu *>(), u"The menu"_s).actions())
            titles += action->isSeparator() ? u"— "_s : (action->isChecked() ? u"✓"_s : QString()) + action->text() + u' ';
        return titles;
    };
    same(u"コールアウトのアイコンを押すと、種類のメニューが出る"_s, iconMenu, u"補足 ✓ヒント 重要 警告 注意 — コールアウトを解除 "_s);
    // The caret waits behind the callout, so that the longer name has to push it along: from tip
    // to IMPORTANT is 6 characters.
    probe.view().setSelectedRange({probe.text().indexOf(u"次"_s), 0});
    const auto chosen = [&] {
        choose(probe.view(), u"重要"_s);
        // The first 24 characters reach to the end of the title line. What follows is read from
        // the caret, so the 次 in the result proves that the caret is still in front of it.
        return probe.text().left(24) + probe.text().mid(probe.selection().location);
    };
    same(u"種類を選ぶと、名前だけが変わり、カーソルは文字についていく"_s, chosen,
         u"# 題\n\n> [!IMPORTANT] 見出し\n次"_s);
}

/// The first line of a callout without a title shows the name of its kind, and is written on all the same.
void untitledCallout()
{
    // The first line of the callout ends at 13, and the caret starts at 16, before the first
    // character of the content.
    EditorProbe probe(u"# 題\n> [!NOTE]\n> 中身"_s, {16, 0});
    const auto after = [&probe](const QString &command) {
        probe.perform(command);
        return probe.selection().location;
    };
    // The next check starts from where this one leaves the caret.
    same(u"中身の行から ↑ で、タイトルの無い1行目の終わりに入る"_s, after(u"moveUp"_s), 13);
    same(u"1行目から ↓ で、中身の行へ戻る"_s, after(u"moveDown"_s) > 13, true);
    const auto clickedPlace = [&] {
        // The height comes from the line itself; 60 to the right is where the name of the kind is
        // drawn, which isn't part of the text.
        const qreal middle = ShownLines::with(probe.view().flow(), u"[!NOTE]"_s).frame().center().y();
        probe.clickAt(probe.view().textOrigin() + QPointF(60, middle));
        return probe.selection();
    };
    same(u"種類の名前の所をクリックすると、1行目の終わりにカーソルが入る"_s, [&] { return clickedPlace() == TextRange{13, 0}; }, true);
    const qreal height = probe.view().caretRect().height();
    report(u"そのとき、カーソルが本文と同じくらいの高さで出ている"_s, height >= 12, QString::number(height));
}

void footnoteMarks()
{
    const QString text = u"# 題\n本文[^1]と[^nai]\n\n[^1]: 番号の注"_s;
    EditorProbe probe(text, {0, 0});
    // One step to the right from before the mark has to pass all of it. A caret that stopped
    // inside would leave a text that ends in [ or [^ instead.
    const auto rightOf = [&](const QString &mark) {
        probe.view().setSelectedRange({text.indexOf(mark), 0});
        probe.perform(u"moveRight"_s);
        return text.first(probe.selection().location).endsWith(mark);
    };
    same(u"注のある [^1] は、番号1つのかたまりとして、中にカーソルを置かない"_s, rightOf(u"[^1]"_s), true);
    same(u"注の無い [^nai] も、上付きの印1つのかたまりとして、中にカーソルを置かない"_s, rightOf(u"[^nai]"_s), true);
    // The caret is moved away first, so that its place after the click can only come from the
    // click.
    probe.view().setSelectedRange({0, 0});
    probe.click(text.indexOf(u"[^1]"_s) + 1);
    // The note of [^1] is the last line, so its end is the end of the text.
    same(u"脚注の番号を押すと、脚注へ移る"_s, probe.selection().location, text.size());
}

} // namespace

void Sections::calloutClicks()
{
    calloutIcons();
    untitledCallout();
    footnoteMarks();
}
