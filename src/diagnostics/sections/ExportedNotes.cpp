/*
 * Checks the HTML that notes are exported as. Markdown samples are rendered, and each result is
 * searched for pieces that have to be there and pieces that mustn't. The stylesheet is looked at
 * by itself as well, for its callout colours and for colours that come from the light palette.
 */
#include "base/Pattern.h"
#include "core/colour/ThemeColors.h"
#include "core/interchange/HtmlRenderer.h"
#include "core/interchange/HtmlStylesheet.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <QSet>

using namespace Qt::StringLiterals;

namespace {

struct Expectation {
    QString name;
    // Exact pieces of the HTML, including attribute order and quotes, so a harmless change in the
    // markup makes a check fail too.
    QStringList present;
    // Empty by default, so that a row can leave it out.
    QStringList absent = {};
};

// Takes HTML that was rendered once and holds several expectations against it. The whole HTML goes
// along as the detail of each report.
void check(const QString &html, const QList<Expectation> &expectations)
{
    const auto isIn = [&](const QString &piece) { return html.contains(piece); };
    for (const Expectation &expected : expectations)
        SelfTest::report(expected.name, std::ranges::all_of(expected.present, isIn) && std::ranges::none_of(expected.absent, isIn), html);
}

} // namespace

void Sections::exportedNotes()
{
    // The note text behind [^a] moves to the end, so its "[^a]: " must be gone, while [^nai] has
    // no note and stays as written.
    check(HtmlRenderer::body(u"> [!WARNING]\n> 気をつける\n\n> [!tip] 自分のタイトル\n> 中身\n\n本文[^a]です[^nai]\n\n[^a]: 注の文"_s), {
        {u"書き出し: コールアウトは種類の色の箱＋アイコンで、タイトルが無ければ種類の名前を出す"_s,
         {u"<div class=\"callout callout-3\""_s, u"<svg class=\"callout-icon\""_s, u"<span>警告</span></p>"_s}},
        {u"書き出し: タイトルを書いたコールアウトは、そのタイトルを出す"_s,
         {u"<div class=\"callout callout-1\""_s, u"<span>自分のタイトル</span></p>"_s}},
        {u"書き出し: 脚注は上付きの番号のリンクにし、注は最後にまとめる"_s,
         {u"<sup class=\"footnote-ref\"><a href=\"#fn-1\" id=\"fnref-1\">1</a></sup>"_s, u"<li id=\"fn-1\""_s, u">注の文"_s}, {u"[^a]: "_s}},
        {u"書き出し: 注の無い [^名前] は、書いたまま出す"_s, {u"[^nai]"_s}},
    });
    // Renders a whole document instead of a body, as the rule is searched for in the page's own
    // CSS.
    check(HtmlRenderer::document(u"確認"_s, u"> [!NOTE]\n> 本文"_s), {
        {u"書き出し: CSS に左端の 4px アクセント帯が含まれる"_s, {u"border-left: 4px solid transparent;"_s, u"border-left-color:"_s}},
    });
    // The address contains a closing bracket of its own, which must not end the link early.
    check(HtmlRenderer::body(u"---\ntitle: x\ntags: a\n---\n# 題\n\n[[別のメモ]] と [[長い名前|短い名前]] #仕事/企画 を \\*そのまま\\* 書く\n\n"
                              "[事典](https://example.com/wiki/Foo_(bar))\n"_s), {
        {u"書き出し: 前書きは出さない"_s, {u"<h1"_s}, {u"title: x"_s}},
        {u"書き出し: メモへのリンクは名前だけを出す"_s,
         {u"<span class=\"wikilink\">別のメモ</span>"_s, u"<span class=\"wikilink\">短い名前</span>"_s}, {u"[["_s}},
        {u"書き出し: タグに印を付ける"_s, {u"<span class=\"tag\">#仕事/企画</span>"_s}},
        {u"書き出し: 打ち消した記号は「\\」を外して、飾らない"_s, {u"*そのまま*"_s}, {u"<em>"_s}},
        {u"書き出し: URL の中のかっこ"_s, {u"<a href=\"https://example.com/wiki/Foo_(bar)\">事典</a>"_s}},
    });
    // Bold may run over a line break within a paragraph, but ~~ doesn't reach across the empty
    // line, so no <del> may come out.
    check(HtmlRenderer::body(u"**一行目\n二行目**\n\n~~前\n\n後~~\n"_s), {
        {u"書き出しでも段落の中の行をまたいだ太字を飾る"_s, {u"<strong>一行目<br>\n二行目</strong>"_s}, {u"<del>"_s}},
    });
    check(HtmlRenderer::body(u"![説明](photo.png) <!-- vantu-width: 320 -->"_s), {
        {u"画像の個別幅をHTMLにも反映する"_s, {u"<img src=\"photo.png\" alt=\"説明\" width=\"320\">"_s}},
    });
    check(HtmlRenderer::body(u"[資料](資料.pdf) <!-- vantu-width: 320 -->\n"_s), {
        {u"書き出し: 大きさを決めた PDF はリンクで出し、幅の書き込みは出さない"_s, {u"<a href=\"資料.pdf\">資料</a>"_s}, {u"vantu-width"_s}},
    });
    // Equal colours fall together in the set. Two kinds of callout with the same colour would
    // leave fewer than five.
    QSet<QString> bars;
    static const Pattern bar(uR"(\.callout-\d \{ border-left-color: (#[0-9A-Fa-f]+))");
    bar.forEach(HtmlStylesheet::css(), [&bars](const Pattern::Match &match) {
        bars.insert(match.text(1).toString());
        return true;
    });
    SelfTest::same(u"書き出し: コールアウトの5つの種類は、色がそれぞれ違う"_s, bars.size(), qsizetype(5));
    // The expected colours are built from the palette, so a change there needs no change here. The
    // one written out must not be in the stylesheet at all.
    const ThemeColors::Roles &colours = ThemeColors::shared().light;
    check(HtmlStylesheet::css(), {
        {u"色: 書き出しの色がパレットから出ている"_s,
         {u"color: "_s + colours.link.code(), u"background: "_s + colours.codeBackground.code(), u"accent-color: "_s + colours.accent.code()},
         {u"#156672"_s}},
    });
}
