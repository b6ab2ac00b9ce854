/*
 * Checks how the editor treats the title of a note, a heading 1 whose marker is protected from
 * ordinary editing. Most cases are rows of a table that SelfTest::keys plays; the rest drive a
 * probe or a shown note directly, to test copying, the faint name in an empty title, and the
 * height at which that name stands. Some rows switch the title rules off, as for a file from
 * outside, where the same line behaves like a plain heading. In placeholder() the steps share one
 * probe, so each builds on the text and caret left by the one before.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/KeyChecks.h"
#include "diagnostics/MarkedText.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/ShownNote.h"
#include "diagnostics/sections/Sections.h"
#include "ui/writing/LineMarks.h"
#include "ui/text/TextSurface.h"

#include <QMimeData>

#include <cmath>

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

using Mode = SyntaxReveal::Mode;

// A row holds its label, the text before, the keys or commands in order, and the text expected
// afterwards. One ‸ is a caret and two enclose a selection; SelfTest::nothing is used where the
// keys must change nothing. The optional last values are the way markers are shown and whether the
// note has a title line, where false stands for an outside file. For example, a bullet list
// applied to "# ‸" through the body skips the title: "# 題‸\n本文‸" becomes "# 題\n‸- 本文‸".
const QList<SelfTest::KeyRow> rows = {
    {u"タイトルの行で ⌘2（見出し2にならない）"_s, u"# 題‸\n本文"_s, u"mdHeading2"_s, SelfTest::nothing},
    {u"タイトルの行で「本文にする」（本文にならない）"_s, u"# 題‸\n本文"_s, u"mdBodyText"_s, SelfTest::nothing},
    {u"タイトルの行で箇条書き・番号・タスク"_s, u"# 題‸\n本文"_s, u"mdBulletList mdNumberedList mdTaskList"_s, SelfTest::nothing},
    {u"タイトルの行で引用"_s, u"# 題‸\n本文"_s, u"mdQuote"_s, SelfTest::nothing},
    {u"タイトルの行で区切り線"_s, u"# 題‸\n本文"_s, u"mdHorizontalRule"_s, SelfTest::nothing},
    {u"タイトルの行でコードブロック"_s, u"# 題‸\n本文"_s, u"mdCodeBlock"_s, SelfTest::nothing},
    {u"タイトルの字を選んで ⌘B"_s, u"# ‸題‸\n本文"_s, u"mdBold"_s, u"# **‸題‸**\n本文"_s},
    {u"タイトルから本文まで選んで箇条書き（タイトルは飛ばす）"_s, u"# 題‸\n本文‸"_s, u"mdBulletList"_s, u"# 題\n‸- 本文‸"_s},
    {u"タイトルの行で Tab・⇧Tab"_s, u"# 題‸\n本文"_s, u"⇥ ⇧⇥"_s, u"# 題\t‸\n本文"_s},
    {u"タイトルの行で ⌃⌘↓（動かさない）"_s, u"# 題‸\n本文\n次"_s, u"mdMoveLineDown"_s, SelfTest::nothing},
    {u"タイトルのすぐ下の行で ⌃⌘↑（タイトルと入れ替えない）"_s, u"# 題\n本‸文\n次"_s, u"mdMoveLineUp"_s, SelfTest::nothing},
    {u"2行下で ⌃⌘↑ を2回"_s, u"# 題\n本文\n次‸"_s, u"mdMoveLineUp mdMoveLineUp"_s, u"# 題\n次‸\n本文"_s},
    {u"タイトルの終わりで改行"_s, u"# 題‸\n本文"_s, u"改行 「x」"_s, u"# 題\nx‸\n本文"_s},
    {u"新しいメモの題に --- と打って改行（前書きの1行目になる）"_s, u"# ‸"_s, u"「-」 「-」 「-」 改行 「a」"_s, u"---\na‸"_s},
    {u"題の頭に --- と打って改行（題は下に残る）"_s, u"# ‸題\n本文"_s, u"「---」 改行"_s, u"---\n‸\n# 題\n本文"_s},
    {u"タイトルの途中で改行"_s, u"# 題‸名\n本文"_s, u"改行"_s, u"# 題\n‸名\n本文"_s},
    {u"タイトルの字の頭で改行"_s, u"# ‸題\n本文"_s, u"改行"_s, SelfTest::nothing},
    {u"空のタイトルで改行して打つ"_s, u"# ‸"_s, u"改行 「本文」"_s, u"# \n本文‸"_s},
    {u"タイトルだけのメモの終わりで改行を2回"_s, u"# 題‸"_s, u"改行 改行"_s, u"# 題\n\n‸"_s},
    {u"空のタイトルに打つ"_s, u"# ‸\n本文"_s, u"「あ」 「い」"_s, u"# あい‸\n本文"_s},
    {u"空のタイトルで ⌫・←・↑"_s, u"# ‸\n本文"_s, u"⌫ ← ↑"_s, SelfTest::nothing},
    {u"空のタイトルで ⌦（文字のある行はつなげない）"_s, u"# ‸\n本文"_s, u"⌦"_s, SelfTest::nothing},
    {u"空のタイトルで ⌦（下の空の行は詰める）"_s, u"# ‸\n\n本文"_s, u"⌦"_s, u"# ‸\n本文"_s},
    {u"タイトルを全部消す（記号は残る）"_s, u"# 題‸\n本文"_s, u"⌫ ⌫"_s, u"# ‸\n本文"_s},
    {u"空のタイトルに「# 」から打つ（記号を二重にしない）"_s, u"# ‸\n本文"_s, u"「#」 「 」 「題」"_s, u"# 題‸\n本文"_s},
    {u"タイトルの中の「# 」は文字のまま"_s, u"# C‸\n本文"_s, u"「#」 「 」 「題」"_s, u"# C# 題‸\n本文"_s},
    {u"空白の無い記号だけのタイトルに打つ（タグになる）"_s, u"#‸\n本文"_s, u"「あ」"_s, u"#あ‸\n本文"_s},
    {u"空のタイトルから ↓ ↑ で戻る"_s, u"# ‸\n本文"_s, u"↓ ↑"_s, u"# ‸\n本文"_s},
    {u"タイトルで ⌘←・⌘→"_s, u"# 題‸名\n本文"_s, u"moveToLeftEndOfLine moveToRightEndOfLine moveToLeftEndOfLine"_s, u"# ‸題名\n本文"_s},
    {u"タイトルで ⌃A"_s, u"# 題名‸\n本文"_s, u"moveToBeginningOfParagraph"_s, u"# ‸題名\n本文"_s},
    {u"本文から ⌘↑（タイトルの字の頭へ）"_s, u"# 題\n本‸文"_s, u"moveToBeginningOfDocument"_s, u"# ‸題\n本文"_s},
    {u"タイトルの字の頭で ⌥←"_s, u"# ‸題\n本文"_s, u"⌥←"_s, SelfTest::nothing},
    {u"タイトルの終わりから ⌥← を3回"_s, u"# 題名 です‸\n本文"_s, u"⌥← ⌥← ⌥←"_s, u"# ‸題名 です\n本文"_s},
    {u"タイトルで ⇧⌘← して ⌫"_s, u"# 題名‸\n本文"_s, u"moveToLeftEndOfLineAndModifySelection ⌫"_s, u"# ‸\n本文"_s},
    {u"本文から ⇧⌘↑ して打つ（タイトルの行が残る）"_s, u"# 題\n本‸文"_s, u"moveToBeginningOfDocumentAndModifySelection 「x」"_s, u"# x‸文"_s},
    {u"本文から ⇧↑ して ⌫"_s, u"# 題名\n本‸文"_s, u"moveUpAndModifySelection ⌫"_s, u"# 題‸文"_s},
    {u"本文の頭から ⇧← を3回して ⌫"_s, u"# 題\n‸本文"_s, u"⇧← ⇧← ⇧← ⌫"_s, u"# ‸本文"_s},
    {u"タイトルの字の頭で ⇧⌥←（記号は選ばない）"_s, u"# ‸題\n本文"_s, u"moveWordLeftAndModifySelection ⌫"_s, SelfTest::nothing},
    {u"タイトルから ⇧↓ で本文まで選んで ⌫"_s, u"# ‸題\n本文\n次"_s, u"moveDownAndModifySelection ⌫"_s, u"# ‸本文\n次"_s},
    {u"タイトルの字の頭で ⌥⌫（記号は消せない）"_s, u"# ‸題\n本文"_s, u"⌥⌫"_s, SelfTest::nothing},
    {u"タイトルの語の後ろで ⌥⌫"_s, u"# 題名‸\n本文"_s, u"⌥⌫"_s, u"# ‸\n本文"_s},
    {u"タイトルのすぐ下の行の頭で ⌥⌫（タイトルにつなげない）"_s, u"# 題\n‸本文"_s, u"⌥⌫"_s, SelfTest::nothing},
    {u"タイトルのすぐ下の行の頭で ⌘⌫"_s, u"# 題\n‸本文"_s, u"⌘⌫"_s, SelfTest::nothing},
    {u"タイトルの途中で ⌃K"_s, u"# 題‸名\n本文"_s, u"deleteToEndOfParagraph"_s, u"# 題‸\n本文"_s},
    {u"タイトルの終わりで ⌃K（文字のある行はつなげない）"_s, u"# 題‸\n本文"_s, u"deleteToEndOfParagraph"_s, SelfTest::nothing},
    {u"タイトルの終わりで ⌥⌦（文字のある行はつなげない）"_s, u"# 題‸\n本文"_s, u"deleteWordForward"_s, SelfTest::nothing},
    {u"空のタイトルに「# 」で始まる文を貼る（記号を二重にしない）"_s, u"# ‸\n本文"_s, u"貼る「# 貼った名前」"_s, u"# 貼った名前‸\n本文"_s},
    {u"タイトルの字の頭に「# 」で始まる文を貼る"_s, u"# ‸題\n本文"_s, u"貼る「# 前」"_s, u"# 前‸題\n本文"_s},
    {u"タイトルの途中にふつうの文を貼る"_s, u"# 題‸\n本文"_s, u"貼る「の名前」"_s, u"# 題の名前‸\n本文"_s},
    {u"全部選んで貼る（タイトルの行が残る）"_s, u"# 題\n本‸文"_s, u"⌘A 貼る「貼った文」"_s, u"# 貼った文‸"_s},
    {u"タイトルに打って取り消す"_s, u"# 題‸\n本文"_s, u"「名」 undo"_s, u"# 題‸\n本文"_s},
    {u"全部選んで消して取り消す"_s, u"# 題\n本‸文"_s, u"⌘A ⌫ undo"_s, u"# ‸題\n本文‸"_s},
    {u"前書きの後ろのタイトル: すぐ下の行の頭で ⌫"_s, u"---\ntags: a\n---\n# 題\n‸本文"_s, u"⌫"_s, SelfTest::nothing},
    {u"前書きの後ろのタイトル: 本文で ⌘A・⌫"_s, u"---\ntags: a\n---\n# 題\n本‸文"_s, u"⌘A ⌫"_s, u"‸"_s},
    {u"空の行の後ろのタイトル: 字の頭で ←・⌫"_s, u"\n# ‸題\n本文"_s, u"← ⌫"_s, u"‸\n# 題\n本文"_s},
    {u"「常に表示」: 空のタイトルに打って ⌫ を2回"_s, u"# ‸\n本文"_s, u"「あ」 ⌫ ⌫"_s, u"# ‸\n本文"_s, Mode::Always},
    {u"「常に表示」: 本文で ⌘A・⌫"_s, u"# 題\n本‸文"_s, u"⌘A ⌫"_s, u"# ‸"_s, Mode::Always},
    {u"「カーソルのある所だけ」: 本文から ↑ でタイトルへ入って ⌘←・⌫"_s, u"# 題名\n本‸文"_s, u"↑ moveToLeftEndOfLine ⌫"_s, u"# ‸題名\n本文"_s, Mode::Editing},
    {u"「カーソルのある所だけ」: タイトルの終わりから ← で頭まで"_s, u"# 題‸\n本文"_s, u"← ← ←"_s, u"# ‸題\n本文"_s, Mode::Editing},
    {u"外のファイル: 空の見出し1の頭で ⌫ を押すと本文に戻る"_s, u"# ‸\n本文"_s, u"⌫"_s, u"‸\n本文"_s, Mode::Hidden, false},
    {u"外のファイル: 空の見出し1で Return を押すと本文に戻る"_s, u"# ‸\n本文"_s, u"改行"_s, u"‸\n本文"_s, Mode::Hidden, false},
    {u"外のファイル: 見出し1を書式で本文に変えられる"_s, u"# 見‸出し\n本文"_s, u"mdBodyText"_s, u"見‸出し\n本文"_s, Mode::Hidden, false},
    {u"外のファイル: 見出し1のすぐ下でも、ふつうに ⌫ で消せる"_s, u"# 見出し\n‸\n本文"_s, u"⌫ ⌫"_s, u"# 見出‸\n本文"_s, Mode::Hidden, false},
    {u"外のファイル: 見出し1も、次の同じレベルの見出しまで折りたためる"_s, u"# ‸見出し\n中身\n## 小見出し\n中身\n# 次"_s, u"たたむ(# 見出し)"_s,
     u"# ‸見出し\n⟦中身\n## 小見出し\n中身\n⟧# 次"_s, Mode::Hidden, false},
    {u"外のファイル: 全選択して消すと空になる"_s, u"# 見出し\n‸本文\n"_s, u"⌘A ⌫"_s, u"‸"_s, Mode::Hidden, false},
};

QString copied(const QString &marked)
{
    // The text must contain at least one ‸, because the selection is read with value() and no
    // fallback.
    const MarkedText text = MarkedText::from(marked);
    EditorProbe probe(text.text, text.selection.value());
    // A lone caret stands for copying the whole note: "# 題\n本‸文" is selected in full first, so the
    // result is "# 題\n本文". Two marks are copied as they are.
    if (text.selection.value().isEmpty())
        probe.perform(u"selectAll"_s);
    return probe.view().writeSelection()->text();
}

/// The name that an empty title shows.
QString shownName(EditorProbe &probe, qsizetype title = 0)
{
    // The faint name belongs to the line's painter and not to the text, so it has to be read
    // there. A line with a different painter, or with none, gives an empty string. The title
    // argument is an offset in the text, needed when front matter comes first.
    const auto *mark = dynamic_cast<const TitlePlaceholder *>(SelfTest::found(probe.view().flow().lineFor(title), u"The title's line"_s).painter());
    return mark ? mark->text : QString();
}

void placeholder()
{
    // The caret at offset 2 stands right behind the "# " marker, where a title is typed.
    EditorProbe probe(u"# \n本文"_s, {2, 0});
    probe.editor().setPlace({}, u"無題のメモ"_s);
    same(u"タイトルが空のとき、名前を薄く出す"_s, [&] { return shownName(probe); }, u"無題のメモ"_s);
    // Offset 3 is the first letter of the body: the marker takes 0 and 1, the line break 2.
    probe.view().setSelectedRange({3, 0});
    same(u"本文へ進んでも、薄い名前は出たまま"_s, [&] { return shownName(probe); }, u"無題のメモ"_s);
    // Only the name changes here, not the text, so this shows that the line is updated without an
    // edit.
    probe.editor().setPlace({}, u"買い物"_s);
    same(u"ファイル名が変わったら、薄い名前も変わる"_s, [&] { return shownName(probe); }, u"買い物"_s);
    // Goes back behind the marker, so that the letter typed next lands in the title and not in the
    // body.
    probe.view().setSelectedRange({2, 0});
    probe.type(u"あ"_s);
    // Joining name and text checks both at once. A name that failed to vanish would stand before
    // the "#", and a name written into the note would show up in the text.
    same(u"タイトルを書いたら、薄い名前は消える（ファイルには書かない）"_s, [&] { return shownName(probe) + probe.text(); }, u"# あ\n本文"_s);
    // Removes the one letter just typed, so the title is empty again and the name set last, 買い物,
    // must return.
    probe.perform(u"deleteBackward"_s);
    same(u"タイトルを消したら、また薄い名前が出る"_s, [&] { return shownName(probe) + probe.text(); }, u"買い物# \n本文"_s);

    EditorProbe behind(u"---\ntags: a\n---\n# \n本文"_s, {});
    behind.editor().setPlace({}, u"無題のメモ"_s);
    // The front matter holds no #, so the first one found, at offset 16, is the title's marker.
    same(u"前書きの後ろの空のタイトルにも、名前を薄く出す"_s, [&] { return shownName(behind, behind.text().indexOf(u'#')); }, u"無題のメモ"_s);

    ShownNote untitled(u"# \n本文"_s, Mode::Hidden);
    // A name is set all the same, so the missing title line is the only thing that can keep it
    // from being drawn.
    untitled.editor.setHasTitleLine(false);
    untitled.editor.setTitlePlaceholder(u"無題のメモ"_s);
    SelfTest::report(u"タイトルという考え方が無い窓（外のファイル）では、薄い名前を出さない"_s,
                     !dynamic_cast<const TitlePlaceholder *>(untitled.lineWith(u"# "_s).painter()), {});
}

/// An empty title doesn't jump when the first letter is written.
void baselines()
{
    // Builds a fresh note for each measurement, so nothing carries over from the previous size.
    // The value is taken from the first visual line and counts from the top of its layout, not of
    // the page.
    const auto baseline = [](const QString &text, Mode mode, const EditorStyle &style) {
        ShownNote note(text, mode);
        note.editor.setStyle(style);
        return note.lineWith(u"# "_s)->lines().first().baseline;
    };
    // Both modes are needed because the marker takes part in the line in one of them and is hidden
    // in the other.
    for (const auto &[mode, name] : {std::pair(Mode::Hidden, u"記号を表示しない"_s), std::pair(Mode::Always, u"常に表示"_s)}) {
        QString differences;
        // Both ends are included: 21 sizes, each measured with an empty and a written title.
        for (int size = 12; size <= 32; ++size) {
            EditorTheme theme;
            theme.fontSize = size;
            const EditorStyle style(theme);
            // The written title mixes kanji and Latin letters, which may come from different
            // fonts; a font with other metrics could move the baseline.
            const qreal empty = baseline(u"# \n本文"_s, mode, style), written = baseline(u"# 題名 Ag\n本文"_s, mode, style);
            // Less than half a pixel is accepted as the same height. Larger differences are
            // gathered with their size, so that one failure shows the whole range affected.
            if (std::abs(empty - written) >= 0.5)
                differences += u"%1px: 空 %2 / 書いた字 %3 "_s.arg(size).arg(empty).arg(written);
        }
        same(u"薄い名前は、書いた字と同じ高さに並ぶ（%1）"_s.arg(name), differences, QString());
    }
}

} // namespace

void Sections::titleLine()
{
    SelfTest::keys(rows);
    // A copy of the whole note keeps the marker, while a selection that starts inside the title
    // yields just the letters it covers, as the next two checks show.
    same(u"全部選んでコピー"_s, [&] { return copied(u"# 題\n本‸文"_s); }, u"# 題\n本文"_s);
    same(u"タイトルの字だけを選んでコピー"_s, [&] { return copied(u"# ‸題‸\n本文"_s); }, u"題"_s);
    same(u"タイトルの途中から本文までを選んでコピー"_s, [&] { return copied(u"# 題‸名\n本‸文"_s); }, u"名\n本"_s);
    placeholder();
    baselines();
}
