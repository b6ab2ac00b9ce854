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
    const auto pressBox = [&probe, place = text.indexOf(u"やること"_s)] {
        const qreal y = probe.view().flow().caretRect({place}).center().y();
        probe.clickAt(probe.view().textOrigin() + QPointF(8, y));
        return probe.text();
    };
    same(u"チェックボックスを押す → チェックが付く"_s, pressBox(), QString(text).replace(u"[ ]"_s, u"[x]"_s));
    same(u"もう一度押す → チェックが外れる"_s, pressBox(), text);
}

/// The first line of a callout without a title shows the name of its kind, and is written on all the same.
void untitledCallout()
{
    EditorProbe probe(u"# 題\n> [!NOTE]\n> 中身"_s, {16, 0});
    const auto after = [&probe](const QString &command) {
        probe.perform(command);
        return probe.selection().location;
    };
    same(u"中身の行から ↑ で、タイトルの無い1行目の終わりに入る"_s, after(u"moveUp"_s), 13);
    same(u"1行目から ↓ で、中身の行へ戻る"_s, after(u"moveDown"_s) > 13, true);
    probe.clickAt(probe.view().textOrigin() + QPointF(60, probe.view().flow().frameFor(12).value().center().y()));
    same(u"種類の名前の所をクリックすると、1行目の終わりにカーソルが入る"_s, probe.selection() == TextRange{13, 0}, true);
    const qreal height = probe.view().caretRect().height();
    report(u"そのとき、カーソルが本文と同じくらいの高さで出ている"_s, height >= 12, QString::number(height));
}

void footnoteMarks()
{
    const QString text = u"# 題\n本文[^1]と[^nai]\n\n[^1]: 番号の注"_s;
    EditorProbe probe(text, {0, 0});
    const auto rightOf = [&](const QString &mark) {
        probe.view().setSelectedRange({text.indexOf(mark), 0});
        probe.perform(u"moveRight"_s);
        return text.first(probe.selection().location).endsWith(mark);
    };
    same(u"注のある [^1] は、番号1つのかたまりとして、中にカーソルを置かない"_s, rightOf(u"[^1]"_s), true);
    same(u"注の無い [^nai] も、上付きの印1つのかたまりとして、中にカーソルを置かない"_s, rightOf(u"[^nai]"_s), true);
}

void newNote()
{
    EditorProbe probe(u"# "_s, {0, 0});
    QLineEdit other(probe.editor().editorScrollView());
    other.show();
    other.setFocus();
    probe.editor().placeCaretAt(2);
    QCoreApplication::processEvents();
    report(u"新規メモ: カーソルが見出し1の行にあり、入力先が新しいエディタになる"_s, probe.view().isFocused() && !other.hasFocus() && probe.selection() == TextRange{2, 0},
           QString::number(probe.selection().location));
}

} // namespace

void Sections::clicksInText()
{
    taskBoxes();
    untitledCallout();
    footnoteMarks();
    newNote();
}
