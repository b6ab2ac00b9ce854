/*
 * Checks that typing, deleting and breaking lines at fences does not turn the text around them
 * into code or the other way round. A table of keys covers the single edits. `ClosingFence` then
 * writes behind a closing fence and deletes it, and reads from `kindOf` how the lines below are
 * taken. It serves code blocks and front matter, with and without further fences below, and
 * expects different readings for the two.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/KeyChecks.h"
#include "diagnostics/ShownLines.h"
#include "diagnostics/sections/Sections.h"
#include "ui/theme/EditorTheme.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;
using SelfTest::report;
using SelfTest::same;

namespace {

using Kind = StructureLineKind;

// Looks at the first place where the text occurs, so a sample needs its marker words to be unique.
// A word that is not there throws, since it would otherwise pass for a line that is not code.
Kind::Type kindOf(const EditorProbe &probe, const QString &line)
{
    const qsizetype place = probe.text().indexOf(line);
    if (place < 0)
        throw SelfTest::Missing(u"The line "_s + line);
    return probe.context().lines.lineAt(place).kind.type;
}

bool isCode(const EditorProbe &probe, const QString &line) { return kindOf(probe, line) == Kind::Code; }

void keysAtFences()
{
    const QString above = u"# 題\n```swift\n"_s, block = above + u"let x = 1\n```\n"_s;
    // ⌫ at the start of the line under a closing fence moves the caret to the end of the code
    // instead of joining the lines. Joined, they would read ```下の本文, which no longer closes a
    // block, and the rest of the note would become code.
    SelfTest::keys({
        {u"コードブロック削除: 空のコードブロックで ⌫ すると箱ごと消え、下の本文がコードにならない"_s, u"# 題\n```\n‸\n```\n下の本文\n"_s, u"⌫"_s, u"# 題\n‸\n下の本文\n"_s},
        {u"コードブロック削除: 直下の本文の行頭で ⌫ しても閉じ囲みが壊れず、下がコードにならない"_s, block + u"‸下の本文\n"_s, u"⌫"_s, above + u"let x = 1‸\n```\n下の本文\n"_s},
        {u"開き囲みは1文字ずつ消せる"_s, u"# 題\n```‸swift\nlet x = 1\n```\n下の本文\n"_s, u"⌫"_s, u"# 題\n``‸swift\nlet x = 1\n```\n下の本文\n"_s},
        {u"コードブロック削除: コード1行目の頭で ⌫ しても開き囲みと合体しない"_s, above + u"‸let x = 1\n```\n下の本文\n"_s, u"⌫"_s, SelfTest::nothing},
        {u"コードブロック解除: ⌥⌘C をコードブロックの中で押すと上下の囲みを外して本文に戻す"_s, above + u"‸let x = 1\n```\n下の本文\n"_s, u"mdCodeBlock"_s,
         u"# 題\n‸let x = 1\n下の本文\n"_s},
        {u"コードブロック改行: 空の閉じたコードブロックの閉じ末尾で Return しても余分な ``` が増えない"_s, u"# 題\n```\n```‸\n下の本文\n"_s, u"改行"_s,
         u"# 題\n```\n```\n‸\n下の本文\n"_s},
        {u"コードブロック改行: 下に別のコードブロックがあっても ``` + Return で自動閉じする"_s, u"# 題\n```‸\n下の本文\n```swift\nlet a = 1\n```\n"_s, u"改行"_s,
         u"# 題\n```\n‸\n```\n下の本文\n```swift\nlet a = 1\n```\n"_s},
    });
}

/// A block whose closing fence is written on, and deleted, with another fence below or none.
struct ClosingFence {
    QString fence;
    QString head;    ///< What stands above it.
    QString trailer; ///< The fences further below.
    bool isFrontMatter = false;

    void check(bool isFollowed) const
    {
        // Begins with the line break, so taking the fence away leaves exactly `head + tail`, with
        // an empty line where it stood.
        const QString tail = u"\n中間\n"_s + (isFollowed ? trailer : QString()) + u"末尾"_s;
        // Both fences in use are three characters long, so this is right behind the fence.
        const TextRange behind{head.size() + 3, 0};

        // Where a code block's fences never show, nobody can write on them.
        EditorProbe typing(head + fence + tail, behind, isFrontMatter ? SyntaxReveal::Mode::Hidden : SyntaxReveal::Mode::Editing);
        // Written on, ```x no longer closes a block by Markdown's rules. While the caret is still
        // on that line, 中間 must stay text all the same, or everything below would change colour at
        // each letter.
        for (const QString &letter : {u"x"_s, u"y"_s}) {
            typing.type(letter);
            QCoreApplication::processEvents();
            report(u"閉じ囲みの後ろの入力中は箱を保つ %1 %2"_s.arg(fence, letter), !isCode(typing, u"中間"_s), typing.text());
        }
        // Moving the caret to the end of the note ends that grace: behind ```xy the block runs on
        // and 中間 becomes code. After front matter it is expected to stay text.
        typing.view().setSelectedRange({typing.text().size(), 0});
        report(u"囲みの行を離れると本文から表示し直す "_s + fence, isCode(typing, u"中間"_s) != isFrontMatter, typing.text());

        // The fence goes in two ways, by three ⌫ from behind it or by one over the selected fence,
        // and both must end in the same text, caret and reading.
        for (const bool selects : {false, true}) {
            EditorProbe deleting(head + fence + tail, selects ? TextRange{head.size(), 3} : behind);
            for (int times = selects ? 1 : 3; times > 0; --times)
                deleting.perform(u"deleteBackward"_s);
            QCoreApplication::processEvents();
            same(u"囲みを消した位置にカーソルが残る"_s, deleting.selection() == TextRange{head.size(), 0}, true);
            const auto word = [](bool value) { return value ? u"true"_s : u"false"_s; };
            // Without its closing fence a code block runs on over 中間. If ``` follows, that one
            // closes it, 次のコード is text, and the last ``` opens a new block, so 末尾 is code either
            // way. Front matter takes in 中間 only if a further --- closes it, and never 末尾.
            const bool middle = isFrontMatter ? isFollowed : true, last = !isFrontMatter;
            report(u"囲みを削除 %1 後続の囲み %2 選択 %3"_s.arg(fence, word(isFollowed), word(selects)),
                   deleting.text() == head + tail && isCode(deleting, u"中間"_s) == middle && isCode(deleting, u"末尾"_s) == last
                       && (isFrontMatter || !isFollowed || !isCode(deleting, u"次のコード"_s)),
                   deleting.text());
        }
    }
};

} // namespace

void Sections::frontMatterFences()
{
    const ClosingFence fence{u"---"_s, u"---\nkey: value\n"_s, u"---\n"_s, true};
    fence.check(false);
    fence.check(true);
}

void Sections::codeBlocksInPlace()
{
    keysAtFences();
    const ClosingFence fence{u"```"_s, u"# 題\n```\ncode\n"_s, u"```\n次のコード\n```\n"_s};
    fence.check(false);
    fence.check(true);

    // Offset 7 is four characters for the heading line and its break plus three for ```, so the
    // language is typed right behind the fence.
    EditorProbe language(u"# 題\n```\nlet value = 42\n```\n"_s, {7, 0});
    language.type(u"swift"_s);
    same(u"コードブロック言語: 言語名を打った直後にコード行の色分けが更新される"_s,
         [&] { return ShownLines::style(language.view().flow(), u"let"_s).color; }, language.context().style.codeColors[1]);

    const QString text = u"# 題\n```swift\nlet x = 1\n```\n下の本文\n"_s;
    EditorProbe selecting(text, {text.indexOf(u"swift"_s), 5});
    same(u"囲み: 囲み行の中で範囲選択している間も記号を見せたままにする"_s, selecting.context().reveal.showsFence(1), true);
}
