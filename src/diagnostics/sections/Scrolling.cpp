/*
 * Checks how far a note scrolls and how much room stays around the line being written. Each check
 * builds a note in a window of fixed size, reveals a line by a piece of its text, and measures its
 * distance to the edges of the visible part. The steps in a check build on each other, because
 * whether the view moves depends on where the step before left it.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/ShownLines.h"
#include "diagnostics/sections/Sections.h"

#include <QAbstractScrollArea>
#include <QCoreApplication>
#include <QScrollBar>

#include <cmath>

using namespace Qt::StringLiterals;
using SelfTest::report;
using SelfTest::same;

namespace {

/// A note in a window of 700 × 600, and where its lines stand there.
class ScrolledNote : public EditorProbe {
public:
    // The new size is handled first and the whole note laid out after it, so that the places
    // measured later belong to this width.
    explicit ScrolledNote(const QString &text)
        : EditorProbe(text, {0, 0})
    {
        editor().editorScrollView()->resize(700, 600);
        QCoreApplication::processEvents();
        view().flow().ensureAll();
    }
    // Returned straight from its constructor, so it is built in the caller's variable and neither
    // copied nor moved.
    static ScrolledNote withLines(int count)
    {
        QString text = u"# 題\n\n"_s;
        for (int line = 1; line <= count; ++line)
            text += u"%1 行目\n"_s.arg(line);
        // Drops the last line break; otherwise the last line would be empty, and lastLineAtEnd()
        // would measure that one.
        text.chop(1);
        return ScrolledNote(text);
    }

    void scrollTo(int y) { bar().setValue(y); }
    // Moves the caret to the start of the part before scrolling, as it would be when writing
    // there.
    void reveal(const QString &part)
    {
        const TextRange range = find(part);
        view().setSelectedRange({range.location, 0});
        view().scrollRangeToVisible(range);
        QCoreApplication::processEvents();
    }
    qreal scrolled() { return bar().value(); }
    /// From the window's upper edge to the line, and from the line to the lower one.
    qreal above(const QString &part) { return line(part).top() - view().visiblePart().top(); }
    qreal below(const QString &part) { return view().visiblePart().bottom() - line(part).bottom(); }

    /// How far the last line is from the upper edge when all is scrolled as far as it goes.
    qreal lastLineAtEnd()
    {
        scrollTo(bar().maximum());
        return above(text().section(u'\n', -1));
    }

private:
    QScrollBar &bar() { return *editor().editorScrollView()->verticalScrollBar(); }
    TextRange find(const QString &part) const { return {text().indexOf(part), part.size()}; }
    // The rectangle of a caret before the part's first letter, moved by the text's origin so that
    // it can be compared with the visible part.
    QRectF line(const QString &part) { return view().flow().caretRect({find(part).location}).translated(view().textOrigin()); }
};

// The scroll bar moves in whole pixels, so distances may be off by a fraction.
bool isNear(qreal value, qreal expected) { return std::abs(value - expected) <= 1; }

void comfort()
{
    ScrolledNote note = ScrolledNote::withLines(200);
    same(u"上の余白は 48 のまま"_s, note.view().textOrigin().y(), 48.0);
    const qreal end = note.lastLineAtEnd();
    // At the end of scrolling the last line is still in sight, with at most the upper margin of 48
    // above it; the half pixel allows for rounding.
    report(u"長いメモ: 最後の行を画面の上まで送れる"_s, end >= 0 && end <= 48.5, QString::number(end));
    note.scrollTo(0);
    note.reveal(u"60 行目"_s);
    report(u"書いている行と下端の間を空ける（96）"_s, isNear(note.below(u"60 行目"_s), 96), QString::number(note.below(u"60 行目"_s)));
    const qreal before = note.scrolled();
    // Five lines above the one just revealed, so still in sight and further from the lower edge.
    note.reveal(u"55 行目"_s);
    same(u"見えていて下端から離れた行では、画面を動かさない"_s, note.scrolled(), before);
    // This one has left the window at the top, so the view goes up and the room is measured on
    // that side.
    note.reveal(u"20 行目"_s);
    report(u"上へ送るときは、上端との間を空ける（48）"_s, isNear(note.above(u"20 行目"_s), 48), QString::number(note.above(u"20 行目"_s)));
    note.reveal(u"200 行目"_s);
    report(u"文章の終わりで書くときも、下端との間が空く"_s, isNear(note.below(u"200 行目"_s), 96), QString::number(note.below(u"200 行目"_s)));
    ScrolledNote small = ScrolledNote::withLines(3);
    const qreal smallEnd = small.lastLineAtEnd();
    report(u"短いメモも、最後の行を画面の上まで送れる"_s, smallEnd >= 0 && smallEnd <= 48.5, QString::number(smallEnd));
}

void stillness()
{
    QString text = u"# スクロール確認"_s;
    for (int line = 1; line <= 60; ++line)
        text += u"\n行%1の本文です。"_s.arg(line);
    ScrolledNote note(text);
    // A place in the middle, so that an unwanted move in either direction would show.
    note.scrollTo(200);
    note.reveal(u"行15の本文"_s);
    same(u"スクロール: カーソルが上下の余裕の内側にある間は画面を動かさない"_s, note.scrolled(), 200.0);
    note.reveal(u"行55の本文"_s);
    report(u"スクロール: 下の行へ送ると、下端に余裕（約 96pt）を空けて止まる"_s, note.below(u"行55の本文"_s) >= 80, QString::number(note.below(u"行55の本文"_s)));
}

/// Lines stand where they would in the note opened anew, also when the caret came from front matter that is out of sight.
void farAway()
{
    QString text = u"---\n出典: \"https://example.com\"\n保存日: 2026-12-02\ntags: [見本]\n---\n# 題\n"_s;
    for (int line = 1; line <= 40; ++line)
        text += u"本文の行 %1\n"_s.arg(line);
    text += u"## コード\n```swift\nlet value = 42\nprint(value)\n```\n```\n言語の指定なし\n```\n後ろの本文\n"_s;
    ScrolledNote note(text), fresh(text);
    const qsizetype fence = text.indexOf(u"```swift"_s);
    // Puts the caret inside the front matter's first line, which is then scrolled out of sight.
    // Only this note goes that way; the fresh one is the measure.
    note.view().setSelectedRange({3, 0});
    note.scrollTo(int(ShownLines::with(note.view().flow(), u"```swift"_s).frame().top()));
    for (ScrolledNote *each : {&note, &fresh}) {
        // The fence with its language is eight characters long, so the caret goes to the end of
        // that line in both notes.
        each->view().setSelectedRange({fence + 8, 0});
        QCoreApplication::processEvents();
    }
    same(u"囲み: 画面外の前書きからスクロールしてコードブロックへ移っても、文字と背景がずれない"_s, note.lineTops() == fresh.lineTops(), true);
}

} // namespace

void Sections::scrolling()
{
    comfort();
    stillness();
    farAway();
}
