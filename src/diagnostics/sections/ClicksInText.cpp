/*
 * Clicks beside and below the text, and places the caret in a new note, checking the text, the
 * selection and the focus that result. Each function builds its own probe, so their order does not
 * matter.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <QAbstractScrollArea>
#include <QCoreApplication>
#include <QLineEdit>

using namespace Qt::StringLiterals;
using SelfTest::report;
using SelfTest::same;

namespace {

void taskBoxes()
{
    const QString text = u"# 題\n本文\n- [ ] やること\n最後"_s;
    EditorProbe probe(text, {0, 0});
    // The offset of やること is taken once and still holds after a press, because `[ ]` and `[x]` are
    // equally long. The click goes 8 from the left edge of the text, at the middle of that line.
    const auto pressBox = [&probe, place = text.indexOf(u"やること"_s)] {
        const qreal y = probe.view().flow().caretRect({place}).center().y();
        probe.clickAt(probe.view().textOrigin() + QPointF(8, y));
        return probe.text();
    };
    same(u"チェックボックスを押す → チェックが付く"_s, pressBox(), QString(text).replace(u"[ ]"_s, u"[x]"_s));
    same(u"もう一度押す → チェックが外れる"_s, pressBox(), text);
}

void belowText()
{
    const QString text = u"# 題\n最後の行"_s;
    EditorProbe probe(text, {0, 0});
    // The flow's height is where the text ends, so 100 more lands in the empty space beneath it.
    probe.clickAt(probe.view().textOrigin() + QPointF(8, probe.view().flow().height() + 100));
    report(u"本文の下の余白を押すと、文末から書ける"_s, probe.selection() == TextRange{text.size(), 0}, QString::number(probe.selection().location));
}

void newNote()
{
    EditorProbe probe(u"# "_s, {0, 0});
    // Another field takes the focus first; otherwise the view might have had it all along and the
    // check would prove nothing.
    QLineEdit other(probe.editor().editorScrollView());
    other.show();
    other.setFocus();
    // Offset 2 is just behind `# `, where the title is to be typed.
    probe.editor().placeCaretAt(2);
    QCoreApplication::processEvents();
    report(u"新規メモ: カーソルが見出し1の行にあり、入力先が新しいエディタになる"_s, probe.view().isFocused() && !other.hasFocus() && probe.selection() == TextRange{2, 0},
           QString::number(probe.selection().location));
}

} // namespace

void Sections::clicksInText()
{
    taskBoxes();
    belowText();
    newNote();
}
