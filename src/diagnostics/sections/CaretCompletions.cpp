/*
 * Types into a probe editor one step at a time, then compares the suggestion list last seen and
 * the text and caret left at the end with what a row expects. The names on offer come from fixed
 * functions set in `probe.sources`, which must be in place before the first step. `press` turns a
 * step into a key, an undo, composed text or typed letters; pending events then run before
 * `offered` reads the panel. Separate checks cover which match is preselected and how the list
 * works inside a table cell.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/MarkedText.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"
#include "ui/text/TextSurface.h"
#include "ui/theme/SuggestionPanel.h"

#include <QApplication>
#include <QKeyEvent>

using namespace Qt::StringLiterals;

namespace {

// One scenario. `steps` is split at single spaces, so no step can contain a space itself, and
// `text` needs a ‸ because its selection is read without a fallback.
struct Row {
    QString check;
    QString text;
    QString steps; ///< Texts to type, keys by their names, and "変換:" before a text that is still being composed.
    QString offered; ///< What the list showed when it was last seen.
    QString expected;
};

// A step is looked up as a key name first, then tried as undo and as composed text. Whatever is
// left is typed, so `js` or ``` goes in as letters in one go.
void press(EditorProbe &probe, const QString &step)
{
    static const QHash<QString, QKeyCombination> keys = {{u"Return"_s, Qt::Key_Return}, {u"Tab"_s, Qt::Key_Tab},
                                                 {u"Esc"_s, Qt::Key_Escape}, {u"↓"_s, Qt::Key_Down}, {u"↑"_s, Qt::Key_Up}, {u"End"_s, Qt::Key_End},
                                                         {u"⌃N"_s, Qt::CTRL | Qt::Key_N}, {u"⌃P"_s, Qt::CTRL | Qt::Key_P}};
    if (const auto key = keys.constFind(step); key != keys.cend()) {
        // Only a press goes out, without text and without a release, straight to the object that
        // takes the input.
        QKeyEvent event(QEvent::KeyPress, key->key(), key->keyboardModifiers());
        QApplication::sendEvent(&probe.input(), &event);
    } else if (step == u"undo") {
        probe.perform(step);
    } else if (step.startsWith(u"変換:")) {
        // 変換: is three characters long, so 変換:仕 leaves 仕.
        const QString text = step.sliced(3);
        // The range {0, 0} puts the caret in front of the composed letters, so the list has to
        // work although the caret is not behind what was typed. That is why the row with 変換:仕
        // expects ‸ before 仕.
        probe.input().setMarkedText(text, {0, 0}); // some input methods leave the caret there
    } else {
        probe.type(step);
    }
}

/// What the list shows, headings with a "・" for each level that they stand below the first.
std::optional<QString> offered(EditorProbe &probe)
{
    // Searched from the window, since the panel need not be a child of the text view. A panel that
    // is missing or hidden gives no value, which differs from a visible list without rows.
    const auto *panel = probe.view().window()->findChild<SuggestionPanel *>();
    if (!panel || !panel->isVisible())
        return {};
    QStringList rows;
    // A row without a level counts as level 0. Headings of levels 2, 3 and 2 are expected as はじめに
    // ・くわしく まとめ, so the depth is relative to the first heading and not the Markdown level.
    for (const SuggestionPanel::Suggestion &row : panel->suggestions())
        rows.append(QString(row.level.value_or(0), u'・') + row.text);
    return rows.join(u' ');
}

} // namespace

void Sections::caretCompletions()
{
    const QString line = u"# 題\n本文 ‸"_s;
    // Return has two meanings in these rows. It accepts the chosen row of an open list, but breaks
    // the line after Esc, or when the writer has already typed a whole name, as with #tag or the
    // short language name js.
    const Row rows[] = {
        {u"# のあとに1字打つと、タグの候補が出る"_s, line, u"# 仕"_s, u"#仕事 #仕事/企画"_s, u"# 題\n本文 #仕‸"_s},
        {u"候補を Return で決める"_s, line, u"# 仕 Return"_s, u"#仕事 #仕事/企画"_s, u"# 題\n本文 #仕事‸"_s},
        {u"↓ で2つ目を選んで Tab で決める"_s, line, u"# 仕 ↓ Tab"_s, u"#仕事 #仕事/企画"_s, u"# 題\n本文 #仕事/企画‸"_s},
        {u"⌃N と ⌃P でも選べる"_s, line, u"# 仕 ⌃N ⌃P ⌃N Return"_s, u"#仕事 #仕事/企画"_s, u"# 題\n本文 #仕事/企画‸"_s},
        {u"Esc で閉じたあとの Return は、ふつうの改行"_s, line, u"# 仕 Esc Return"_s, u"#仕事 #仕事/企画"_s, u"# 題\n本文 #仕\n‸"_s},
        {u"打った分と同じタグを選んだままの Return は、閉じて改行"_s, line, u"# 私用 Return"_s, {}, u"# 題\n本文 #私用\n‸"_s},
        {u"終わりまで打ったタグは、長いタグに変わらない"_s, line, u"# tag Return"_s, u"#tag-a #tag"_s, u"# 題\n本文 #tag\n‸"_s},
        {u"行の頭の # だけでは出さない（見出しの書き始め）"_s, u"# 題\n‸"_s, u"#"_s, {}, u"# 題\n#‸"_s},
        {u"語の途中の # では出さない"_s, u"# 題\n本文‸"_s, u"# 仕"_s, {}, u"# 題\n本文#仕‸"_s},
        {u"コードブロックの中では出さない"_s, u"# 題\n```\n‸\n```"_s, u"# 仕"_s, {}, u"# 題\n```\n#仕‸\n```"_s},
        {u"日本語の変換中も、タグの候補が出る"_s, line, u"# 変換:仕 Return"_s, u"#仕事 #仕事/企画"_s, u"# 題\n本文 #‸仕"_s},
        {u"[[ のあとに、メモ名の候補が出る"_s, line, u"[[ メ"_s, u"メモ名 メモ帳の使い方 別のメモ"_s, u"# 題\n本文 [[メ‸"_s},
        {u"メモ名を Return で決めると、]] を補って後ろへ出る"_s, line, u"[[ メ Return"_s, u"メモ名 メモ帳の使い方 別のメモ"_s, u"# 題\n本文 [[メモ名]]‸"_s},
        {u"決めたメモ名は、1回の取り消しで打った所まで戻る"_s, line, u"[[ メ Return undo"_s, u"メモ名 メモ帳の使い方 別のメモ"_s, u"# 題\n本文 [[メ‸"_s},
        {u"すでにある ]] は、そのまま使う"_s, u"# 題\n[[‸]]。"_s, u"メ ↓ Return"_s, u"メモ名 メモ帳の使い方 別のメモ"_s, u"# 題\n[[メモ帳の使い方]]‸。"_s},
        {u"すでにあるリンクの名前は、丸ごと替わる"_s, u"# 題\n[[‸古い名前]]。"_s, u"メ ↓ Return"_s, u"メモ名 メモ帳の使い方 別のメモ"_s, u"# 題\n[[メモ帳の使い方]]‸。"_s},
        {u"決めた直後の # は ]] の内側に入り、見出しの候補が出る"_s, line, u"[[ メ Return #"_s, u"はじめに ・くわしく まとめ"_s, u"# 題\n本文 [[メモ名#‸]]"_s},
        {u"内側に入った # は、取り消しで消える"_s, line, u"[[ メ Return # undo"_s, u"はじめに ・くわしく まとめ"_s, u"# 題\n本文 [[メモ名]]‸"_s},
        {u"全角の ＃ でも同じ"_s, line, u"[[ メ Return 変換:＃ ＃"_s, u"はじめに ・くわしく まとめ"_s, u"# 題\n本文 [[メモ名#‸]]"_s},
        {u"見出しを決める"_s, line, u"[[ メ Return # ま Return"_s, u"まとめ"_s, u"# 題\n本文 [[メモ名#まとめ]]‸"_s},
        {u"画像の埋め込み ![[ では出さない"_s, u"# 題\n本文 !‸"_s, u"[[ メ"_s, {}, u"# 題\n本文 ![[メ‸"_s},
        {u"``` のあとに1字打つと、対応言語の候補が出る"_s, u"# 題\n```‸"_s, u"sw"_s, u"swift"_s, u"# 題\n```sw‸"_s},
        {u"コード言語の候補を ↓ と Tab で選ぶ"_s, u"# 題\n```‸"_s, u"j ↓ Tab"_s, u"java javascript json objc"_s, u"# 題\n```javascript‸"_s},
        {u"言語を短い名前で書き終えたら、Return で改行する"_s, u"# 題\n```‸"_s, u"js Return"_s, u"json javascript"_s, u"# 題\n```js\n‸\n```"_s},
        {u"``` だけのまま Return を押すと、候補を出さずに自動で閉じる"_s, u"# 題\n‸"_s, u"``` Return"_s, {}, u"# 題\n```\n‸\n```"_s},
        {u"コードの閉じ囲みの後ろでは、言語の候補を出さない"_s, u"# 題\n```swift\nlet x = 1\n```‸"_s, u"s"_s, {}, u"# 題\n```swift\nlet x = 1\n```\ns‸"_s},
    };
    for (const Row &row : rows) {
        const MarkedText before = MarkedText::from(row.text);
        // A new probe for each row keeps text, undo history and an open list from reaching the
        // next one.
        EditorProbe probe(before.text, before.selection.value());
        // The order matters: tag-a stands before tag, so a Return that simply took the first row
        // would turn a finished #tag into #tag-a.
        probe.sources.tagNames = [] { return QStringList{u"仕事"_s, u"仕事/企画"_s, u"私用"_s, u"tag-a"_s, u"tag"_s}; };
        probe.sources.noteNames = [] { return QStringList{u"メモ名"_s, u"メモ帳の使い方"_s, u"別のメモ"_s}; };
        // Calls back at once with the same three headings whichever note is asked for, so they are
        // there before the next step.
        probe.sources.headings = [](const QString &, QObject *, const auto &then) {
            then({{u"はじめに"_s, 2}, {u"くわしく"_s, 3}, {u"まとめ"_s, 2}});
        };
        QString last;
        for (const QString &step : row.steps.split(u' ')) {
            press(probe, step);
            // Lets queued work run, so that the list read next belongs to this step.
            QCoreApplication::processEvents();
            // Keeps the earlier list once the panel is hidden: after `# 仕 Return` it still holds
            // `#仕事 #仕事/企画`, seen at the step 仕. A row that expects an empty list therefore fails
            // if one was visible after any of its steps.
            last = offered(probe).value_or(last);
        }
        SelfTest::same(u"候補: "_s + row.check, last + u'\n' + MarkedText::marked(probe.text(), probe.selection()),
                       row.offered + u'\n' + row.expected);
    }

    // After `se`, sea fits better because it begins with those letters, and it is expected to be
    // chosen. In the second run ↓ ↑ has picked sand and sea by hand before the e, and that choice
    // must outlast the better match.
    for (const auto &[steps, chosen] : {std::pair(u"[[ s e Return"_s, u"sea"_s), std::pair(u"[[ s ↓ ↑ e Return"_s, u"sand and sea"_s)}) {
        // Offset 4 is the end of the text: three characters of heading and the line break.
        EditorProbe links(u"# 題\n"_s, {4, 0});
        links.sources.noteNames = [] { return QStringList{u"sand and sea"_s, u"sea"_s}; };
        for (const QString &step : steps.split(u' ')) {
            press(links, step);
            QCoreApplication::processEvents();
        }
        SelfTest::same(u"候補: いちばん合うメモ名が選ばれ、矢印で選んだものはそのまま（"_s + steps + u'）', links.text(), u"# 題\n[["_s + chosen + u"]]"_s);
    }

    EditorProbe table(u"| 表 |\n| --- |\n| 本文 |\n"_s, {0, 0});
    table.sources.tagNames = [] { return QStringList{u"仕事"_s}; };
    table.clickCell(u"1,0"_s);
    // Listed one by one instead of split from a string, because the step ` #` contains a space.
    // End comes first so that the tag is typed behind 本文, wherever the click put the caret.
    for (const QString &step : {u"End"_s, u" #"_s, u"仕"_s, u"Return"_s}) {
        press(table, step);
        QCoreApplication::processEvents();
    }
    // Inside a cell the input holds the cell's own text, so neither the pipes nor the other rows
    // appear in the expected value.
    SelfTest::same(u"候補: 表のセルでも出て、Return で決まる"_s, table.input().text(), u"本文 #仕事"_s);
}
