/*
 * Checks that pictures, PDF files, link cards and file cards behave as single things when the
 * caret passes them, when they are deleted and when text is typed beside them. The entry function
 * fills a temporary folder with the files that the notes name, then runs a table of key presses
 * against notes in that folder. A helper then uses the same folder for two things that take time:
 * the mark on a link whose file isn't there, and a pasted screenshot that is stored and linked.
 */
#include "core/notes/AttachmentStore.h"
#include "diagnostics/EditorProbe.h"
#include "diagnostics/KeyChecks.h"
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/TestedEditor.h"
#include "diagnostics/WaitFor.h"
#include "diagnostics/sections/Sections.h"
#include "ui/note-editor/ParagraphStyler.h"

#include <QImage>
#include <QMimeData>
#include <QRegularExpression>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

/// What the disk says later.
void lateFiles(const QString &folder)
{
    // Position 6 is the end of the second line, behind 本文. The screenshot is pasted there, so its
    // link is expected on a line of its own between 本文 and the line with the report.
    EditorProbe note(u"# 題\n本文\n前の[報告](nai.pdf)と後"_s, {6, 0}, SyntaxReveal::Mode::Hidden, folder);
    const qsizetype link = note.text().indexOf(u'[');
    // The style is asked for by its place within the line, so the line's start is taken off. Here
    // the line starts at 7 and the bracket is at 9, which gives 2.
    const auto isNamed = [&] { return bool(styledLine(note.context(), 2, 700).styleAt(link - note.context().lines.lineAt(link).start).attachment); };
    if (TestedEditor::isNext()) // the classic one shows links as they are
        SelfTest::same(u"文中の、見つからないファイルへのリンクに、印が付く"_s, waitFor(isNamed), true);

    // Has to be set before the paste, so that the picture is stored in the temporary folder. The
    // lambda keeps a reference to the folder's path, which therefore has to outlive the note.
    note.sources.attachments = [&folder] { return EditorSources::Attachments{AttachmentStore(folder), folder + u"/a.md"_s}; };
    QImage screenshot(20, 20, QImage::Format_RGB32);
    // A new QImage of a given size has undefined pixels until it is filled.
    screenshot.fill(Qt::white);
    QMimeData data;
    data.setImageData(screenshot);
    note.input().readSelection(data);
    // The link doesn't have to be there as soon as the paste returns. If it never comes, the
    // comparison below reports it.
    waitFor([&] { return note.text().contains(u"png"); });
    // The stored file's name differs from run to run, so everything from "image-" up to the
    // closing bracket is replaced by a fixed word before the texts are compared.
    static const QRegularExpression name(u"image-[^)]+"_s);
    SelfTest::same(u"スクリーンショットを貼ると、画像のリンクが自分の行に入る"_s, note.text().replace(name, u"絵"_s), u"# 題\n本文\n![](絵)\n前の[報告](nai.pdf)と後"_s);
}

} // namespace

