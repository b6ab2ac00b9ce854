/*
 * Moves the caret in and out of a code block under the three reveal modes and checks when the
 * fences show, and that showing them moves no line. The heights and the box of the hidden closing
 * fence are measured first, because a steady layout depends on that line keeping its height. One
 * `ShownNote` serves all the checks, so each relies on the mode and caret set before it.
 */
#include "diagnostics/SelfTest.h"
#include "diagnostics/ShownNote.h"
#include "diagnostics/sections/Sections.h"
#include "ui/writing/LineMarks.h"

#include <cmath>

using namespace Qt::StringLiterals;
using Mode = SyntaxReveal::Mode;

namespace {

const QString opening = u"```swift"_s;
// Reaches into the next line on purpose: ``` alone would be found in the opening fence first.
const QString closing = u"```\n後ろ"_s;
const QString code = u"let x"_s;
const QString below = u"後ろの本文"_s;

/// How far any line moves while the caret goes through the block.
qreal largestShift(ShownNote &note)
{
    // The caret starts below the block, so the tops are first taken with the fences put away.
    note.moveTo(below);
    const QList<qreal> before = note.lineTops();
    qreal largest = 0;
    for (const QString &place : {opening, code, closing}) {
        note.moveTo(place, 2);
        const QList<qreal> now = note.lineTops();
        // A line that has gone missing counts as lying at -999, which shows up as a huge shift
        // instead of being passed over.
        for (qsizetype i = 0; i < before.size(); ++i)
            largest = std::max(largest, std::abs(now.value(i, -999) - before[i]));
    }
    return largest;
}

} // namespace

void Sections::codeFences()
{
    using SelfTest::report;
    ShownNote note(u"# 題\n本文\n```swift\nlet x = 1\n```\n後ろの本文\n"_s, Mode::Hidden);
    note.moveTo(below);
    report(u"囲み: 表示しないときは、開く囲みの ``` を隠す"_s, !note.shows(opening), {});
    // Offset 3 is behind the backticks, where the language name begins.
    report(u"囲み: 開く囲みの言語名も隠す（言語はマウスを乗せたときのボタンで見せる）"_s, !note.shows(opening, 3), {});
    report(u"囲み: 閉じる囲みは行ごと隠す"_s, !note.shows(closing), {});

    const EditorStyle &style = note.editor.style();
    const TextFlow::PlacedLine fence = note.lineWith(closing);
    const qreal height = fence->lines().first().bounds.height();
    report(u"囲み: 閉じる囲みの行の高さはコードの行と同じ1行分（行を伸ばして字を下端に寄せない）"_s,
           std::abs(height - style.codeLineHeight) < 0.5, u"行 %1 / 基準 %2"_s.arg(height).arg(style.codeLineHeight));
    const qreal padding = style.codeBottomPadding;
    // Gives null if the line is painted by anything but a `CodeBox`, and the check below then
    // fails without touching it.
    const auto *box = dynamic_cast<const CodeBox *>(fence.painter());
    // The line's full height also holds the space after the box, which is taken off before
    // comparing. With a code line of 20, a padding of 6 and a space of 10, the line is 36 high and
    // the box ends at 26.
    report(u"囲み: 閉じる囲みの行の下側に箱の余白を足し、上下の空きをそろえる"_s,
           box && std::abs(fence->height() - style.boxSpace.after - (style.codeLineHeight + padding)) < 1
               && std::abs(box->box(*fence.layout).bottom() - (height + padding)) < 0.5,
           u"%1 - %2 / pad %3"_s.arg(fence->height()).arg(style.boxSpace.after).arg(padding));

    // Measured on the line below the block, since any growth of the closing fence would push that
    // line down.
    const qreal before = note.lineWith(below).top;
    note.moveTo(closing, 3);
    report(u"囲み: カーソルを囲みの行に置くと、その行の記号を見せる"_s, note.shows(closing), {});
    const qreal after = note.lineWith(below).top;
    report(u"囲み: 記号を見せても、下の行は動かない（囲みの行の高さは同じ）"_s, std::abs(after - before) < 0.5,
           u"見せる前 %1 / 見せたあと %2"_s.arg(before).arg(after));

    note.setMode(Mode::Editing);
    note.moveTo(code);
    report(u"囲み: カーソルのある所だけのときは、箱の中にカーソルがあれば囲みを見せる"_s, note.shows(opening) && note.shows(closing), {});
    note.moveTo(below);
    report(u"囲み: 箱の外へ出ると、囲みの記号をしまう"_s, !note.shows(opening), {});

    // Sets the mode before measuring, because `largestShift` compares caret positions within one
    // mode only. Half a unit is allowed for rounding.
    for (const auto &[mode, name] : {std::pair(Mode::Hidden, u"neverReveal"_s), std::pair(Mode::Editing, u"revealAtCaret"_s)}) {
        note.setMode(mode);
        const qreal shift = largestShift(note);
        report(u"囲み: カーソルが囲み・箱の中に出入りしても、どの行も動かない（%1）"_s.arg(name), shift <= 0.5, QString::number(shift));
    }
    note.setMode(Mode::Always);
    report(u"囲み: 常に表示のときは、いつも見せる"_s, note.shows(opening) && note.shows(closing), {});
}
