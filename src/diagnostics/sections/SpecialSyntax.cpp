/*
 * Checks how nested quotes, callouts, backslash escapes, bracketed addresses, inline HTML and
 * missing images behave in the editor. One part reads the styles and quote structure of a laid-out
 * note, another replays key sequences, and others click beside an escaped sign or insert and undo
 * text on such lines. The reveal mode and the caret's place decide whether signs are hidden, so
 * the probes set them on purpose.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/KeyChecks.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/ShownLines.h"
#include "diagnostics/sections/Sections.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using SelfTest::report;
using SelfTest::same;

namespace {

using Mode = SyntaxReveal::Mode;

CharStyle styleAt(EditorProbe &probe, const QString &part, qsizetype behind = 0) { return ShownLines::style(probe.view().flow(), part, behind); }

void looks()
{
    const QString address = u"<https://example.com>"_s;
    // The caret waits in the heading, away from the lines under test, so that their signs are seen
    // as they look when nobody is editing them.
    EditorProbe probe(u"# 題\n> 外\n> > 内\n> - 項目\n> 1. 番号\n\\*打消\\* 字\n"_s + address + u" 字\n<span class=\"x\">字</span>\n文の ![説明](y.png) 中\n"_s, {1, 0});
    const auto isHidden = [&probe](const QString &part, qsizetype behind) { return styleAt(probe, part, behind).hidden; };
    const auto quote = [&probe](const QString &line) { return probe.context().lines.lineAt(probe.text().indexOf(line)).quote.value(); };

    same(u"入れ子の引用: 「> >」を2段の引用として読み、記号を隠す"_s, [&] { return quote(u"> > 内"_s).depth == 2 && isHidden(u"> > 内"_s, 0) && isHidden(u"> > 内"_s, 2); }, true);
    same(u"引用の中の箇条書き: 「> -」「> 1.」を引用の中の箇条書き・番号として読む"_s,
         [&] { return quote(u"> - 項目"_s).list == QuoteNesting::List::Bullet && quote(u"> 1. 番号"_s).list == QuoteNesting::List::Ordered; }, true);
    const QString escaped = u"\\*打消"_s;
    // Offsets count from the first backslash and run on past the searched part: 0 and 4 are the
    // two backslashes, 1 and 5 the asterisks after them.
    same(u"打ち消しの「\\」: 「\\」を隠し、後ろの「*」は飾りにせずそのまま見せる"_s,
         [&] { return QList<bool>{isHidden(escaped, 0), isHidden(escaped, 4), isHidden(escaped, 1), isHidden(escaped, 5)}; }, QList<bool>{true, true, false, false});
    same(u"<URL>: 「<」「>」を隠し、中の URL をリンクの見た目にする"_s,
         [&] { return QList<bool>{isHidden(address, 0), isHidden(address, address.size() - 1), isHidden(address, 1), styleAt(probe, address, 1).underline}; },
         QList<bool>{true, true, false, true});
    const QString tag = u"<span class="_s;
    const auto isColoured = [&] {
        // In <span class="x">字 offset 1 is in the tag name, 6 starts the attribute name and 16 is
        // the character after the closing bracket.
        const QColor name = styleAt(probe, tag, 1).color, attribute = styleAt(probe, tag, 6).color, body = styleAt(probe, tag, 16).color;
        return !isHidden(tag, 0) && name != body && attribute != name && attribute != body;
    };
    same(u"本文の HTML: タグ名・属性名を本文と違う色にし、記号は隠さない"_s, isColoured, true);

    EditorProbe steps(u"# 題\n1. 一\n2. ```sh\n   ls\n   ```\n"_s, {1, 0});
    same(u"番号のすぐ後ろの ``` は、本文の字ではなく、記号の見た目にする"_s,
         [&] { return styleAt(steps, u"```sh"_s).color != styleAt(steps, u"一"_s).color && styleAt(steps, u"```sh"_s).font == styleAt(steps, u"ls"_s).font; }, true);

    const auto opened = [&] {
        // A second probe is needed because the caret must stand inside the escape: one past its
        // start is between the backslash and the asterisk.
        EditorProbe editing(probe.text(), {probe.text().indexOf(escaped) + 1, 0}, Mode::Editing);
        return styleAt(editing, escaped).hidden;
    };
    same(u"打ち消しの「\\」: カーソルが入ると「\\」を出す"_s, opened, false);
}

/// Whoever points at the left half of a sign stands before it, and before its backslash, however often.
void clicks()
{
    EditorProbe probe(u"前 \\*ク* 後"_s, {0, 0}, Mode::Hidden);
    const auto click = [&probe] {
        // Offset 3 is the asterisk, so two pixels right of the caret there is still its left half.
        // The answer must be 2, before the hidden backslash. The second click starts from where
        // the first one left the caret, which must not change the result.
        probe.clickAt(probe.view().flow().caretRect({3}).center() + probe.view().textOrigin() + QPointF(2, 0));
        return probe.selection().location;
    };
    same(u"打ち消しの「\\」: 記号の左側を何度押しても、その前に立つ"_s, [&] { return QList<qsizetype>{click(), click()}; }, QList<qsizetype>{2, 2});
}

/// Text that comes in at a place stands there as it is, and one step takes it back.
QStringList faultsAt(const QString &note, qsizetype place, Mode mode)
{
    QStringList faults;
    EditorProbe probe(note, {place, 0}, mode);
    const auto expect = [&](const QString &step, const QString &added) {
        // The whole note is compared, so damage far from the insertion shows as well. An empty
        // added means the note must be back as it was.
        if (probe.text() != QString(note).insert(place, added))
            faults.append(u"%1 %2: %3"_s.arg(step).arg(place).arg(probe.text()));
    };
    // Stands in for an input method: four characters are composed, then replaced by the committed
    // word, and a single undo must remove the result.
    probe.view().setMarkedText(u"へんかん"_s, {4, 0});
    probe.type(u"変換"_s);
    expect(u"変換"_s, u"変換"_s);
    probe.perform(u"undo"_s);
    expect(u"変換の取り消し"_s, {});
    // The paste has to start from place, whatever selection the undo left behind.
    probe.view().setSelectedRange({place, 0});
    const QString pasted = u"貼り\\*付け <i>字</i>"_s;
    probe.paste(pasted);
    expect(u"貼り付け"_s, pasted);
    probe.perform(u"undo"_s);
    expect(u"貼り付けの取り消し"_s, {});
    return faults;
}

void writing()
{
    const QString note = u"# 題\n> > 重ねた引用\n> - 引用の箇条書き\n> [!TIP] ヒント\n> - 中の箇条書き\n\\*星\\* の文\n<https://example.com> の文\n<b>字</b> の文\n"
                         "文中の ![説明](無い.png) 中\n本文\n"_s;
    QStringList faults;
    for (const Mode mode : {Mode::Hidden, Mode::Editing, Mode::Always}) {
        for (const QString &place : {u"重ねた引用"_s, u"引用の箇条書き"_s, u"ヒント"_s, u"中の箇条書き"_s, u"星\\* の文"_s, u"example.com> の文"_s, u"</b> の文"_s, u"無い.png) 中"_s}) {
            // Each line is tried at its end and at a point within it, some of them inside the
            // syntax itself, such as before </b> or in the image's path. Eight places, two points
            // and three modes make 48 runs.
            const qsizetype offset = note.indexOf(place);
            faults += faultsAt(note, note.indexOf(u'\n', offset), mode) + faultsAt(note, offset, mode);
        }
    }
    report(u"重ねた引用・コールアウトの箇条書き・打ち消し・<URL>・HTML・画像の記法の行で、変換・貼り付け・取り消しをしても本文が崩れない（3つの設定・行の途中と終わり）"_s,
           faults.isEmpty(), faults.first(std::min(faults.size(), qsizetype(6))).join(u'\n'));
}

void keys()
{
    // A fresh, empty folder, so none.png cannot be found in it. It must outlive the call that uses
    // its path.
    const QTemporaryDir folder;
    // A row holds the marked note, the keys and the marked result, with a mode where it matters.
    // Text in 「」 is typed. Typing ] into the link text リク stores リ\]ク; ← then passes both
    // characters at once, so a following a gives リa\]ク and not a letter between the backslash and
    // its sign.
    SelfTest::keys({
        {u"コールアウトを切って次のコールアウトの下に貼っても、どちらもコールアウト"_s, u"# 題\n> [!TIP] ‸a\n> b\n\n> [!NOTE] ‸c\n> d\n"_s, u"cut moveToEndOfDocument paste"_s,
         u"# 題\n> [!NOTE] c\n> d\n\n> [!TIP] a\n> b\n\n‸"_s},
        {u"上に貼っても同じ"_s, u"# 題\n> [!NOTE] ‸c\n> d"_s, u"貼る「> [!TIP] a\n> b\n」"_s, u"# 題\n> [!TIP] a\n> b\n\n> [!NOTE] ‸c\n> d"_s},
        {u"コールアウトの種類の直後に打つと、間に空白が入る"_s, u"# 題\n> [!NOTE]‸"_s, u"「a」"_s, u"# 題\n> [!NOTE] a‸"_s, Mode::Always},
        {u"タイトルの無いコールアウトでタイトルを書き始めると、「[!NOTE]」との間に空白が入る"_s, u"# 題\n> [!NOTE]‸\n> 中身"_s, u"「タ」"_s,
         u"# 題\n> [!NOTE] タ‸\n> 中身"_s},
        {u"タイトルの頭で ⌫ を押すと、「[!種類]」だけ外れてふつうの引用に戻る"_s, u"# 題\n> [!TIP] ‸鍵の場所\n> 植木鉢の下"_s, u"⌫"_s,
         u"# 題\n> ‸鍵の場所\n> 植木鉢の下"_s},
        {u"入れ子の引用の字の頭で ⌫（1段だけ戻る）"_s, u"# 題\n> > ‸a"_s, u"⌫"_s, u"# 題\n> ‸a"_s},
        {u"「\\」とその記号の間から選んで打つと、「\\」は残らない"_s, u"# 題\n前 \\‸* 後‸ろ"_s, u"「x」"_s, u"# 題\n前 x‸ろ"_s},
        {u"消しても同じ"_s, u"# 題\n前 \\‸* 後‸ろ"_s, u"⌫"_s, u"# 題\n前 ‸ろ"_s},
        {u"← は「\\」とその記号の間に止まらない"_s, u"# 題\n前 [リ‸ク](a.md) 後"_s, u"「]」 ← 「a」"_s, u"# 題\n前 [リa‸\\]ク](a.md) 後"_s},
        {u"→ でも同じ"_s, u"# 題\n前 ‸\\*ク* 後"_s, u"→ 「a」"_s, u"# 題\n前 \\*a‸ク* 後"_s},
        {u"「カーソルのある所だけ」でも、リンクの字の「\\」は開かない"_s, u"# 題\n前 [リ‸ク](a.md) 後"_s, u"「]」 ← 「a」"_s, u"# 題\n前 [リa‸\\]ク](a.md) 後"_s, Mode::Editing},
        {u"開いた「\\」とその記号の間に貼っても、字としての記号は字のまま"_s, u"# 題\n‸a \\*b*‸ x\\*"_s, u"copy moveToEndOfDocument ← paste"_s, u"# 題\na \\*b* xa \\*b*‸\\*"_s, Mode::Editing},
        {u"見つからない画像の行は、しるしとしてまとめて消える"_s, u"# 題\n![](none.png)‸\n次"_s, u"⌫"_s, u"# 題\n‸\n次"_s},
    }, folder.path());
}

} // namespace

void Sections::specialSyntax()
{
    looks();
    keys();
    clicks();
    writing();
}
