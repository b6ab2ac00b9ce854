/*
 * Checks how notes from elsewhere become Markdown files: HTML, pasted rich text, notes exported as
 * Markdown, .enex files and notes handed over as JSON. Plain conversions compare a text with the
 * expected one. The file imports write small samples into a temporary folder, run the importer and
 * then read back texts, names and dates. The last check is about the wording of the place named in
 * the welcome notes.
 */
#include "base/FileDates.h"
#include "core/interchange/AppleNotesImporter.h"
#include "core/interchange/EnexImporter.h"
#include "core/interchange/EnexReader.h"
#include "core/interchange/HtmlToMarkdown.h"
#include "core/interchange/ImportCleanup.h"
#include "core/interchange/ImportedNote.h"
#include "core/interchange/ImportedText.h"
#include "core/interchange/PageIdentifiers.h"
#include "core/interchange/RichTextPaste.h"
#include "core/interchange/WelcomeNotes.h"
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using ScratchFiles::read;
using ScratchFiles::write;
using SelfTest::same;

namespace {

void html()
{
    // With this option a paragraph that is bold from end to end loses its bold, as 持ち物 does, while
    // bold within a sentence stays. A nested list is indented by a tab, and a space at the end of
    // bold text moves outside the signs.
    same(u"読み込み: HTML の見出し・箇条書き・リンク・太字・引用・表を Markdown にする"_s,
         HtmlToMarkdown{.unboldWholeParagraphs = true}
             .convert(u"<div><h1>旅のしおり</h1></div><div><b>持ち物</b></div><ul><li>カメラ</li><li>充電器<ul><li>USB-C</li></ul></li></ul><div><br></div>"
                      "<div>行き先は<a href=\"https://example.com/\">こちら</a>、<i>大事</i>な<b>ところ </b>だけ</div><ol><li>朝</li><li>昼</li></ol>"
                      "<blockquote><div>引用</div><div>二行目</div></blockquote>"
                      "<table><tr><td>日</td><td>場所</td></tr><tr><td>1</td><td>京都 &amp; 奈良</td></tr></table>")
             .markdown,
         u"# 旅のしおり\n持ち物\n- カメラ\n- 充電器\n\t- USB-C\n\n行き先は[こちら](https://example.com/)、*大事*な**ところ** だけ\n"
         "1. 朝\n2. 昼\n> 引用\n> 二行目\n| 日 | 場所 |\n| --- | --- |\n| 1 | 京都 & 奈良 |"_s);
    // Without the option, a wholly bold paragraph stays bold. The two neighbouring pieces have to
    // become one, or their signs would meet as "****".
    same(u"読み込み: 隣り合う太字を1つにし、太字の頭の空白を外へ出す"_s,
         HtmlToMarkdown().convert(u"<div><b>1.</b><b> 大都会に住む</b></div><div>文の<b> 一部</b>だけ</div>").markdown, u"**1. 大都会に住む**\n文の **一部**だけ"_s);
    // If the paste is declined there is no value; the empty string then shows up as a difference.
    same(u"書式付きの文を貼る（Markdown になる）"_s,
         RichTextPaste::markdown({"<p><b>太字</b>と<a href=\"https://example.com/\">リンク</a></p>", u"太字とリンク"_s}).value_or(QString()),
         u"**太字**と[リンク](https://example.com/)"_s);
}

void exportedMarkdown()
{
    // Has the marks of such an export: four stars around the title and two spaces at the end of
    // each line. The wide space in front of one paragraph is content and has to survive.
    const QString exported = u"****旅のメモ****  \n  \n**ふつうの段落**  \n　**字下げした段落**  \n文の中の**太字**は残す  \n**一部**と**一部**  \n"
                             "![IMG_1.png](Attachments/0BF53009-CF19-49AD-8846-3F1DE11BB224.png)  \n"_s;
    const QString clean = ImportedText::cleanAppleNote(exported);
    // An ordinary note must not be recognised, or its bold paragraphs would be changed.
    same(u"読み込み: 純正メモの書き出しだと見分ける"_s,
         ImportedText::isAppleNote(exported) && !ImportedText::isAppleNote(u"# 題\n**太字**"), true);
    same(u"読み込み: 純正メモの題を見出し1にし、段落まるごとの太字だけを外す"_s, clean,
         u"# 旅のメモ\n\nふつうの段落\n　字下げした段落\n文の中の**太字**は残す\n**一部**と**一部**\n"
         "![IMG_1.png](Attachments/0BF53009-CF19-49AD-8846-3F1DE11BB224.png)\n"_s);
    // A "#" at the end closes a tag that contains spaces. "C#" and the heading with a closing sign
    // look similar and must stay as they are.
    same(u"読み込み: 空白を含むタグを「_」でつなぐ"_s, ImportedText::withJoinedTags(u"#よく 使う# と #旅行 と C# と # 見出し #"_s),
         u"#よく_使う と #旅行 と C# と # 見出し #"_s);
    // Removes a space and 32 hexadecimal digits from the end of a name. A name without them gives
    // no value, here an empty string. In a link this is done for each part of the path, where the
    // space is written as %20.
    same(u"読み込み: 名前・リンクの後ろの英数字を外す"_s,
         QStringList{PageIdentifiers::nameWithout(u"旅行 0123456789abcdef0123456789abcdef.md"_s).value_or(QString()),
                     PageIdentifiers::nameWithout(u"旅行.md"_s).value_or(QString()),
                     PageIdentifiers::targetWithout(u"%E6%97%85%200123456789abcdef0123456789abcdef/%E4%BA%AC%200123456789abcdef0123456789abcdef.md"_s)},
         QStringList{u"旅行.md"_s, QString(), u"%E6%97%85/%E4%BA%AC.md"_s});

    const QTemporaryDir folder;
    const QString item = folder.filePath(u"旅のメモ"_s);
    const QString note = item + u"/旅のメモ.md"_s;
    write(note, exported.toUtf8());
    write(item + u"/Attachments/0BF53009-CF19-49AD-8846-3F1DE11BB224.png"_s, "png");
    const FileTime date{1'600'000'000'000'000'000};
    // Set after the note is written, since writing would give it the current time. The clean-up
    // changes the text and still has to keep this date.
    FileDates::setModified(note, date);
    ImportProgress progress;
    const ImportCleanup::Summary summary = ImportCleanup::clean(item, progress);
    // The picture gets back the name that stands in the link's text, IMG_1.png. File and link have
    // to change together, or the note would lose its picture.
    same(u"読み込み: 写したフォルダの画像の名前を戻し、リンクを合わせ、日付を残す"_s,
         summary == ImportCleanup::Summary{1, 1, 1, item} && read(note).contains(u"![IMG_1.png](Attachments/IMG_1.png)")
             && QFile::exists(item + u"/Attachments/IMG_1.png"_s) && FileDates::modified(note) == date,
         true);
}

void enexFile()
{
    // Both calls must give the same text: a title that is already the first line isn't added
    // again.
    same(u"読み込み: 本文の1行目が題なら、題を重ねない"_s,
         QStringList{ImportedNote::text(u"買い物"_s, {}, u"# 買い物\n\n牛乳"_s), ImportedNote::text(u"買い物"_s, {}, u"牛乳"_s)},
         QStringList{u"# 買い物\n\n牛乳\n"_s, u"# 買い物\n\n牛乳\n"_s});

    const QTemporaryDir folder;
    // Contains no zero byte, so the constructor from a C string takes all of it.
    const QByteArray picture("\x89PNG\x01\x02\x03");
    // The picture in the content names its resource by a key worked out from the bytes. The key is
    // computed here from the same data as the resource, as otherwise the two wouldn't match.
    write(folder.filePath(u"買い物リスト.enex"_s),
          "<?xml version=\"1.0\" encoding=\"UTF-8\"?><!DOCTYPE en-export SYSTEM \"http://example.com/export.dtd\">\n<en-export><note><title>買い物</title>\n"
          "<content><![CDATA[<?xml version=\"1.0\"?><!DOCTYPE en-note SYSTEM \"http://example.com/enml.dtd\"><en-note><div><en-todo checked=\"true\"/>牛乳</div>"
          "<div><en-todo checked=\"false\"/>卵</div><div><en-media hash=\"" + ImportedFile::keyOf(picture).toUtf8() + "\" type=\"image/png\"/></div></en-note>]]></content>\n"
          "<created>20240102T030405Z</created><updated>20240203T040506Z</updated><tag>家</tag><tag>よく 使う</tag>\n"
          "<resource><data encoding=\"base64\">" + picture.toBase64() + "</data><mime>image/png</mime>"
          "<resource-attributes><file-name>photo.png</file-name></resource-attributes></resource>\n</note></en-export>");
    ImportProgress progress;
    const auto result = EnexImporter::importFile(folder.filePath(u"買い物リスト.enex"_s), folder.path(), folder.filePath(u"_Attachments"_s), progress);
    const QString note = folder.filePath(u"買い物リスト/買い物.md"_s);
    // The note goes into a folder named after the .enex file, so its link leads one level up. The
    // picture takes the note's title instead of photo.png, and the tag with a space is joined by
    // "_".
    same(u"読み込み: .enex のメモを、題・タグ・チェック・画像つきで書き出す"_s, read(note),
         u"# 買い物\n#家 #よく_使う\n\n- [x] 牛乳\n- [ ] 卵\n![](../_Attachments/買い物.png)\n"_s);
    // The result is tested first, as a failed import has nothing to read a count from.
    same(u"読み込み: .enex のメモの日付と画像"_s,
         result && result->notes == 1 && FileDates::created(note) == EnexReader::date(u"20240102T030405Z"_s)
             && QFile::exists(folder.filePath(u"_Attachments/買い物.png"_s)),
         true);
}

void appleNotes()
{
    const QTemporaryDir folder;
    const QString root = folder.filePath(u"notes"_s);
    const QString exported = folder.filePath(u"json"_s);
    // Makes the folder 仕事 exist before the import, which matters for the list of what was created.
    write(root + u"/仕事/前からあるメモ.md"_s, "# 前からあるメモ\n");
    write(exported + u"/0000001.json"_s, R"({"folder": [], "name": "買い物", "created": "2024-01-02T03:04:05.000Z", "modified": "2024-01-03T03:04:05.000Z",
                                             "html": "<div><h1>買い物</h1></div><div>牛乳</div>"})");
    // Has empty dates and a picture inside the HTML itself, which has to end up as a file named
    // after the note.
    write(exported + u"/0000002.json"_s, R"({"folder": ["仕事"], "name": "会議", "created": "", "modified": "",
                                             "html": "<div>会議</div><div><img src=\"data:image/png;base64,iVBORw==\"></div>"})");
    write(exported + u"/0000003.json"_s, R"({"folder": ["旅行", "京都"], "name": "宿", "created": "", "modified": "", "html": "<div>宿</div>"})");
    ImportProgress progress;
    const auto result = AppleNotesImporter::convert(exported, root, root + u"/_Attachments"_s, progress);
    QStringList created;
    for (const QString &item : result ? result->created : QStringList())
        created.append(QDir(root).relativeFilePath(item));
    // A folder that was there already isn't listed, only the note put into it: 仕事/会議.md. A new one
    // stands for all its content, so 旅行 appears without 京都 or the note in it.
    same(u"読み込み: 純正メモのフォルダ分けのまま、親のフォルダを足さずに入れる"_s, created,
         QStringList{u"買い物.md"_s, u"仕事/会議.md"_s, u"旅行"_s, u"_Attachments/会議.png"_s});
}

void firstNotes()
{
    const auto place = [](const QString &folder) { return WelcomeNotes::placeName(folder, u"/Users/a/Documents"_s, u"ja"_s); };
    // The iCloud path ends in Documents, yet the text names the folder Vantu. Elsewhere the
    // folder's own last name is used, with a word for the documents folder if it lies in there.
    same(u"最初の案内: Finder で入れる場所を、iCloud・書類・選んだフォルダに合わせて書く"_s,
         QStringList{place(u"/Users/a/Library/Mobile Documents/x/Documents"_s), place(u"/Users/a/Documents/Vantu"_s), place(u"/Users/a/Desktop/メモ"_s)},
         QStringList{u"iCloud Driveの「Vantu」フォルダ"_s, u"書類の「Vantu」フォルダ"_s, u"「メモ」フォルダ"_s});
}

} // namespace

// The helpers can run in any order, as each one that needs files makes its own temporary folder.
void Sections::foreignNotes()
{
    html();
    exportedMarkdown();
    enexFile();
    appleNotes();
    firstNotes();
}
