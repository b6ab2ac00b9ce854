/*
 * Checks the small stores and rules around note files: decoding bytes, keeping pins and sort
 * orders, naming files by their heading and finding attachments in text. The stores are tested
 * through the files they leave in a temporary folder. They share one rule: a record that cannot be
 * read is different from an empty one, so existing data is not lost by saving over it.
 */
#include "base/AppIdentity.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/AttachmentRef.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/PinStore.h"
#include "core/notes/ViewOptionsStore.h"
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

using Pins = QSet<QString>;

QStringList loadedPins(const QString &root)
{
    const auto pins = PinStore::load(root);
    // An unreadable record becomes a list with the word nil, which keeps it apart from an empty
    // one. A set has no order, so the names are sorted before they are compared.
    QStringList sorted = pins ? pins->values() : QStringList{u"nil"_s};
    sorted.sort();
    return sorted;
}

void decoding()
{
    const auto decoded = [](const QByteArray &bytes) { return NoteEncoding::decode(bytes).value_or(u"nil"_s); };
    same(u"Shift_JIS のメモを読む（改行は LF にそろえる）"_s,
         decoded("# \x8C\xA9\x8F\x6F\x82\xB5\r\n\r\n\x93\xFA\x96\x7B\x8C\xEA\x82\xCC\x96\x7B\x95\xB6\r\n"), u"# 見出し\n\n日本語の本文\n"_s);
    same(u"先頭の BOM は本文に入れない"_s, decoded("\xEF\xBB\xBF# 題\n"), u"# 題\n"_s);
    same(u"UTF-8 のメモはそのまま"_s, decoded("# 題\n\n本文\n"), u"# 題\n\n本文\n"_s);
    // The length is given because the bytes contain zeros, and a plain C string would end at the
    // first one.
    same(u"文字でないファイルは読まない"_s, decoded(QByteArray("\xFF\x00\x81\xFF\xFE\x00\x80", 7)), u"nil"_s);
}

void pins(const QString &root)
{
    const QString file = AppIdentity::dataFile(u"pins.json"_s, root);
    same(u"ピンの記録が無ければ空"_s, loadedPins(root), QStringList());
    PinStore::save({u"a.md"_s, u"b.md"_s}, root);
    same(u"ピンの記録を読み書きする"_s, loadedPins(root), QStringList{u"a.md"_s, u"b.md"_s});

    write(file, "{ こわれた");
    same(u"壊れた記録は、空ではなく「読めない」として扱う"_s, PinStore::load(root).has_value(), false);
    // Saving has to succeed despite the broken file, but its old content must first be moved to
    // pins-broken.json.
    PinStore::save({u"c.md"_s}, root);
    const QString kept = read(AppIdentity::dataFile(u"pins-broken.json"_s, root));
    SelfTest::report(u"壊れた記録は、上書きの前に横へ残す"_s, kept == u"{ こわれた" && PinStore::load(root) == Pins{u"c.md"_s}, kept);

    PinStore::save({u"c.md"_s, u"d.md"_s}, root);
    // The caller knows of c.md alone, while the disk also has d.md, as if another device had added
    // it. The change is applied to what is on disk, so the result holds c, d and the new e.
    const auto updated = PinStore::update(root, {u"c.md"_s}, [](Pins &pins) { pins.insert(u"e.md"_s); });
    SelfTest::report(u"ピンの更新はほかの端末の追加を消さない"_s, updated == Pins{u"c.md"_s, u"d.md"_s, u"e.md"_s} && PinStore::load(root) == updated,
                     SelfTest::described(updated.value_or(Pins())));
}

void pinsOfTheOlderFolder(const QString &root)
{
    // The older folder is read as long as the present one has no record. After the first save the
    // present one wins, and the older file stays as it was.
    const QString older = root + u"/.pennet/pins.json"_s;
    write(older, "[\"a.md\"]");
    same(u"前の名前のフォルダのピンを読む"_s, loadedPins(root), QStringList{u"a.md"_s});
    PinStore::save({u"a.md"_s, u"b.md"_s}, root);
    same(u"書くのは今の名前のフォルダ"_s, QFile::exists(AppIdentity::dataFile(u"pins.json"_s, root)), true);
    same(u"書いたあとは今の名前のフォルダを読む"_s, loadedPins(root), QStringList{u"a.md"_s, u"b.md"_s});
    same(u"前の名前のフォルダは残す"_s, read(older), u"[\"a.md\"]"_s);
}

