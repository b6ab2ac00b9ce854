/*
 * Runs the fold, compose and edit sweeps over one Japanese sample note in three ways of showing
 * its symbols, with variants that end in a newline, in a table or in nested marks.
 */
#include "diagnostics/sections/Sections.h"
#include "diagnostics/sweeps/Sweeps.h"

using namespace Qt::StringLiterals;

namespace {

const QString sample = uR"(# 総当たりの見本

#見本 #確認

**太字**と*斜体*と==ハイライト==と`コード`と~~取り消し~~のある段落。

## 買うもの

- りんご
- **太字**で始まる項目
  - 入れ子の項目

1. 一つめ
2. 二つめ

- [ ] やること
- [x] 終わったこと

### 小見出し

今日は朝から雨が降っていて、窓の外の景色がいつもより静かに見えた。メモを書くときは、思いついた順にそのまま並べていくのがいちばん速い。あとで読み返すことを考えて、見出しだけは先に付けておくようにしている。

> 引用の一行目
> 引用の二行目

---

## リンクのある節

下書きは [[企画メモ]] にまとめる。
[サイト](https://example.com "題")

#### 深い見出し

深い所の本文

## 最後の節

最後の本文の行)"_s;

const QString endsWithTable = u"# 題\n\n## 節\n\n本文\n\n## 表の節\n\n| 項目 | 説明 |\n| --- | --- |\n| A | B |"_s;

// Opens with a newline because sample ends without one; otherwise the bold words would join its
// last line.
const QString endsNested = u"\n**二つ*重ね*た**字と [[企画|その*先*]]、C:\\dir の `a b`。\n\n| 項目 | _説明_ |\n| --- | --- |\n| **A** b | c `d` |\n"_s;

} // namespace

void Sections::wholeNotes()
{
    using Mode = SyntaxReveal::Mode;
    const Sweeps::Note modes[] = {
        {sample, u"記号を表示しない"_s, Mode::Hidden}, {sample, u"カーソルのある所だけ"_s, Mode::Editing}, {sample, u"常に表示"_s, Mode::Always}};
    for (const Sweeps::Note &note : modes)
        Sweeps::fold(note);
    Sweeps::fold({sample + u'\n', u"改行で終わる文"_s});
    Sweeps::fold({endsWithTable, u"表で終わる文"_s});
    for (const Sweeps::Note &note : modes)
        Sweeps::compose(note);
    for (const Sweeps::Note &note : modes)
        Sweeps::edit({sample + endsNested, note.name, note.symbols, {}, {}}, 300);
    // Four generated notes, grown from seed 1, take the place of the sample here.
    Sweeps::blocks(Mode::Hidden, 4, 1);
    Sweeps::compose({sample, u"「買うもの」をたたんだ状態"_s, Mode::Hidden, {}, u"## 買うもの"_s});
}
