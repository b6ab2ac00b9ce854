/*
 * Checks changing one kind of line into another, wrapping a selection as a link, and rewriting
 * links and image widths. The commands go through a table of edits, while LinkEditing and
 * ImageLine are called directly with plain strings. Those calls may give no value, which the
 * checks turn into a fallback.
 */
#include "core/markdown/ImageLine.h"
#include "core/markdown/LinkEditing.h"
#include "diagnostics/EditChecks.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

void Sections::lineKinds()
{
    // A new kind replaces the old sign, so "- 項目" becomes "## 項目", but a quote keeps the list
    // inside it. A selected address becomes the target, and the caret goes to the empty label.
    SelfTest::edits({
        {u"複数行を箇条書き"_s, u"‸a\nb‸"_s, {u"mdBulletList"}, u"‸- a\n- b‸"_s},
        {u"リンク"_s, u"‸名前‸"_s, {u"mdLink"}, u"[名前](‸)"_s},
        {u"アドレスを選んでリンク"_s, u"‸https://example.com/‸"_s, {u"mdLink"}, u"[‸](https://example.com/)"_s},
        {u"選んだ文字をメモへのリンクにする"_s, u"‸企画メモ‸ を見る"_s, {u"mdWikiLink"}, u"[[企画メモ]]‸ を見る"_s},
        {u"何も選んでいなければ [[ ]] の中にカーソル"_s, u""_s, {u"mdWikiLink"}, u"[[‸]]"_s},
        {u"リストの行を見出し2 → 記号を替える"_s, u"- 項目"_s, {u"mdHeading2"}, u"## 項目"_s},
        {u"見出しの行を箇条書き → 記号を替える"_s, u"## 項目"_s, {u"mdBulletList"}, u"- 項目"_s},
        {u"箇条書きを番号に替える"_s, u"‸- a\n- b‸"_s, {u"mdNumberedList"}, u"1. a\n2. b"_s},
        {u"引用の中にリストを入れる"_s, u"- a"_s, {u"mdQuote"}, u"> - a"_s},
        {u"コードの中の改行は字下げを保つ"_s, u"```\n  a‸\n```"_s, {u"insertNewline"}, u"```\n  a\n  ‸\n```"_s},
    });

    SelfTest::same(u"リンク編集は補足の題を保ち、空白をURL用の表記にする"_s,
                   LinkEditing::linkMarkdown(u"次"_s, u"docs/our page.md"_s, u"[前](old.md \"補足\")"_s).value_or(QString()),
                   u"[次](docs/our%20page.md \"補足\")"_s);
    SelfTest::same(u"リンク編集は、リンクになっている画像を残す"_s,
                   LinkEditing::linkMarkdown(u"次"_s, u"b.md"_s, u"[![前](絵.png)](a.md)"_s).value_or(QString()),
                   u"[![次](絵.png)](b.md)"_s);
    // The ] would close the label early, so no link is made and the fallback is compared.
    SelfTest::same(u"壊れたリンクになる入力では適用しない"_s,
                   LinkEditing::linkMarkdown(u"題]"_s, u"https://example.com/"_s, QString()).value_or(QString()), QString());

    const QString image = u"![説明](photo.png)"_s;
    // If no value came back, the image would keep its unsized form and the next check would miss
    // the 320.
    const QString sized = ImageLine::resized(image, 320).value_or(image);
    QStringList widths;
    for (const ImageLine::Token &token : ImageLine::tokens(sized + u" ![[other.jpg]]"_s).value_or(QList<ImageLine::Token>()))
        widths += token.label + u':' + (token.manualWidth ? QString::number(*token.manualWidth) : QString());
    // The second image has neither label nor width, so its entry is a bare colon after the joining
    // space.
    SelfTest::same(u"画像ごとの幅を同じ行の別画像と区別して読む"_s, widths.join(u' '), u"説明:320 :"_s);
    SelfTest::same(u"画像を設定に従わせると元のMarkdownに戻る"_s, ImageLine::resized(sized, {}).value_or(QString()), image);
}
