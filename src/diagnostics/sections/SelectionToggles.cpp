/*
 * Checks what formatting commands do to a selection by running them on small marked notes. In
 * these strings a pair of ‸ encloses the selection. Fixed rows compare the note after a command
 * with the text expected and, where marked, its selection, while staysInPlace repeats one command
 * and watches for drift.
 */
#include "diagnostics/EditChecks.h"
#include "diagnostics/MarkedText.h"
#include "diagnostics/RuleProbe.h"
#include "diagnostics/sections/FormatNames.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

namespace {

/// The style goes on and off, and the same characters stay selected, however often the command is given.
void staysInPlace(const QString &name, const QString &text, const QString &command, const QString &marker)
{
    const MarkedText start = MarkedText::from(text);
    RuleProbe probe(start.text, start.selection.value());
    // The selection may or may not take in the style's own signs, so they are stripped before
    // comparing: **あいう** and あいう both count as あいう.
    const auto visible = [&] { return probe.text().sliced(probe.selection().location, probe.selection().length).remove(marker); };
    const QString selected = visible();
    QStringList texts;
    bool isSteady = true;
    for (int press = 0; press < 6; ++press) {
        probe.perform(command);
        texts += probe.text();
        // Texts are compared two presses apart, so the note given at the start is not among them:
        // a line that is bold in part becomes bold throughout, then plain, and alternates from
        // there. The first two presses have nothing two back to compare with.
        isSteady = isSteady && visible() == selected && (press < 2 || texts[press] == texts[press - 2]);
    }
    SelfTest::report(u"何度押してもずれない（"_s + name + u"）"_s, isSteady, texts.join(u" | "_s));
}

} // namespace

void Sections::selectionToggles()
{
    SelfTest::edits({
        {u"複数行のコードはコードブロックにする"_s, u"‸一\n二‸"_s, {u"mdInlineCode"}, u"```\n‸一\n二‸\n```"_s},
        {u"複数行を選んだメモへのリンクは、選んだ文字を消さない"_s, u"‸一\n二‸"_s, {u"mdWikiLink"}, u"一\n二[[‸]]"_s},
    });

    SelfTest::same(u"複数行がぜんぶ太字なら、太字のボタンを強調する"_s,
                   formatNames(u"‸**一**\n\n- **二**‸"_s) + u" / "_s + formatNames(u"‸**一**\n二‸"_s) + u" / "_s
                       + formatNames(u"‸~~一~~\n~~二~~‸"_s),
                   u"body bold / body / body strikethrough"_s);

    SelfTest::edits({
        {u"一部だけ太字の行を全部選ぶと、全部太字になる"_s, u"‸長文の**テスト長文**のテスト‸"_s, {u"mdBold"}, u"**長文のテスト長文のテスト**"_s},
        {u"頭だけ太字の行を全部選んでも、全部太字になる"_s, u"‸**さし**すせ‸"_s, {u"mdBold"}, u"**さしすせ**"_s},
        {u"全部太字なら、記号ごと選んでも外れる"_s, u"‸**あいう**‸"_s, {u"mdBold"}, u"あいう"_s},
        {u"太字の一部だけ選ぶと、そこだけ外れる"_s, u"**あい‸うえ‸お**"_s, {u"mdBold"}, u"**あい**‸うえ‸**お**"_s},
        {u"字としての「**」がある行も、一緒に太字になる"_s, u"‸**b**\n2**3‸"_s, {u"mdBold"}, u"**b**\n**2\\**3**"_s},
        {u"隣の太字とつなげて1組にする"_s, u"‸あ**い‸う**え"_s, {u"mdBold"}, u"**‸あい‸う**え"_s},
        {u"太字の中の一部を斜体にする"_s, u"**あ‸い‸う**"_s, {u"mdItalic"}, u"**あ*‸い‸*う**"_s},
        {u"太字を含む行に取り消し線を付ける"_s, u"‸**あい**う‸"_s, {u"mdStrikethrough"}, u"~~**あい**う~~"_s},
        {u"一部だけハイライトの行を全部選ぶと、全部ハイライトになる"_s, u"‸あ==い==う‸"_s, {u"mdHighlight"}, u"==あいう=="_s},
        {u"箇条書きの複数行のコードは、リストの形を残して1行ずつにする"_s, u"‸- 一\n- [ ] 二‸"_s, {u"mdInlineCode"}, u"- `一`\n- [ ] `二`"_s},
    });

    staysInPlace(u"途中だけ太字の行"_s, u"‸長文の**テスト**長文‸"_s, u"mdBold"_s, u"**"_s);
    staysInPlace(u"頭から太字の一部"_s, u"**‸あいう‸**えお"_s, u"mdBold"_s, u"**"_s);
    staysInPlace(u"2行"_s, u"‸あ**い**\n\nう‸"_s, u"mdBold"_s, u"**"_s);
    staysInPlace(u"取り消し線"_s, u"あ~~‸い~~‸う"_s, u"mdStrikethrough"_s, u"~~"_s);
    staysInPlace(u"コード"_s, u"‸あ`い`う‸"_s, u"mdInlineCode"_s, u"`"_s);
    // Stripping the marker also drops the backtick that belongs to the text, so what is compared
    // here is ab on both sides.
    staysInPlace(u"` を含むコード"_s, u"‸a`b‸"_s, u"mdInlineCode"_s, u"`"_s);
}
