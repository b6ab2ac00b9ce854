/*
 * Checks that folded sections leave the rest of a note usable: other lines can be clicked,
 * composing text moves nothing, and the caret stays in sight when sections fold or unfold. A probe
 * with a window of fixed size finds lines by their text and measures them in the flow or on the
 * screen. Each group of checks builds its own notes, but within a group the steps follow on from
 * each other, so their order matters.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/ShownLines.h"
#include "diagnostics/WaitFor.h"
#include "diagnostics/sections/Sections.h"

#include <QAbstractScrollArea>
#include <QCoreApplication>

#include <cmath>

using namespace Qt::StringLiterals;
using SelfTest::report;
using SelfTest::same;

namespace {

/// A note in a window of its own height, asked about by what its lines say.
class FoldedNote : public EditorProbe {
public:
    // The events are processed after the resize, so that the view has its new size before anything
    // is measured.
    explicit FoldedNote(const QString &text, int height = 900)
        : EditorProbe(text, {0, 0})
    {
        editor().editorScrollView()->resize(900, height);
        QCoreApplication::processEvents();
    }

    // Answers the first match, so a line asked about needs a text that doesn't occur earlier in
    // the note. A missing text throws instead of giving -1, which would otherwise be used as a
    // position.
    qsizetype find(const QString &part) const
    {
        const qsizetype place = text().indexOf(part);
        return place < 0 ? throw SelfTest::Missing(part) : place;
    }
    // Puts the caret before the text, or right after it if behind is set, and scrolls there.
    // Pending events are handled first, before the caller measures.
    void moveTo(const QString &part, bool behind = false)
    {
        view().setSelectedRange({find(part) + (behind ? part.size() : 0), 0});
        view().scrollRangeToVisible(selection());
        QCoreApplication::processEvents();
    }
    QRectF frame(const QString &part) { return SelfTest::found(view().flow().frameFor(find(part)), part); }
    // The lines above decide where a line stands, so the whole flow is laid out before its frame
    // is read.
    qreal top(const QString &part)
    {
        view().flow().ensureAll();
        return frame(part).top();
    }
    // The text of the caret's line without its line break, signs such as "## " included.
    QString caretLine() const
    {
        const StructureLine &line = context().lines.lineAt(selection().location);
        return text().mid(line.start, line.contentLength);
    }
    // How far the caret is below the upper edge of the visible part, not of the note. It stays the
    // same if scrolling makes up for a change of height above, and is negative when the caret is
    // above the window.
    qreal caretHeight()
    {
        QCoreApplication::processEvents();
        return view().caretRect().top() - view().visiblePart().top();
    }
    // Being inside the visible area isn't enough: the position must not lie in a folded section
    // either.
    bool showsCaret() { return view().visiblePart().contains(view().caretRect().center()) && !context().folds.isHidden(selection().location); }

    /// Clicks on each of these lines, and answers those in which the caret doesn't come to stand.
    QStringList missedBy(const QStringList &lines)
    {
        QStringList missed;
        for (const QString &line : lines) {
            // The click goes on the last letter of the line, after that letter has been scrolled
            // into view.
            const qsizetype last = find(line) + line.size() - 1;
            view().scrollRangeToVisible({last, 1});
            click(last);
            // A line may be given without its sign: for 題 the caret's line is "# 題", which ends in
            // a space and 題 and so counts as hit.
            if (caretLine() != line && !caretLine().endsWith(u' ' + line))
                missed.append(line + u'→' + caretLine());
        }
        return missed;
    }
};

/// Composes a text at the caret. Whether a line stays where it is, before and after the text is kept.
bool staysAt(FoldedNote &note, const QString &line)
{
    // Compared exactly, without tolerance: once while the text is marked and once after the same
    // text has been typed for good. The typed text stays in the note, so later searches see it.
    const qreal before = note.top(line);
    note.view().setMarkedText(u"あいう"_s, {3, 0});
    const bool stays = note.top(line) == before;
    note.type(u"あいう"_s);
    return stays && note.top(line) == before;
}

// Repeats a text with a number behind it, which makes each line findable. Two lines of 前の行 give
// 前の行1 and 前の行2, each with a line break, the last one too.
QString numbered(const QString &text, int count)
{
    QString lines;
    for (int line = 1; line <= count; ++line)
        lines += text + QString::number(line) + u'\n';
    return lines;
}

void clicks()
{
    FoldedNote note(u"# 題\n\n上の本文\n\n## A\n本文A1\n本文A2\n\n## B\n本文B\n\n## C\n本文C\n"_s);
    note.toggleFold(u"## A"_s);
    const QStringList missed = note.missedBy({u"題"_s, u"上の本文"_s, u"## B"_s, u"本文B"_s, u"## C"_s, u"本文C"_s});
    report(u"折りたたんだ見出しのほかの行を押すと、その行にカーソルが入る"_s, missed.isEmpty(), missed.join(u" / "_s));

    // The folded part has 200 lines of 30 characters and a number each, over 6000 characters. The
    // heading below still has to follow the folded one with less than a pixel between them.
    FoldedNote large(u"# 題\n\n上の本文\n\n## A\n"_s + numbered(u"たたむ中身の行です。"_s.repeated(3), 200) + u"## B\n本文B\n"_s);
    large.toggleFold(u"## A"_s);
    const QStringList lost = large.missedBy({u"上の本文"_s, u"## B"_s, u"本文B"_s});
    const qreal gap = large.top(u"## B"_s) - large.frame(u"## A"_s).bottom();
    report(u"長い中身（数千字）をたたんでも、ほかの行を押せて、下の見出しがすぐ下に続く"_s, lost.isEmpty() && std::abs(gap) < 1, lost.join(u" / "_s) + QString::number(gap));
}

void composing()
{
    FoldedNote folded(u"# 題\n\n上の本文\n\n## A\n本文A1\n本文A2\n\n## B\n本文B\n"_s);
    folded.toggleFold(u"## A"_s);
    bool stays = true;
    // Composes once at the end of the folded heading itself and once in the text above it. Each
    // time the section's content must stay hidden and the caret must not be.
    for (const QString &place : {u"## A"_s, u"上の本文"_s}) {
        folded.moveTo(place, true);
        stays = stays && staysAt(folded, u"## B"_s) && folded.context().folds.isHidden(folded.find(u"本文A1"_s)) && !folded.context().folds.isHidden(folded.selection().location);
    }
    same(u"折りたたみ: 日本語の変換中も、打った字が隠れず、下の行が動かない"_s, stays, true);

    FoldedNote behindMarkup(u"# 題\n\n## 見出し\n本文1\n==強調==\n本文2\n次の行\n"_s);
    // Composes at the start of a line and then looks at the result: あいう is now joined to the
    // line's text, and must have the body font and no background, although a heading or a
    // highlight stands just above.
    const auto staysPlain = [&behindMarkup](const QString &line) {
        behindMarkup.moveTo(line);
        const bool stays = staysAt(behindMarkup, u"次の行"_s);
        const CharStyle typed = ShownLines::style(behindMarkup.view().flow(), u"あいう"_s + line);
        return stays && !typed.background && typed.font == behindMarkup.context().style.body;
    };
    same(u"行頭での日本語変換は前の行の見出しや飾りを引き継がず行が動かない"_s, [&] { return staysPlain(u"本文1"_s) && staysPlain(u"本文2"_s); }, true);

    FoldedNote below(u"# 題\n\n## 見出し\n下の本文\n\n次の行\n"_s);
    below.moveTo(u"下の本文"_s);
    same(u"見出しのすぐ下の行頭で変換中にしても、下の行が動かない"_s, staysAt(below, u"次の行"_s), true);
}

void foldingAll()
{
    QString text = u"# 題\n"_s;
    // Every section begins with its own line breaks, so the last one of the numbered lines is cut
    // off. The sixth gets a smaller heading inside, to have a place that is folded twice.
    for (int section = 1; section <= 8; ++section)
        text += u"\n\n## 節%1\n"_s.arg(section) + numbered(u"節%1の本文"_s.arg(section), 6).chopped(1) + (section == 6 ? u"\n### 小見出し\n入れ子の本文"_s : QString());
    FoldedNote sections(text, 360);
    // The caret starts below the inner heading. Folding all hides that heading as well, so the
    // caret has to come out at "## 節6", and it stays there when everything unfolds.
    sections.moveTo(u"入れ子の本文"_s);
    QStringList places;
    const auto note = [&] { places.append(sections.caretLine() + (sections.showsCaret() ? QString() : u"（見えない）"_s)); };
    sections.editor().foldAll();
    QCoreApplication::processEvents();
    note();
    sections.editor().unfoldAll();
    QCoreApplication::processEvents();
    note();
    // From the very end of the note the caret has to come out at the last section's heading.
    sections.view().setSelectedRange({text.size(), 0});
    sections.editor().foldAll();
    places.append(sections.caretLine());
    same(u"折りたたみ: 一括でたたむ／広げてもカーソルが隠れず画面に見えたまま"_s, places, QStringList{u"## 節6"_s, u"## 節6"_s, u"## 節8"_s});

    FoldedNote steady(u"# 題\n\n"_s + numbered(u"前の行"_s, 30) + u"## A\n"_s + numbered(u"中の行"_s, 40) + u"## B\n"_s + numbered(u"後の行"_s, 40), 700);
    steady.moveTo(u"後の行20"_s, true);
    const qreal before = steady.caretHeight();
    steady.editor().foldAll();
    const qreal folded = steady.caretHeight();
    same(u"すべて折りたたむと、カーソルは隠れた中に残らず、見出しの行末へ出る"_s, steady.caretLine() + (steady.showsCaret() ? QString() : u"（見えない）"_s), u"## B"_s);
    steady.editor().unfoldAll();
    const qreal unfolded = steady.caretHeight();
    const EditorStyle &style = steady.context().style;
    // The caret goes from a body line to a heading, which has other spacing and another line
    // height. The difference between the two is how far it may shift on the screen.
    const qreal tolerance = style.headingSpaceBefore[1] + style.headingLineHeight(2) + style.headingSpaceAfter - style.lineHeight;
    report(u"すべて折りたたむ／広げるで、カーソルの行は画面の同じ高さに留まる"_s,
           std::abs(folded - before) <= tolerance && std::abs(unfolded - folded) <= tolerance && unfolded >= 0 && unfolded < steady.view().visiblePart().height(),
           u"%1 → %2 → %3"_s.arg(before).arg(folded).arg(unfolded));
}

/// Folding by commands, and what opens folds again: the caret's line stays in sight.
void commands()
{
    QString text = u"# 題"_s;
    for (int section = 1; section <= 12; ++section) {
        text += u"\n## 節%1"_s.arg(section);
        for (int line = 1; line <= 8; ++line)
            text += u"\n節%1の本文%2。今日は朝から雨が降っていて、窓の外の景色がいつもより静かに見えた。"_s.arg(section).arg(line);
    }
    FoldedNote note(text, 600);
    // "## 節8" has five characters, so this is the end of that heading.
    const qsizetype heading = note.find(u"## 節8"_s) + 5;
    // Seven characters: 節8の本文5 and the full stop behind it.
    const TextRange body{note.find(u"節8の本文5"_s), 7};
    const auto caret = [&note] { return note.selection().location; };
    // Text counts as shown if no fold hides it and the flow has a frame for it. Checking this
    // first also makes it possible to read that frame afterwards.
    const auto shows = [&] { return !note.context().folds.isHidden(body.location) && note.view().flow().frameFor(body.location); };

    note.moveTo(u"## 節8"_s, true);
    const qreal before = note.caretHeight();
    note.editor().foldAll();
    // The scroll position is kept for the check below: once the view is at the very top it can't
    // scroll any further up, so the heading may then stand at another height.
    const qreal folded = note.caretHeight(), top = note.view().visiblePart().top();
    report(u"すべてたたんでも、カーソルのある見出しが画面の同じ高さに残る"_s, std::abs(folded - before) < 1.5 || top <= 0.5,
           u"たたむ前 %1 → たたんだ後 %2（スクロール位置 %3）"_s.arg(before).arg(folded).arg(top));
    same(u"すべてたたんだあと、カーソルは同じ見出しの行末にいる"_s, caret(), heading);
    note.editor().unfoldAll();
    const qreal unfolded = note.caretHeight();
    report(u"すべて広げても、カーソルのある見出しが画面の同じ高さに残る"_s, std::abs(unfolded - folded) < 1.5, u"たたんだ状態 %1 → 広げた後 %2"_s.arg(folded).arg(unfolded));

    // Now the caret is in the body of the section, which the fold will hide, so it has to move out
    // to the end of the heading.
    note.moveTo(u"節8の本文5"_s, true);
    note.editor().toggleFoldAtCaret();
    const qreal left = note.caretHeight();
    report(u"本文にカーソルがあるときに節をたたむと、見出しの行末へ出て、画面の中に見えている"_s,
           caret() == heading && left >= 0 && left <= note.view().visiblePart().height(), u"カーソル %1・画面の上から %2pt"_s.arg(caret()).arg(int(left)));
    note.editor().revealText(body);
    QCoreApplication::processEvents();
    same(u"たたんだ中へ飛ぶと、その節が広がる"_s, shows(), true);
    // Folds everything again, so that it's the next step, and not the one before, that has to open
    // the section.
    note.editor().foldAll();
    note.editor().flash(body);
    // The way there takes a moment.
    const auto isSeen = [&] { return shows() && note.view().visiblePart().contains(note.view().flow().frameFor(body.location)->center()); };
    same(u"当たった所へ移ると、たたんだ節が広がって、その行が画面に見える"_s, waitFor(isSeen), true);
    note.editor().foldAll();
    // Selecting hidden text has to open its section and leave the selection as it was set.
    note.view().setSelectedRange(body);
    QCoreApplication::processEvents();
    same(u"たたんだ中の語を選ぶ（メモ内検索で当たった所）と、その節が広がる"_s, shows() && note.selection() == body, true);
}

} // namespace

void Sections::foldedText()
{
    clicks();
    composing();
    foldingAll();
    commands();
}
