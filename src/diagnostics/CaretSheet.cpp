/*
 * Draws a sheet that shows the carets of two editors beside each other, one row for each place in
 * a sample note. Each place is an offset found by searching the sample. The caret is put there in
 * both editors, and a piece of the view around it is grabbed and its size printed. The rows are
 * collected first, since the height of the sheet depends on them; only then is it painted and
 * saved.
 */
#include "diagnostics/CaretSheet.h"

#include "diagnostics/BothEditors.h"
#include "tools/PrintLine.h"

#include <QCoreApplication>
#include <QPainter>
#include <QPixmap>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

const QString sample = u"# カーソルの見本\n本文の行。日本語と English が混ざる。\n## 見出し2\n- 箇条書きの項目\n- [ ] やること\n> 引用の行\n\n---\n![](dot.png)\n最後の行"_s;

struct Place {
    QString name;
    QString part;
    bool isBehind = true;
    int further = 0;

    // The first occurrence of `part` counts, so it must not stand earlier in the sample. The
    // title's end is 2 + 7 = 9. For the empty line, the end of the quote plus 1 steps over the
    // line break.
    qsizetype offset() const { return sample.indexOf(part) + (isBehind ? part.size() : 0) + further; }
};

const QList<Place> places = {
    {u"タイトルの終わり"_s, u"カーソルの見本"_s},
    {u"本文の途中"_s, u"日本語と"_s},
    {u"本文の英字の後ろ"_s, u"English"_s},
    {u"見出し2の終わり"_s, u"見出し2"_s},
    {u"箇条書きの字の頭"_s, u"箇条書き"_s, false},
    {u"タスクの字の終わり"_s, u"やること"_s},
    {u"引用の字の頭"_s, u"引用の行"_s, false},
    {u"空の行"_s, u"引用の行"_s, true, 1},
    {u"区切り線の右"_s, u"---"_s},
    {u"画像の行"_s, u"![](dot.png)"_s},
    {u"最後の行の終わり"_s, u"最後の行"_s},
};

constexpr int labelWidth = 168, margin = 16, cropWidth = 360, headerHeight = 40, leastHeight = 72;
// 168 + 2 * (360 + 16) + 16 = 936.
constexpr int sheetWidth = labelWidth + 2 * (cropWidth + margin) + margin;

struct Crop {
    QPixmap picture;
    QRectF caret;
};

// Takes the input and sets the caret before pending events are handled, so the rectangle asked for
// afterwards is that of the new place. With a caret at x = 500 the piece begins at 280 and the
// caret stands 220 from its left edge; near the top or left edge of the view the corner stays at
// 0.
Crop crop(EditorProbe &probe, qsizetype offset)
{
    EditorTextView &view = probe.view();
    view.takeInput();
    view.setSelectedRange({offset, 0});
    QCoreApplication::processEvents();
    const QRectF caret = view.inputMethodQuery(Qt::ImCursorRectangle).toRectF();
    const int height = std::max(int(caret.height()) + 32, leastHeight);
    const QPoint corner(std::max(0, int(caret.x()) - 220), std::max(0, int(caret.center().y()) - height / 2));
    return {view.grab({corner, QSize(cropWidth, height)}), caret};
}

void writeDot(const QString &path)
{
    QImage dot(240, 120, QImage::Format_ARGB32);
    dot.fill(Qt::transparent);
    QPainter painter(&dot);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(48, 176, 199, 128));
    painter.drawRoundedRect(dot.rect(), 8, 8);
    painter.end();
    dot.save(path);
}

} // namespace

bool CaretSheet::write(const QString &picture)
{
    const QTemporaryDir folder;
    // The image has to be there before the editors open the sample, which refers to it by this
    // name. The folder is deleted with `folder`, which outlives the editors as it is declared
    // before them.
    writeDot(folder.filePath(u"dot.png"_s));
    BothEditors note(sample, SyntaxReveal::Mode::Hidden, folder.path());

    QList<std::pair<Crop, Crop>> rows;
    int height = headerHeight + margin;
    for (const Place &place : places) {
        const auto &[now, other] = rows.emplaceBack(crop(note.classic, place.offset()), crop(note.next, place.offset()));
        height += std::max(now.picture.height(), other.picture.height()) + margin;
        const auto size = [](const Crop &crop) { return u"幅 %1・高さ %2"_s.arg(crop.caret.width(), 0, 'f', 1).arg(crop.caret.height(), 0, 'f', 1); };
        printLine(u"カーソル  %1: 今 %2 / 新 %3"_s.arg(place.name, size(now), size(other)));
    }

    // Twice the pixels at a ratio of 2: everything below still counts in single units, while the
    // sheet is 1872 pixels wide.
    QImage sheet(QSize(sheetWidth, height) * 2, QImage::Format_ARGB32);
    sheet.setDevicePixelRatio(2);
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    const int classicX = labelWidth + margin, nextX = classicX + cropWidth + margin;
    QFont font = painter.font();
    font.setPixelSize(13);
    font.setBold(true);
    painter.setFont(font);
    painter.drawText(QRect(classicX, 12, cropWidth, 20), u"今のエディタ"_s);
    painter.drawText(QRect(nextX, 12, cropWidth, 20), u"新しいエディタ"_s);
    font.setBold(false);
    painter.setFont(font);
    int y = headerHeight + margin;
    for (qsizetype row = 0; row < rows.size(); ++row) {
        painter.drawText(QRect(margin, y, labelWidth - margin, leastHeight), places[row].name);
        painter.setPen(QPen(Qt::lightGray, 0.5));
        for (const auto &[x, crop] : {std::pair(classicX, rows[row].first), {nextX, rows[row].second}}) {
            painter.drawPixmap(x, y, crop.picture);
            painter.drawRect(QRect({x, y}, crop.picture.size()));
        }
        painter.setPen(Qt::black);
        // The same step as in the sum above; if one changes, the other has to follow, or the last
        // rows fall off the sheet.
        y += std::max(rows[row].first.picture.height(), rows[row].second.picture.height()) + margin;
    }
    painter.end();
    return sheet.save(picture, "PNG");
}
