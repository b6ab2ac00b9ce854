/*
 * Lays out the same note in the classic and the newer editor and expects no differences between
 * them. Sample texts for kinds of lines, blank lines and inline formats run through
 * BothEditors::differences() in both modes of showing signs. Code blocks are compared line by line
 * instead, because their place differs on purpose, and pictures have to be waited for before
 * anything can be measured. Checks mostly collect the odd lines in a list and compare it with an
 * empty one, so a failure names them.
 */
#include "base/AppSettings.h"
#include "diagnostics/BothEditors.h"
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/WaitFor.h"
#include "diagnostics/sections/Sections.h"

#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

using Mode = SyntaxReveal::Mode;

// Has paragraphs long enough to wrap, and items nested by two spaces as well as by a tab.
const QString kinds = u"# 見出し1の題\n本文の行。記号を**太字**や*斜体*にしても、行の位置は変わらない。\n"
                      "長い段落は折り返す。今日は朝から雨が降っていて、窓の外の景色がいつもより静かに見えた。メモを書くときは、思いついた順にそのまま並べていくのがいちばん速い。\n"
                      "## 見出し2\n- 箇条書きの1つ目\n- 箇条書きの2つ目\n  - 入れ子の項目\n\t- タブの項目\n1. 番号の1つ目\n\t1. 子\n2. 番号の2つ目\n"
                      "- [ ] やること\n\t- [ ] 子\n  - [x] 終わったこと\n> 引用の行\n### 見出し3\n最後の本文の行"_s;
const QString review = u"# 週次ふりかえり\n\n#ふりかえり #AI\n\n## Keep\n\n- 朝の30分を、企画を考える時間にできた\n- 打ち合わせのメモをその場で書き切った\n\n"
                       "## Try\n\n- [ ] 水曜の午後は打ち合わせを入れない\n- [ ] 下書きは [[企画メモ 冬のギフト特集]] にまとめる\n\n"
                       "## AI の要約\n\n> 企画の時間は確保できた。来週は打ち合わせを分散させる。\n\n本文に ==ハイライト== と `コード` と ~~取り消し~~ がある行"_s;
/// Without what only the newer editor shows otherwise: escaped signs, addresses in angle brackets, pictures in a sentence.
const QString markup = u"# 題_下線_と**太字**\n"
                       "本文 **太字** と *斜体* と __下線太字__ と _下線斜体_ と ~~取り消し~~ と ==ハイライト== と `コード`\n"
                       "**太字の中の `コード` と [[メモ]] と [リンク](https://example.com)**\n"
                       "[[メモ名]] と [[メモ名|別名]] と [[メモ名#見出し]] と ![[埋め込み.png]] の文\n"
                       "[表示名](https://example.com/a_(b)) と [空]() の文\n"
                       "https://example.com/path?q=1 と（https://example.org/日本語の前）\n"
                       "#タグ と #親/子 と #123 と 文中#だめ と （#かっこ内）\n"
                       "2*3*4 と snake_case_name と a*b\n"
                       "## 見出しの `コード` と **太字**\n- 箇条書きの **太字** と #タグ\n> 引用の *斜体* と ==ハイライト==\n> 引用の2行目\n> 引用の3行目と `コード`\n"
                       "- [x] 済んだタスクの ==ハイライト== と [リンク](https://example.com)\n1. 番号の **太字**\n10. 十番目の項目\n  1. 入れ子の番号\n100. 百番目の項目\n"
                       "行の終わりが ==ハイライト==\n`**コードの中の太字**` と **`太字の中のコード`**\n***太字斜体*** と **太字*斜体入り*太字**\n"
                       "English **bold** and *italic* and `code` and ~~strike~~"_s;

// Covers the borders that are easy to get wrong: a block without a language, a fence of three
// signs inside one of four, an indented fence, and a last block that is never closed and so runs
// to the end of the text.
const QString code = u"# コードの見本\n本文の行\n```swift\n// コメント\nlet value = 42\nfunc greet(_ name: String) -> String {\n"
                     "    /* 複数行の\n       コメント */\n    return \"こんにちは、\\(name)\"\n}\n```\n間の本文\n"
                     "~~~\n色分けしないブロック\n~~~\n````markdown\n```js\n中の囲みは、コードの行のまま\n```\n````\n"
                     "   ```python\ndef hello():\n    return \"インデントした囲み\"\n   ```\n最後の本文\n```json\n{\"閉じていない\": true}"_s;

