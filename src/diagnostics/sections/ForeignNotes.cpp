#include "core/interchange/HtmlToMarkdown.h"
#include "core/interchange/RichTextPaste.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

void html()
{
    same(u"読み込み: HTML の見出し・箇条書き・リンク・太字・引用・表を Markdown にする"_s,
         HtmlToMarkdown{.unboldWholeParagraphs = true}
             .convert(u"<div><h1>旅のしおり</h1></div><div><b>持ち物</b></div><ul><li>カメラ</li><li>充電器<ul><li>USB-C</li></ul></li></ul><div><br></div>"
                      "<div>行き先は<a href=\"https://example.com/\">こちら</a>、<i>大事</i>な<b>ところ </b>だけ</div><ol><li>朝</li><li>昼</li></ol>"
                      "<blockquote><div>引用</div><div>二行目</div></blockquote>"
                      "<table><tr><td>日</td><td>場所</td></tr><tr><td>1</td><td>京都 &amp; 奈良</td></tr></table>")
             .markdown,
         u"# 旅のしおり\n持ち物\n- カメラ\n- 充電器\n\t- USB-C\n\n行き先は[こちら](https://example.com/)、*大事*な**ところ** だけ\n"
         "1. 朝\n2. 昼\n> 引用\n> 二行目\n| 日 | 場所 |\n| --- | --- |\n| 1 | 京都 & 奈良 |"_s);
    same(u"読み込み: 隣り合う太字を1つにし、太字の頭の空白を外へ出す"_s,
         HtmlToMarkdown().convert(u"<div><b>1.</b><b> 大都会に住む</b></div><div>文の<b> 一部</b>だけ</div>").markdown, u"**1. 大都会に住む**\n文の **一部**だけ"_s);
    same(u"書式付きの文を貼る（Markdown になる）"_s,
         RichTextPaste::markdown({"<p><b>太字</b>と<a href=\"https://example.com/\">リンク</a></p>", u"太字とリンク"_s}).value_or(QString()),
         u"**太字**と[リンク](https://example.com/)"_s);
}

} // namespace

void Sections::foreignNotes()
{
    html();
}