void orders(const QString &root)
{
    const QString file = AppIdentity::dataFile(u"view-options.json"_s, root);
    ViewOptionsStore::save({{u"folder:a"_s, {SortKey::Title, false}}}, root);
    // The caller's table is empty, yet the order of folder:a has to survive. The new entry for all
    // starts from the default options, so it sorts by Modified and just the direction is changed.
    const auto table = ViewOptionsStore::update(root, {}, [](ViewOptionsStore::Table &orders) {
        ViewOptionsStore::changePlace(orders, u"all"_s, [](ViewOptions &options) { options.ascending = true; });
    });
    same(u"並び順の更新はほかの場所の設定を消さない"_s,
         table == ViewOptionsStore::Table{{u"folder:a"_s, {SortKey::Title, false}}, {u"all"_s, {SortKey::Modified, true}}}, true);

    QFile::remove(file);
    // iCloud leaves a file with this kind of name in place of one that is not downloaded yet. The
    // options then exist elsewhere, so load must give no value and save must not create a file.
    write(AppIdentity::dataFile(u".view-options.json.icloud"_s, root), {});
    same(u"まだ降りてきていない並び順は「読めない」として扱う"_s, ViewOptionsStore::load(root).has_value(), false);
    ViewOptionsStore::save({}, root);
    same(u"まだ降りてきていない並び順を空で上書きしない"_s, QFile::exists(file), false);
}

void names()
{
    // An empty wanted name means that the file keeps its name. In the first row the slash and the
    // colon each become a hyphen and the bold marks vanish, giving 企画-メモ- 案. A number behind the
    // name counts as the same name, so 企画 2 stays.
    const struct {
        QString name, text, current, wanted;
    } rows[] = {
        {u"見出し1をファイル名に（使えない文字は置換）"_s, u"# 企画/メモ: **案**\n本文"_s, u"無題"_s, u"企画-メモ- 案"_s},
        {u"同じ名前なら変えない"_s, u"# 企画\n"_s, u"企画"_s, QString()},
        {u"連番付きなら変えない"_s, u"# 企画\n"_s, u"企画 2"_s, QString()},
        {u"見出し1が無ければ変えない"_s, u"## 小見出し\n本文"_s, u"無題"_s, QString()},
        {u"空の見出しなら変えない"_s, u"# \n"_s, u"無題"_s, QString()},
        {u"途中の見出し1はファイル名にしない"_s, u"本文\n\n# 途中の見出し"_s, u"無題"_s, QString()},
    };
    for (const auto &row : rows)
        same(row.name, FileNamer::desiredBaseName(row.text, row.current).value_or(QString()), row.wanted);

    // Names come back in lower case, so Foooonto.PDF gives foooonto.pdf. A wiki link without a
    // file extension is a link to a note and is left out.
    same(u"[[名前.pdf]] も添付として数える（一覧のサムネイル・中の文字の検索）"_s,
         AttachmentRef::names(u"本文\n[[Foooonto.PDF]]\n![[絵.png]]\n[[ふつうのメモ]]"), QStringList{u"foooonto.pdf"_s, u"絵.png"_s});
    same(u"最初の添付が [[名前.pdf]] なら、それを一覧のサムネイルにする"_s,
         AttachmentRef::first(u"最初の行\n[[資料.pdf]]") == AttachmentRef{AttachmentRef::Kind::Embed, u"資料.pdf"_s}, true);
}

} // namespace

void Sections::noteFiles()
{
    const QTemporaryDir folder;
    names();
    // This check gets a root of its own, because a record in the present folder would hide the
    // older one.
    pinsOfTheOlderFolder(folder.filePath(u"older"_s));
    decoding();
    QDir(folder.path()).mkdir(u"notes"_s);
    pins(folder.filePath(u"notes"_s));
    orders(folder.filePath(u"notes"_s));
}