/// Code stands elsewhere, in another box: only its lines are the same.
void codeLines()
{
    BothEditors note(code, Mode::Always);
    QStringList kinds, looks;
    qsizetype coloured = 0;
    // Walks the newer editor's lines and looks up the same positions in the classic one, which
    // works because both hold the same text.
    for (const StructureLine &line : note.next.context().lines.lines()) {
        const QString label = code.mid(line.start, line.contentLength);
        // Fences and code count as one, so this compares only where blocks begin and end, not
        // which of the two a line is.
        const auto isCode = [](const StructureLine &line) { return line.kind.type == StructureLineKind::Code || line.kind.type == StructureLineKind::Fence; };
        if (isCode(line) != isCode(note.classic.context().lines.lineAt(line.start)))
            kinds.append(label);
        // Fence lines are compared by kind only; the looks below are for the code between them.
        if (line.kind.type != StructureLineKind::Code)
            continue;
        const auto shown = [&line](EditorProbe &probe) { return SelfTest::found(probe.view().flow().lineFor(line.start), u"コードの行"_s); };
        const TextFlow::PlacedLine now = shown(note.classic), other = shown(note.next);
        if (now->paragraph().runs() != other->paragraph().runs() || now->lines().first().bounds.height() != other->lines().first().bounds.height())
            looks.append(label);
        // Adds up the letters whose colour is not that of plain text. If neither editor coloured
        // anything, the comparison above would still pass, and this count would show it.
        for (const StyledParagraph::Run &run : other->paragraph().runs())
            coloured += run.style.color == note.next.context().style.text ? 0 : run.range.length;
    }
    same(u"コードブロックの行の見分けが今のエディタと同じ（囲みの記号・中の囲み・閉じていない囲み）"_s, kinds, QStringList());
    same(u"コードの色分けと行の高さが今のエディタと同じ"_s, looks, QStringList());
    SelfTest::report(u"コードに色が付いている"_s, coloured > 20, QString::number(coloured));
}

void pictures()
{
    const QTemporaryDir folder;
    // Each picture has one flat colour of its own, so a single pixel tells which one is on screen.
    const struct {
        QString name;
        QSize size;
        QColor color;
    } files[] = {{u"a.png"_s, {400, 200}, 0x00ff00}, {u"b.png"_s, {200, 300}, 0xff00ff}, {u"wide.png"_s, {2000, 500}, 0xffff00}};
    for (const auto &file : files) {
        QImage picture(file.size, QImage::Format_RGB32);
        picture.fill(file.color);
        picture.save(folder.filePath(file.name));
    }
    ScratchFiles::write(folder.filePath(u"doc.pdf"_s), ScratchFiles::emptyPdf);
    const QString text = u"# 画像の見本\n本文の行\n![](a.png)\n画像のあとの本文\n![](a.png) ![](b.png)\n![[b.png]]\n![](wide.png)\n[[doc.pdf]]\n"
                         "[サイト](https://example.com/page \"preview\")\n- 箇条書き\n最後の行"_s;
    const auto isShown = [&files](EditorProbe &probe) {
        const QImage picture = BothEditors::picture(probe);
        // Looks down the column at x = 100 only, so each picture has to cover that column at the
        // widths tried below. Shown means that all three colours were met.
        return std::ranges::all_of(files, [&picture](const auto &file) {
            for (int y = 0; y < picture.height(); ++y) {
                if (picture.pixelColor(100, y) == file.color)
                    return true;
            }
            return false;
        });
    };
    // The setting outlives this check, so it is kept here and put back at the end for whatever
    // runs afterwards.
    const ImageSize before = AppSettings::imageSize.value();
    for (const auto &[width, size] : {std::pair(760, ImageSize::Medium), {1100, ImageSize::Full}, {420, ImageSize::Large}}) {
        // Set before the editors are made, so that both start out with this size.
        AppSettings::imageSize.setForLaunch(size);
        BothEditors note(text, Mode::Hidden, folder.path(), width);
        const QString name = u"画像・カードの行の位置と大きさが今のエディタと同じ（幅 %1・画像サイズ %2）"_s.arg(width).arg(Choices::of(size).stored);
        // Only compared once both editors show the three pictures; earlier, the lines would be
        // measured without them. If they do not appear in time, the check fails with that reason
        // instead of a list of differences.
        if (waitFor([&] { return isShown(note.next) && isShown(note.classic); }))
            same(name, note.differences(), QStringList());
        else
            SelfTest::report(name, false, u"画像が出ない"_s);
    }
    AppSettings::imageSize.setForLaunch(before);
}

} // namespace

void Sections::sameLooks()
{
    // Two modes by three texts give six comparisons, each with a fresh pair of editors, so none
    // inherits a caret or scroll position from another.
    for (const auto &[mode, label] : {std::pair(Mode::Hidden, u"記号を表示しない"_s), {Mode::Always, u"常に表示"_s}}) {
        for (const auto &[name, text] : {std::pair(u"どの種類の行"_s, kinds), {u"空の行・タグ・リンクのある文"_s, review}, {u"文中の書式"_s, markup}})
            same(name + u"も、今のエディタと同じ（%1）"_s.arg(label), BothEditors(text, mode).differences(), QStringList());
    }
    codeLines();
    pictures();
}
