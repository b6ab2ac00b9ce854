/*
 * Checks attachments from the file on disk to the picture in the list: how types are told apart,
 * how the selection moves in the grid, which notes use a file, and how large its thumbnail is
 * drawn. The parts share no state; those that need files write them to a temporary folder of their
 * own, which is deleted when they return. Results that arrive late are awaited with waitFor, whose
 * answer is ignored, since a timeout shows up as a failed check.
 */
#include "core/notes/NoteSummary.h"
#include "core/workspace/AttachmentLists.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/ScratchFiles.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/WaitFor.h"
#include "diagnostics/sections/Sections.h"
#include "ui/attachments/FilterList.h"
#include "ui/attachments/TileGrid.h"
#include "ui/media/FileSymbol.h"
#include "ui/navigation/NoteThumbnails.h"

#include <QPainter>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using ScratchFiles::write;
using SelfTest::report;
using SelfTest::same;

namespace {

void steps()
{
    using Steps = QList<std::optional<int>>;
    // Each pair is a starting index, or none, and a distance: 1 for a step sideways, the number of
    // columns for a step up or down.
    const auto steps = [](int count, const QList<std::pair<std::optional<int>, int>> &moves) {
        Steps steps;
        for (const auto &[from, by] : moves)
            steps.append(TileGrid::step(from, by, count));
        return steps;
    };
    const auto none = std::nullopt;
    const auto check = [&](const QString &name, const Steps &found, const Steps &expected) {
        QStringList got;
        for (const auto &step : found)
            got.append(step ? QString::number(*step) : u"なし"_s);
        report(u"ファイル一覧: "_s + name, found == expected, got.join(u' '));
    };
    check(u"何も選んでいなければ最初へ"_s, steps(5, {{none, 1}, {none, -3}}), {0, 0});
    check(u"左右は端で止まる"_s, steps(5, {{0, -1}, {4, 1}, {2, 1}}), {none, none, 3});
    check(u"上下は1行ぶん動く"_s, steps(8, {{1, 3}, {4, -3}, {1, -3}}), {4, 1, none});
    // With 3 columns, 7 files fill the rows 0–2, 3–5 and 6. From 5, a step down would reach 8, so
    // it ends at 6; from 6 there is no row below, so nothing moves.
    check(u"最後の行が短いときの下は、最後のファイルへ"_s, steps(7, {{5, 3}, {6, 3}}), {6, none});
}

void users()
{
    const QTemporaryDir folder;
    const QString name = u"スクリーンショット 2026-11-30 7.00.png"_s;
    write(folder.filePath(u"_Attachments/"_s + name), "x");
    // The link writes the spaces of the name as %20, while the name on disk has real ones. The two
    // match only once the link is decoded.
    write(folder.filePath(u"画面のメモ.md"_s), "# 画面のメモ\n\n![](_Attachments/スクリーンショット%202026-11-30%207.00.png)\n");
    NoQuestions nobody;
    Workspace workspace(nobody);
    workspace.openFolder(folder.path());
    waitFor([&] { return !workspace.attachments().files().isEmpty(); });
    QStringList titles;
    for (const NoteSummary &note : workspace.attachments().notesUsing(folder.filePath(u"_Attachments/"_s + name)))
        titles.append(note->title);
    const auto lists = AttachmentLists::make({.files = workspace.attachments().files(), .notes = workspace.library().notes()});
    // The filter lists have to agree with notesUsing: a file that a note uses may not also count
    // as unused.
    const qsizetype unused = lists.under(AttachmentFilter::Unused).size();
    report(u"添付の「使っているメモ」: 名前に空白のある画像（リンクでは %20）も、使っているメモが出る"_s,
           titles == QStringList{u"画面のメモ"_s} && lists.under(AttachmentFilter::All).size() == 1 && unused == 0,
           titles.join(u' ') + u" / 未使用 %1"_s.arg(unused));
}

/// How much of a square box a picture of this size takes, from top to bottom.
double share(FileThumbnail::Kind kind, const QSize &size, int side)
{
    // A black picture on a white box makes the drawn part measurable: the dark pixels in the
    // middle column are its height. At side 48, a document covers 36 rows, which gives 0.75.
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(Qt::black);
    QImage box(side, side, QImage::Format_RGB32);
    box.fill(Qt::white);
    QPainter painter(&box);
    FileThumbnail{picture, kind}.paint(painter, box.rect());
    // The painter has to let go of the box before its pixels are read.
    painter.end();
    int height = 0;
    for (int y = 0; y < side; ++y)
        height += qGray(box.pixel(side / 2, y)) < 128;
    return double(height) / side;
}

void pictures()
{
    using Kind = FileThumbnail::Kind;
    const QTemporaryDir folder;
    // The length is given because the bytes contain zeros; without it the array would end at the
    // first one, after 4 bytes.
    write(folder.filePath(u"z.zip"_s), QByteArray("PK\3\4\0\0", 6));
    write(folder.filePath(u"d.csv"_s), QByteArray("a,b\n").repeated(10)); // shorter ones have no picture
    NoteThumbnails thumbnails;
    /// What the note list shows for a note with this file, once it is there. Until then it may be an icon.
    const auto listed = [&](const QString &name, Kind kind) {
        const NoteSummary note = NoteSummary::make(folder.filePath(u"a.md"_s), u"[]("_s + name + u')', {}, {}, folder.path());
        std::optional<FileThumbnail> shown;
        waitFor([&] {
            shown = thumbnails.thumbnail(note, 48);
            return shown && shown->kind == kind && !shown->image.isNull();
        });
        return shown.value_or(FileThumbnail());
    };
    const auto isIcon = [](const FileThumbnail &shown, const QString &name) {
        // Equal cache keys mean that both share the same image data, which is stricter than equal
        // pixels.
        return shown.kind == Kind::Icon && shown.image.cacheKey() == FileThumbnail::icon(name).image.cacheKey();
    };
    const FileThumbnail page = listed(u"d.csv"_s, Kind::Document);
    same(u"メモ一覧の絵: 中身の絵を作れない zip は、OS の zip のアイコン"_s, isIcon(listed(u"z.zip"_s, Kind::Icon), u"z.zip"_s), true);
    same(u"メモ一覧の絵: 見つからない添付は、拡張子から決まる OS のアイコン（空の四角にしない）"_s, isIcon(listed(u"nai-kakunin.zip"_s, Kind::Icon), u"nai-kakunin.zip"_s), true);
    const auto inGallery = [&](const QString &name, int side) { return FileThumbnail::of(folder.filePath(name), side).image.cacheKey(); };
    same(u"メモ一覧の絵: 絵を作れる添付は、添付ファイルの画面と同じサムネイル"_s, page.kind == Kind::Document && page.image.cacheKey() == inGallery(u"d.csv"_s, 48), true);

    QList<double> shares;
    // Three shares for each side, in the order photo, document, icon. They can be compared
    // exactly, because 36/48, 42/48, 108/144 and 126/144 have exact binary values.
    for (const int side : {48, 144})
        shares += {share(Kind::Photo, {300, 200}, side), share(Kind::Document, {100, 100}, side), share(Kind::Icon, {100, 100}, side)};
    same(u"メモ一覧の絵とタイル: 写真は枠いっぱい・サムネイルは 3/4・OS のアイコンは 7/8 で、一覧とタイルで同じ比率"_s, shares,
         QList{1.0, 0.75, 0.875, 1.0, 0.75, 0.875});
}

void types()
{
    using enum AttachmentFilter;
    // Collects the names that fail, so that the expected result is an empty list and a failure
    // prints the culprits.
    QStringList wrong;
    for (const auto &[name, type] : {std::pair(u"a.png"_s, Image), {u"b.pdf"_s, Pdf}, {u"c.mov"_s, Video}, {u"d.m4a"_s, Audio}, {u"e.mp3"_s, Audio},
                                     {u"f.zip"_s, Other}, {u"g.docx"_s, Other}}) {
        if (AttachmentFilters::type(name) != type || FilterList::symbol(type) != fileSymbol(name))
            wrong.append(name);
    }
    same(u"添付ファイルの画面: 音声は「音声」に入り（その他には入らない）、種類の印は文中の印と同じ"_s, wrong, QStringList());
}

} // namespace

void Sections::attachedFiles()
{
    types();
    steps();
    users();
    pictures();
}
