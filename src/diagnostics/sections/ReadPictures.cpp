/*
 * Draws known words into pictures and PDFs, has them read back, and checks both the text found and
 * where its marks lie. The files go into a temporary folder, one WordReader per file reads them
 * side by side, and the results come back in the order of the files, so checks refer to a file by
 * its index. Marks are compared in shares of the page's width and height, from 0 to 1. A second
 * part opens a note with a picture in an editor and counts yellow pixels, since there the marks
 * can only be seen as drawn.
 */
#include "core/notes/SearchText.h"
#include "core/notes/WordReader.h"
#include "diagnostics/EditorProbe.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QPainter>
#include <QPdfWriter>
#include <QTemporaryDir>

#include <vector>

using namespace Qt::StringLiterals;

namespace {

// The place is where the baseline starts, not the upper left corner, because drawText() takes a
// point that way. Letters therefore stand above place.y(), which matters when an expected part of
// the page is worked out from these numbers.
struct Words {
    QString text;
    QPoint place;
    int height = 48;
};

// Serves pictures and PDF pages alike, so one set of coordinates describes both.
void draw(QPainter &painter, const QList<Words> &texts)
{
    for (const Words &words : texts) {
        QFont font(u"Noto Sans CJK JP"_s);
        // Pixels rather than points, so that the size does not depend on the resolution of the
        // device. The checks below count on a Japanese letter being as wide as this height.
        font.setPixelSize(words.height);
        painter.setFont(font);
        painter.drawText(words.place, words.text);
    }
}

QImage picture(const QSize &size, const QList<Words> &texts)
{
    QImage picture(size, QImage::Format_RGB32);
    // A new QImage holds undefined pixels until it is filled.
    picture.fill(Qt::white);
    QPainter painter(&picture);
    draw(painter, texts);
    return picture;
}

/// As somebody photographs a page: aslant, and darker towards one side.
QImage photographed(const QImage &page)
{
    // With an alpha channel, the corners that turning lays open stay transparent. The picture also
    // grows to hold the turned page: 1000 × 800 at 8 degrees becomes about 1101 × 931, and
    // expected places have to be worked out from that size.
    const QImage aslant = page.convertToFormat(QImage::Format_ARGB32).transformed(QTransform().rotate(8), Qt::SmoothTransformation);
    QImage photograph(aslant.size(), QImage::Format_RGB32);
    // This colour shows through the transparent corners, as a table would around the paper.
    photograph.fill(QColor(90, 80, 70));
    QPainter painter(&photograph);
    painter.drawImage(0, 0, aslant);
    QLinearGradient shadow({}, {qreal(photograph.width()), 0});
    shadow.setColorAt(0, QColor(0, 0, 0, 0));
    // 110 of 255 is about 43 % black, so white paper falls to a grey of about 145 at the right
    // edge.
    shadow.setColorAt(1, QColor(0, 0, 0, 110));
    painter.fillRect(photograph.rect(), shadow);
    return photograph;
}

// Each page is a function that draws with the shared painter, so a page can hold real text or
// nothing but an image.
void writePdf(const QString &file, const QSize &size, const QList<std::function<void(QPainter &)>> &pages)
{
    QPdfWriter pdf(file);
    // At 72 dots per inch one unit of the painter is one point, so the coordinates used for
    // drawing are also those of the page size.
    pdf.setResolution(72);
    // Without ExactMatch, a size close to a standard paper format could be replaced by that
    // format, and the shares of the page would shift.
    pdf.setPageSize(QPageSize(QSizeF(size), QPageSize::Point, {}, QPageSize::ExactMatch));
    pdf.setPageMargins({});
    QPainter painter(&pdf);
    for (const auto &page : pages) {
        // The first page exists as soon as the painter begins. The addresses can be compared
        // because the loop variable refers to the list's own element.
        if (&page != &pages.first())
            pdf.newPage();
        page(painter);
    }
}

/// All at once, which takes as long as the slowest.
QList<QList<RecognisedLine>> read(const QStringList &files)
{
    qputenv("VANTU_READER_AWAITED", "1"); // on a busy machine, nothing would be left for programs in the background
    // Has its full size from the start, so that each reader can fill its own place in whatever
    // order they finish.
    QList<QList<RecognisedLine>> read(files.size());
    // Keeps the readers alive until the loop has ended; as pointers, they stay where they are when
    // the vector grows.
    std::vector<std::unique_ptr<WordReader>> readers;
    QEventLoop loop;
    qsizetype left = files.size();
    for (qsizetype i = 0; i < files.size(); ++i) {
        readers.push_back(std::make_unique<WordReader>(QCoreApplication::applicationDirPath() + "/vantu-reader"_L1));
        // The index is captured by value because it moves on before the answer comes; the rest is
        // captured by reference, which holds as this function waits in the loop below.
        QObject::connect(readers.back().get(), &WordReader::finished, &loop, [&, i](const WordReader::Result &result) {
            // Lines that cannot be unpacked count as none, so the checks for that file fail while
            // the others still get their results.
            read[i] = RecognisedLines::unpacked(result.lines).value_or(QList<RecognisedLine>());
            if (--left == 0)
                loop.quit();
        });
        readers.back()->start(files[i]);
    }
    // Ends when the last reader has reported, so the list of files must not be empty: the count
    // would never come down to 0.
    loop.exec();
    return read;
}

QList<HitBox> hits(const QList<RecognisedLine> &lines, const QString &query) { return RecognisedLines::hits(lines, SearchText::terms(query)); }

/// Whether all marks, and at least one, lie in a part of the page.
bool areIn(const QList<HitBox> &hits, int page, const QRectF &part)
{
    // The test for emptiness is needed because all_of() is true for an empty list. A mark that
    // only overlaps the part does not count.
    return !hits.isEmpty() && std::ranges::all_of(hits, [&](const HitBox &hit) { return hit.page == page && part.contains(hit.normalizedRect); });
}

void recognition(const QTemporaryDir &folder)
{
    // The order fixes the numbers passed to reads() and marks() below. A new file belongs at the
    // end, or those numbers have to change too.
    const QStringList files{folder.filePath(u"請求書.png"_s), folder.filePath(u"縦長.png"_s), folder.filePath(u"横向き.png"_s),
                            folder.filePath(u"スキャン.pdf"_s), folder.filePath(u"資料.pdf"_s), folder.filePath(u"写真.jpg"_s),
                            folder.filePath(u"手紙.png"_s)};
    const QImage invoice = picture({900, 240}, {{u"VANTU 請求書 2026"_s, {40, 100}, 56}, {u"合計金額 12,800 円"_s, {40, 200}}});
    invoice.save(files[0]);
    picture({600, 3000}, {{u"縦長スクショの末尾キーワード"_s, {32, 2880}, 36}}).save(files[1]);
    invoice.transformed(QTransform().rotate(90)).save(files[2]);
    // The page holds only an image, drawn at twice the page's size and scaled down, so it has no
    // text of its own to take the words from.
    writePdf(files[3], {800, 240}, {[](QPainter &painter) {
        painter.drawImage(QRect(0, 0, 800, 240), picture({1600, 480}, {{u"スキャン領収書 9800円"_s, {80, 300}, 96}}));
    }});
    writePdf(files[4], {612, 792}, {[](QPainter &painter) { draw(painter, {{u"これは1ページ目の説明文です。関係のない内容。"_s, {60, 110}, 20}}); },
                                    [](QPainter &painter) { draw(painter, {{u"2ページ目のヌリン資料です。詳細はこちら。"_s, {60, 110}, 20}}); }});
    photographed(picture({1000, 800}, {{u"来週の打ち合わせについて"_s, {80, 200}, 40}, {u"領収書を持ってきてください"_s, {80, 300}, 40}, {u"会議室は三階です"_s, {80, 400}, 40}})).save(files[5]);
    const QStringList letter{u"ご不明な点は担当の高橋までお問い合わせください。"_s, u"合計金額　170,500円（税別）"_s, u"配送と組み立ては来週の火曜日になります。"_s};
    picture({1200, 400}, {{letter[0], {80, 100}, 40}, {letter[1], {80, 200}, 40}, {letter[2], {80, 300}, 40}}).save(files[6]);
    const QList<QList<RecognisedLine>> lines = read(files);
    const auto reads = [&lines](const QString &name, qsizetype file, const QStringList &words) {
        const QString text = RecognisedLines::text(lines[file]);
        SelfTest::report(name, std::ranges::all_of(words, [&text](const QString &word) { return text.contains(word); }), text);
    };
    // Reports the page and rectangle of each hit, so that a failure shows where the marks went.
    const auto marks = [&lines](const QString &name, qsizetype file, const QString &query, int page, const QRectF &part) {
        const QList<HitBox> found = hits(lines[file], query);
        QStringList places;
        for (const HitBox &hit : found)
            places.append(SelfTest::described(hit.page) + u' ' + SelfTest::described(hit.normalizedRect));
        SelfTest::report(name, areIn(found, page, part), places.join(u", "_s));
    };
    reads(u"画像の中の英数字を読み取る"_s, 0, {u"VANTU"_s, u"2026"_s});
    reads(u"画像の中の日本語を読み取る"_s, 0, {u"請求書"_s, u"合計金額"_s});
    reads(u"縦長画像の下の文字も潰れずに読み取る"_s, 1, {u"キーワード"_s});
    // The word starts after nine letters: 32 + 9 × 36 = 356 of 600, or 0.59, and ends at 0.89. Its
    // baseline is at 2880 of 3000, or 0.96.
    marks(u"縦長画像の下部のハイライト座標を正しく返す"_s, 1, u"キーワード"_s, 0, {0.4, 0.93, 0.6, 0.05});
    // Turned clockwise, a point (x, y) of the 900 × 240 invoice lands at (240 - y, x) on 240 ×
    // 900. The baseline y = 100 becomes x = 140, or 0.58, and the word runs downwards.
    marks(u"横向きの画像でも、語の上にハイライトを置く"_s, 2, u"請求書"_s, 0, {0.45, 0.2, 0.4, 0.35});
    reads(u"スキャン PDF（画像のみ）も OCR で読み取る"_s, 3, {u"領収書"_s, u"9800"_s});
    marks(u"スキャン PDF のハイライト座標を返す"_s, 3, u"領収書"_s, 0, {0.25, 0.38, 0.3, 0.4});
    // Pages count from 0, so 1 is the second. The query is in hiragana while the page has
    // katakana.
    marks(u"通常 PDF の2ページ目でもかな・カナゆれ込みでハイライト座標を返す"_s, 4, u"ぬりん"_s, 1, {0.2, 0.1, 0.3, 0.06});
    marks(u"傾いて影のある写真でも、語の上にハイライトを置く"_s, 5, u"領収書"_s, 0, {0.1, 0.25, 0.25, 0.15});

    // The letters are 40 pixels wide.
    for (const QString &word : {u"高橋"_s, u"問い合わせ"_s, u"合計金額"_s, u"組み立て"_s, u"火曜日"_s}) {
        // Each word in the list above has to occur in the letter, since the line found is used
        // without a test.
        const auto line = std::ranges::find_if(letter, [&word](const QString &line) { return line.contains(word); });
        // 高橋 has nine letters before it, so it runs from 80 + 9 × 40 = 440 to 520. The full-width
        // space in the second line counts as a letter too.
        const double start = 80 + 40 * double(line->indexOf(word)), end = start + 40 * double(word.size());
        const QList<HitBox> found = hits(lines[6], word);
        const QRectF mark = found.isEmpty() ? QRectF() : found.first().normalizedRect;
        const double before = mark.left() * 1200 - start, behind = mark.right() * 1200 - end;
        // Ten pixels are a quarter of a letter, so a mark that is one letter too long or too short
        // fails.
        SelfTest::report(u"ハイライトは語の文字にぴったり重なる: "_s + word, found.size() == 1 && std::abs(before) < 10 && std::abs(behind) < 10,
                         u"%1 %2"_s.arg(before).arg(behind));
    }
}

// Measured against blue, so white and grey, whose channels are equal, do not count.
bool isYellow(QRgb pixel) { return qRed(pixel) > qBlue(pixel) + 100 && qGreen(pixel) > qBlue(pixel) + 80; }

void marksInTheNote(const QTemporaryDir &folder)
{
    picture({900, 240}, {{u"草津温泉"_s, {40, 100}}}).save(folder.filePath(u"レシート.png"_s));
    EditorProbe probe(u"# 温泉メモ\n\n本文\n\n![](レシート.png)\n"_s, {0, 0}, SyntaxReveal::Mode::Hidden, folder.path());
    const auto seen = [&probe] { return probe.view().grab().toImage().convertToFormat(QImage::Format_RGB32); };
    const QSet<QString> names{u"レシート.png"_s};
    // Stops as soon as the picture can be revealed, and gives up after 500 rounds.
    for (int i = 0; i < 500 && !probe.editor().revealAttachment(names); ++i) // the picture is measured first
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents, 10);
    // Taken after the jump to the picture and before any search, so that the two views differ only
    // by the marks.
    const QImage plain = seen();
    // Counts pixels that are yellow now and were not before, which leaves out anything yellow in
    // the note itself.
    const auto marked = [&] {
        const QImage now = seen();
        qsizetype pixels = 0;
        for (int y = 0; y < now.height(); ++y) {
            for (int x = 0; x < now.width(); ++x)
                pixels += isYellow(now.pixel(x, y)) && !isYellow(plain.pixel(x, y));
        }
        return pixels;
    };
    probe.editor().setSearchTerms(SearchText::terms(u"草津温泉"), names);
    const qsizetype frame = marked();
    SelfTest::report(u"エディタに OCR ヒットした添付ファイルが渡る"_s, frame > 500, SelfTest::described(frame));
    SelfTest::same(u"エディタの添付ジャンプでヒットした画像を見つけられる"_s, probe.editor().revealAttachment(names), true);
    SelfTest::same(u"ヒットしていない添付には飛ばない"_s, probe.editor().revealAttachment({u"別.png"_s}), false);
    probe.editor().setSearchTerms({}, {});
    SelfTest::same(u"検索を閉じると添付のハイライトも消える"_s, marked(), qsizetype(0));
}

} // namespace

/// Words in real pictures, and their marks.
void Sections::readPictures()
{
    const QTemporaryDir folder;
    recognition(folder);
    marksInTheNote(folder);
}
