/*
 * Clicks on links, tags and plain text in a probe editor and compares what the editor then asks
 * its host to open. Asked replaces the probe's request handlers with ones that append a line of
 * text to one list, so a click can be checked as a list of strings. The caret is placed before a
 * click, because the outcome depends on whether it already stands in the link.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/TestedEditor.h"
#include "diagnostics/sections/Sections.h"
#include "ui/note-editor/EditorTextView.h"

#include <QTemporaryDir>
#include <QUrl>

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

/// What was asked for since the last time.
struct Asked {
    QStringList requests;

    // The handlers keep a pointer to this object, so it must stay where it is for as long as the
    // probe can still call them.
    explicit Asked(EditorProbe &probe)
    {
        probe.requests.openAddress = [this](const QUrl &address) { requests.append(address.toString()); };
        probe.requests.openWikiLink = [this](const QString &link) { requests.append(u"メモ:"_s + link); };
        probe.requests.showTag = [this](const QString &tag) { requests.append(u"タグ:"_s + tag); };
        probe.requests.openNote = [this](const QString &file, const QString &heading) {
            // Just the last folder and the file name are kept, which leaves the temporary folder's
            // path out of the expected text. An empty heading still leaves the space at the end.
            requests.append(u"開く:"_s + file.section(u'/', -2) + u' ' + heading);
        };
        probe.requests.previewFile = [this](const QString &file) {
            requests.append(u"見る:"_s + file.section(u'/', -1));
        };
    }
};

void clicks()
{
    EditorProbe probe(u"# 題\n本文 [表示名](https://example.com/page) と https://example.org/x と [[メモ名#見出し]] と #タグ の行\n次の行"_s, {});
    Asked asked(probe);
    const auto click = [&](const QString &on, qsizetype behind, std::optional<qsizetype> caret = {}) {
        // Without a given caret it goes to the end of the text, outside the links. The list is
        // cleared afterwards, so what returns belongs to this click.
        probe.view().setSelectedRange({caret.value_or(probe.text().size()), 0});
        asked.requests.clear();
        probe.click(probe.text().indexOf(on) + behind);
        return asked.requests;
    };
    same(u"表示名のあるリンクを押す → リンク先を開く"_s, click(u"表示名"_s, 1), QStringList{u"https://example.com/page"_s});
    same(u"そのままの URL を押す → 開く"_s, click(u"https://example.org"_s, 5), QStringList{u"https://example.org/x"_s});
    same(u"メモへのリンクを押す → そのメモを開く合図を送る"_s, click(u"メモ名"_s, 1), QStringList{u"メモ:メモ名#見出し"_s});
    same(u"タグを押す → そのタグを選ぶ合図を送る"_s, click(u"#タグ"_s, 1), QStringList{u"タグ:タグ"_s});
    const QStringList onText = click(u"本文"_s, 0);
    // 本文 begins at 4 and the link's bracket is at 7. The caret started at the end of the text, so
    // a place below 7 shows that the click moved it.
    same(u"ふつうの字を押しても、何も開かない（カーソルが入る）"_s, std::pair(onText, probe.selection().location < 7), std::pair(QStringList(), true));
    const qsizetype label = probe.text().indexOf(u"表示名"_s);
    same(u"カーソルがリンクの中にあるときは、押しても開かない"_s, click(u"表示名"_s, 2, label + 1), QStringList());
    const QString bare = u"https://example.org/x"_s;
    same(u"カーソルが URL のすぐ後ろにあるときに URL を押す → 開く（前のエディタでは、直せるようにカーソルが入る）"_s,
         click(bare, 5, probe.text().indexOf(bare) + bare.size()), TestedEditor::isNext() ? QStringList{bare} : QStringList());
    probe.view().setSelectedRange({0, 0});
    same(u"リンクの上では指の形になる"_s, probe.pointerOver(probe.text().indexOf(u"タグ"_s)), Qt::PointingHandCursor);
}

void files()
{
    const QTemporaryDir folder;
    ScratchFiles::write(folder.filePath(u"仕事/予定 表.md"_s), "x");
    ScratchFiles::write(folder.filePath(u"表.pdf"_s), "x");
    const QString text = u"[あ](仕事/予定%20表.md#次の%20予定) [い](仕事/予定%20表) [う](表.PDF) [え](#題名)\n# 題名"_s;
    EditorProbe probe(text, {});
    Asked asked(probe);
    probe.editor().setPlace(folder.path(), {});
    // The caret goes back to the start before each click, so the link clicked before cannot still
    // hold it.
    for (const QChar label : u"あいうえ"_s) {
        probe.view().setSelectedRange({0, 0});
        probe.click(text.indexOf(label));
    }
    // Four clicks give three requests: the link to #題名 stays within this note and moves the caret
    // instead.
    same(u"ほかのアプリで書いたリンクも、メモとファイルに届く（%20、拡張子なし、大文字、見出し）"_s, asked.requests,
         QStringList{u"開く:仕事/予定 表.md 次の 予定"_s, u"開く:仕事/予定 表.md "_s, u"見る:表.pdf"_s});
    // The heading is the last line, so its end is the end of the text.
    same(u"このメモの見出しへのリンクは、そこへ移る"_s, probe.selection().location, text.size());
}

} // namespace

void Sections::linkClicks()
{
    clicks();
    files();
}
