/*
 * Checks that editing near Markdown marks does not damage them, and that marks are shown or hidden
 * as the mode and the focus demand. Key cases are rows in a table, while focus, input conversion
 * and the display mode are checked on live editor probes.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/KeyChecks.h"
#include "diagnostics/ShownLines.h"
#include "diagnostics/TestedEditor.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

using Mode = SyntaxReveal::Mode;

void keysBesideMarkup()
{
    // In the texts ‸ is the caret, and a pair of them encloses a selection. Beside a divider,
    // deleting moves the caret to the line's edge and keeps the line break, since joining the
    // lines would turn --- into ordinary text.
    SelfTest::keys({
        {u"文字入れ替え ⌃T: タイトルの字の頭で「# 」を壊さない"_s, u"# ‸題名\nあ**太**い\n"_s, u"transpose"_s, SelfTest::nothing},
        {u"文字入れ替え ⌃T: 隠し記号の境界で記号を壊さない"_s, u"# 題名\nあ**太*‸*い\n"_s, u"transpose"_s, SelfTest::nothing},
        {u"⌘⌫: 引用・コールアウトの途中で押しても「> 」が残る"_s, u"# 題\n> [!note] メモ\n> 中身‸です\n- 項目です\n"_s, u"⌘⌫"_s, u"# 題\n> [!note] メモ\n> ‸です\n- 項目です\n"_s},
        {u"区切り線保護: 上の行末で ⌦ しても「上---」に合体しない"_s, u"# 題\n上‸\n---\n下\n"_s, u"⌦"_s, u"# 題\n上\n‸---\n下\n"_s},
        {u"区切り線保護: 下の行頭で ⌫ しても「---下」に合体しない"_s, u"# 題\n上\n---\n‸下\n"_s, u"⌫"_s, u"# 題\n上\n---‸\n下\n"_s},
        {u"区切り線保護: 線の右端に文字を貼っても線が壊れない"_s, u"# 題\n上\n---‸\n下\n"_s, u"貼る「貼った文」"_s, u"# 題\n上\n---\n貼った文‸\n下\n"_s},
        {u"隠し記号削除: 太字の内側で最後の1字を ⌫ すると記号ごと消える"_s, u"# 題\nあ**字‸**い\n"_s, u"⌫"_s, u"# 題\nあ‸い\n"_s},
        {u"隠し記号削除: 入れ子の最後1字を ⌫ すると外側の空記号も一緒に消える"_s, u"# 題\nあ~~**字‸**~~い\n"_s, u"⌫"_s, u"# 題\nあ‸い\n"_s},
        {u"隠し記号削除: リンクの表示名を丸ごと選んで ⌫ すると URL 部分のゴミが残らない"_s, u"# 題\nあ[‸見本‸](https://example.com)い\n"_s, u"⌫"_s, u"# 題\nあ‸い\n"_s},
    });
}

} // namespace

void Sections::protectedMarkup()
{
    const QString text = u"# 題\n## 見出し\nあ**太字**い\n"_s;
    // The caret goes right after 太字, just inside the closing marks, and the four characters being
    // converted are all selected.
    EditorProbe composing(text, {text.indexOf(u"太字"_s) + 2, 0}, Mode::Editing);
    composing.view().setMarkedText(u"へんかん"_s, {0, 4});
    same(u"IME変換中: 「カーソルのある所だけ」でも文節選択中に太字の記号が閉じない"_s,
         [&] { return ShownLines::style(composing.view().flow(), u"**"_s).hidden; }, false);

    EditorProbe focus(text, {0, 0}, Mode::Editing);
    // Reads the state anew on each call, because the same probe loses and regains input below.
    const auto isFocused = [&focus] { return focus.context().reveal.isFocused(); };
    same(u"フォーカス: 入力中は isFocused が true"_s, isFocused(), true);
    focus.view().dropInput();
    same(u"フォーカス: 入力を外した直後に isFocused が false になる"_s, isFocused(), false);
    focus.view().takeInput();
    same(u"フォーカス: 入力を戻した直後に isFocused が true に戻る"_s, isFocused(), true);

    // The heading line is 4 characters long with its break, so 4 puts the caret at the start of
    // the divider.
    const qsizetype caret = TestedEditor::isNext() ? 0 : 4; // the classic editor shows it only there
    EditorProbe always(u"# 題\n---\n本文\n"_s, {caret, 0}, Mode::Always);
    same(u"常に表示: 区切り線が線ではなく「---」の文字として出る"_s, [&] { return ShownLines::with(always.view().flow(), u"---"_s)->paragraph().text(); },
         u"---\n"_s);

    keysBesideMarkup();
}