/// Pictures, files and web pages are things to the caret and to all keys.
void Sections::embedsInPlace()
{
    // QTemporaryDir deletes the folder when it goes out of scope, so it has to live until the last
    // check is done.
    const QTemporaryDir folder;
    for (const auto &[name, size] : {std::pair(u"a.png"_s, QSize(400, 200)), {u"b.png"_s, QSize(200, 300)}}) {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::darkCyan);
        picture.save(folder.filePath(name));
    }
    // The PDF and the zip have to be on disk, since a link to a file that isn't found is shown
    // differently. The three letters in the zip are no real archive; the rows need its presence
    // and its name.
    ScratchFiles::write(folder.filePath(u"doc.pdf"_s), ScratchFiles::emptyPdf);
    ScratchFiles::write(folder.filePath(u"z.zip"_s), "zip");
    // Each row has a name, the note before, the keys and the note after. ‸ is the caret, and two
    // of them enclose a selection. Passing a picture takes one step to its left side, one to its
    // right and one to the next line. Deleting a lone picture takes its line along, while one in a
    // row goes with a single space. Two picture lines join into a row, but a picture never joins a
    // line of text: there the caret moves or nothing happens. The last row expects different
    // results because the classic editor treats that file as a plain link.
    SelfTest::keys({
        {u"画像の行を → で通る（左 → 右 → 次の行）"_s, u"# 題\n本文‸\n![](a.png)\n次"_s, u"→ → →"_s, u"# 題\n本文\n![](a.png)\n‸次"_s},
        {u"並べた画像を → で1枚ずつ通る"_s, u"# 題\n本文‸\n![](a.png) ![](b.png)  ![](a.png) \n次"_s, u"→ → →"_s, u"# 題\n本文\n![](a.png) ![](b.png)‸  ![](a.png) \n次"_s},
        {u"並べた画像を ← で1枚ずつ通る"_s, u"# 題\n本文\n![](a.png) ![](b.png)  ![](a.png) \n‸次"_s, u"← ← ←"_s, u"# 題\n本文\n![](a.png)‸ ![](b.png)  ![](a.png) \n次"_s},
        {u"画像の行を ↓ ↑ で通る"_s, u"# 題\n‸本文\n![](a.png)\n次"_s, u"↓ ↓ ↑ ↑"_s, u"# 題\n‸本文\n![](a.png)\n次"_s},
        {u"画像の右で ⌫（1枚だけの行は行ごと消える）"_s, u"# 題\n本文\n![](a.png)‸\n次"_s, u"⌫"_s, u"# 題\n本文\n‸次"_s},
        {u"項目の中の画像のすぐ上に打った字も、項目の中に入る"_s, u"# 題\n- 項\n\n‸  ![](a.png)\n次"_s, u"「b」 「c」"_s, u"# 題\n- 項\n\n  bc‸\n  ![](a.png)\n次"_s},
        {u"画像の左で ⌦（行ごと消える）"_s, u"# 題\n本文\n‸![](a.png)\n次"_s, u"⌦"_s, u"# 題\n本文\n‸次"_s},
        {u"並べた画像のまん中で ⌫（左の1枚だけ消える）"_s, u"# 題\n![](a.png) ![](b.png)‸ ![](a.png)\n次"_s, u"⌫"_s, u"# 題\n![](a.png)‸ ![](a.png)\n次"_s},
        {u"並べた画像の最後で ⌫"_s, u"# 題\n![](a.png) ![](b.png)‸\n次"_s, u"⌫"_s, u"# 題\n![](a.png)‸\n次"_s},
        {u"並べた画像の頭で ⌦（右の1枚だけ消える）"_s, u"# 題\n‸![](a.png) ![](b.png)\n次"_s, u"⌦"_s, u"# 題\n‸![](b.png)\n次"_s},
        {u"並べた画像のまん中で ⌦"_s, u"# 題\n![](a.png)‸ ![](b.png) ![](a.png)\n次"_s, u"⌦"_s, u"# 題\n![](a.png)‸ ![](a.png)\n次"_s},
        {u"画像の行の頭で ⌫（上も画像: つなげて横に並べる）"_s, u"# 題\n![](a.png)\n‸![](b.png)\n次"_s, u"⌫"_s, u"# 題\n![](a.png)‸ ![](b.png)\n次"_s},
        {u"画像の行の終わりで ⌦（下も画像: つなげて横に並べる）"_s, u"# 題\n![](a.png)‸\n![](b.png)\n次"_s, u"⌦"_s, u"# 題\n![](a.png)‸ ![](b.png)\n次"_s},
        {u"画像の間の空の行の頭で ⌫（1回で横に並べる）"_s, u"# 題\n![](a.png)\n‸\n![](b.png)\n次"_s, u"⌫"_s, u"# 題\n![](a.png)‸ ![](b.png)\n次"_s},
        {u"空の行をはさんだ下の画像の頭で ⌫（1回で横に並べる）"_s, u"# 題\n![](a.png)\n\n‸![](b.png)\n次"_s, u"⌫"_s, u"# 題\n![](a.png)‸ ![](b.png)\n次"_s},
        {u"画像の行の頭で ⌫（上が文章: つなげず、カーソルだけ動く）"_s, u"# 題\n本文\n‸![](a.png)\n次"_s, u"⌫"_s, u"# 題\n本文‸\n![](a.png)\n次"_s},
        {u"画像の次の行の頭で ⌫（文章: カーソルだけ動く）"_s, u"# 題\n![](a.png)\n‸次の行"_s, u"⌫"_s, u"# 題\n![](a.png)‸\n次の行"_s},
        {u"画像の次の空の行の頭で ⌫（空の行だけ消える）"_s, u"# 題\n![](a.png)\n‸\n次の行"_s, u"⌫"_s, u"# 題\n![](a.png)‸\n次の行"_s},
        {u"画像の上の行の終わりで ⌦（つなげない）"_s, u"# 題\n本文‸\n![](a.png)\n次"_s, u"⌦"_s, u"# 題\n本文‸\n![](a.png)\n次"_s},
        {u"画像の行の終わりで ⌦（下が文章: 何もしない）"_s, u"# 題\n![](a.png)‸\n次の行"_s, u"⌦"_s, u"# 題\n![](a.png)‸\n次の行"_s},
        {u"画像の右で打つ（次の行に入る）"_s, u"# 題\n![](a.png)‸\n次"_s, u"「a」 「b」"_s, u"# 題\n![](a.png)\nab‸\n次"_s},
        {u"画像の左で打つ（前の行に入る）"_s, u"# 題\n‸![](a.png)\n次"_s, u"「a」 「b」"_s, u"# 題\nab‸\n![](a.png)\n次"_s},
        {u"並べた画像の間で打つ（文字だけの行をはさんで分ける）"_s, u"# 題\n![](a.png)‸ ![](b.png)\n次"_s, u"「a」"_s, u"# 題\n![](a.png)\na‸\n![](b.png)\n次"_s},
        {u"並べた画像の間で変換を始める"_s, u"# 題\n![](a.png)‸ ![](b.png)\n次"_s, u"変換「かな」"_s, u"# 題\n![](a.png)\nかな‸\n![](b.png)\n次"_s},
        {u"画像をまたいで ⇧→ を3回"_s, u"# 題\n本文‸\n![](a.png)\n次"_s, u"⇧→ ⇧→ ⇧→"_s, u"# 題\n本文‸\n![](a.png)\n‸次"_s},
        {u"PDF の行の右で ⌫"_s, u"# 題\n本文\n[[doc.pdf]]‸\n次"_s, u"⌫"_s, u"# 題\n本文\n‸次"_s},
        {u"カードを → で通る"_s, u"# 題\n本文‸\n[サイト](https://example.com/page \"preview\")\n次"_s, u"→ → →"_s, u"# 題\n本文\n[サイト](https://example.com/page \"preview\")\n‸次"_s},
        {u"カードの右で ⌫（行ごと消える）"_s, u"# 題\n本文\n[サイト](https://example.com/page \"preview\")‸\n次"_s, u"⌫"_s, u"# 題\n本文\n‸次"_s},
        {u"カードの頭で ⌫（上に文字: カーソルだけ動く）"_s, u"# 題\n本文\n‸[サイト](https://example.com/page \"preview\")\n次"_s, u"⌫"_s, u"# 題\n本文‸\n[サイト](https://example.com/page \"preview\")\n次"_s},
        {u"カードの右で ⌦（下に文字: 何もしない）"_s, u"# 題\n本文\n[サイト](https://example.com/page \"preview\")‸\n次"_s, u"⌦"_s, u"# 題\n本文\n[サイト](https://example.com/page \"preview\")‸\n次"_s},
        {u"カードの右で打つ（次の行に入る）"_s, u"# 題\n[サイト](https://example.com/page \"preview\")‸\n次"_s, u"「a」"_s, u"# 題\n[サイト](https://example.com/page \"preview\")\na‸\n次"_s},
        {u"ファイルのカードの右で ⌫（今のエディタでは、カードではなくリンク）"_s, u"# 題\n本文\n[表](z.zip)‸\n次"_s, u"⌫"_s,
         TestedEditor::isNext() ? u"# 題\n本文\n‸次"_s : u"# 題\n本文\n‸\n次"_s},
    }, folder.path());
    // Runs last, with the same folder. Nothing above writes nai.pdf, which is what the check of
    // the missing file needs.
    lateFiles(folder.path());
}
