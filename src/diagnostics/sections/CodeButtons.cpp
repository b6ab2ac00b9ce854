/*
 * Covers the buttons that appear over a code block under the mouse, and the text that copying
 * takes from it. The text from `CodeFence::codeIn` is checked first, without an editor. Then
 * `hover` brings the buttons up in a probe, `shown` reads them and `choose` switches the language
 * through the menu. The steps on the first probe depend on order: the buttons must be showing
 * before they are clicked, and the mouse leaves the block last.
 */
#include "core/markdown/CodeFence.h"
#include "diagnostics/EditorProbe.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/TestedEditor.h"
#include "diagnostics/sections/Sections.h"
#include "ui/note-editor/EditorTextView.h"
#include "ui/writing/HitTests.h"

#include <QAbstractButton>
#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QMouseEvent>

using namespace Qt::StringLiterals;

namespace {

// Sends a move with no button held to a point 40 from the left edge of the text, at the height of
// the first line that contains `text`. The real pointer stays where it is.
void hover(TextSurface &view, const QString &text)
{
    const QPointF point(view.textOrigin().x() + 40, view.flow().caretRect({view.text().indexOf(text)}).center().y() + view.textOrigin().y());
    QMouseEvent move(QEvent::MouseMove, point, view.mapToGlobal(point), Qt::NoButton, Qt::NoButton, {});
    QApplication::sendEvent(&view, &move);
}

/// What can be seen of a button over the text: its label or its name.
QString shown(TextSurface &view, const QString &name)
{
    const auto *button = view.findChild<QAbstractButton *>(name);
    // Asks for `isHidden`, not for visibility, so a button counts as shown even if its window is
    // not on the screen.
    if (!button || button->isHidden())
        return {};
    // A button without a label is told by its size, so the copy button reads 24×24.
    return button->text().isEmpty() ? u"%1×%2"_s.arg(button->width()).arg(button->height()) : button->text();
}

/// The opening fence after this language was chosen, and what the button says then.
QString choose(TextSurface &view, const QString &language)
{
    SelfTest::found(view.findChild<QAbstractButton *>(u"codeLanguage"_s), u"The button of languages"_s).click();
    QMenu &menu = SelfTest::found(view.findChild<QMenu *>(), u"The menu of languages"_s);
    // A language that is not in the menu triggers nothing; the fence then stays as it was and the
    // caller's comparison fails.
    for (QAction *action : menu.actions()) {
        if (action->text() == language)
            action->trigger();
    }
    menu.close();
    QCoreApplication::processEvents();
    // Takes the third line of the note, so a sample used here must have its opening fence there,
    // as both do.
    return view.text().section(u'\n', 2, 2) + u' ' + shown(view, u"codeLanguage"_s);
}

} // namespace

void Sections::codeButtons()
{
    using SelfTest::same;
    same(u"コードブロックのコピー用テキストは囲み記号を除く"_s, CodeFence::codeIn(u"```swift\nlet x = 1\nprint(x)\n```"_s), u"let x = 1\nprint(x)"_s);
    same(u"コードブロックコピー: ~~~ 囲みもコピー時に記号を除く"_s, CodeFence::codeIn(u"~~~python\nprint(1)\n~~~"_s), u"print(1)"_s);
    // Three backticks cannot close a block opened with four, so they belong to the copied code,
    // while the empty lines at the end are dropped.
    same(u"閉じていないコードブロックは、最後の行までコピーする"_s, CodeFence::codeIn(u"````\na\n```\n\n"_s), u"a\n```"_s);

    EditorProbe probe(u"# 見本\n本文\n```swift\n// コメント\nlet value = 42\n```\n後ろの本文"_s, {});
    TextSurface &view = probe.view();
    hover(view, u"let value"_s);
    const QString copy = u"codeCopy"_s, language = u"codeLanguage"_s;
    const qsizetype code = view.text().indexOf(u"let value"_s);
    // The point is measured within the flow, so the text origin is not added here as it is in
    // `hover`.
    const auto hit = HitTests::codeBlock(static_cast<EditorTextView &>(view).structure(), view.flow(), {40, view.flow().caretRect({code}).center().y()});
    const qreal overhang = TestedEditor::isNext() ? 0 : 4;
    // When nothing is hit, the pair of -1 stands in. It matches neither editor's expected edges,
    // so a miss is reported as a failure.
    same(u"コードブロックの背景の左右は本文の端にそろう（今のエディタでは 4 はみ出す）"_s, hit ? std::pair(hit->box.left(), hit->box.right()) : std::pair(-1.0, -1.0),
         std::pair(-overhang, view.flow().width() + overhang));
    same(u"コードブロックにマウスを乗せると、右上にコピーのボタンが出る"_s, shown(view, copy), u"24×24"_s);
    same(u"コードブロックにマウスを乗せると、コピーの隣に言語のボタンが出る"_s, shown(view, language), u"Swift"_s);
    same(u"言語のボタンから切り替えると、開き囲みの言語名とボタンの表示が変わる"_s, [&] { return choose(view, u"Python"_s); }, u"```python Python"_s);
    same(u"言語を「指定なし」にすると、言語名が消えて「言語」に戻る"_s, [&] { return choose(view, u"指定なし"_s); }, u"``` 言語"_s);

    // Copying overwrites the system clipboard, so its plain text is kept here and put back after
    // the check.
    const QString before = QApplication::clipboard()->text();
    const auto copied = [&] {
        SelfTest::found(view.findChild<QAbstractButton *>(copy), copy).click();
        return QApplication::clipboard()->text();
    };
    same(u"コピーのボタンで、囲みの記号を除いた中身がコピーされる"_s, copied, u"// コメント\nlet value = 42"_s);
    QApplication::clipboard()->setText(before);
    hover(view, u"見本"_s);
    // Both readings are joined, so the result is empty only if neither button is left.
    same(u"コードブロックの外へ出ると、ボタンが消える"_s, shown(view, copy) + shown(view, language), QString());

    // The ~~~ is a line of code inside a ``` block, and the fence stands behind a list mark.
    // Switching must replace the language name alone and leave `- ` in front.
    EditorProbe list(u"# 見本\n\n- ```swift\n  ~~~\n  let value = 42\n  ```"_s, {});
    hover(list.view(), u"let value"_s);
    same(u"箇条書きの記号の後ろで始まるコードも、言語を切り替えられる"_s, [&] { return choose(list.view(), u"Python"_s); }, u"- ```python Python"_s);
}
