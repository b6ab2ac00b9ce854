/*
 * Opens the same text in two editors and finds where they draw it differently. Both probes get the
 * same width and height, and pending events are handled before anything is measured. A comparison
 * then lays out each text in full, collects the frames of its lines and paints it into an image.
 * It goes through the lines by their start offset, which is the same in both, and compares heights
 * first and pixels second.
 */
#include "diagnostics/BothEditors.h"

#include <QAbstractScrollArea>
#include <QCoreApplication>
#include <QPainter>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr int margin = 48; ///< For what is drawn beside the text.

struct Frame {
    TextRange line;
    qreal top = 0, height = 0;
};

QMap<qsizetype, Frame> frames(EditorProbe &probe)
{
    QMap<qsizetype, Frame> frames;
    probe.view().flow().ensureAll();
    probe.view().flow().visitFrames([&frames](TextRange line, qreal top, qreal height) { frames[line.location] = {line, top, height}; });
    return frames;
}

/// The leftmost column of pixels that isn't the same.
std::optional<int> firstDifference(const QImage &left, const QImage &right)
{
    // Going by columns first makes the first hit the leftmost one. The size is taken from `left`,
    // so `right` must not be smaller.
    for (int x = 0; x < left.width(); ++x) {
        for (int y = 0; y < left.height(); ++y) {
            if (left.pixel(x, y) != right.pixel(x, y))
                return x;
        }
    }
    return {};
}

} // namespace

BothEditors::BothEditors(const QString &text, SyntaxReveal::Mode symbols, const QString &folder, int width)
    : next(text, {text.size(), 0}, symbols, folder, true, EditorManner::next)
    , classic(text, {text.size(), 0}, symbols, folder, true, classicManner)
{
    for (EditorProbe *probe : {&next, &classic})
        probe->editor().editorScrollView()->resize(width, 900);
    QCoreApplication::processEvents();
}

QImage BothEditors::picture(EditorProbe &probe)
{
    TextFlow &flow = probe.view().flow();
    flow.ensureAll();
    // The area begins left of the text: a flow 700 wide gives a picture 796 wide, from -48 to 748.
    const QRectF area(-margin, 0, flow.width() + 2 * margin, flow.height());
    QImage picture(area.size().toSize(), QImage::Format_RGB32);
    picture.fill(probe.context().style.background);
    QPainter painter(&picture);
    painter.translate(margin, 0);
    flow.paintBehind(painter, area);
    flow.paintText(painter, area);
    flow.paintOver(painter, area);
    return picture;
}

QStringList BothEditors::differences()
{
    QStringList differences;
    const QMap<qsizetype, Frame> nextFrames = frames(next), classicFrames = frames(classic);
    const QImage nextPicture = picture(next), classicPicture = picture(classic);
    for (const StructureLine &line : next.context().lines.lines()) {
        const QString label = u"「"_s + next.text().mid(line.start, std::min(line.contentLength, qsizetype(16))) + u"」"_s;
        // A line without a frame gets height 0 here, so one that only one editor shows is told as
        // a difference in height.
        const Frame left = classicFrames.value(line.start), right = nextFrames.value(line.start);
        if (std::abs(left.height - right.height) > 0.01) {
            differences.append(label + u"高さ 今 %1 / 新 %2"_s.arg(left.height).arg(right.height));
            // The bands below are cut with the classic height for both, which means something only
            // when the heights agree.
            continue;
        }
        const auto band = [&left](const QImage &picture, qreal top) { return picture.copy(0, int(top), picture.width(), int(std::ceil(left.height))); };
        if (const auto x = firstDifference(band(classicPicture, left.top), band(nextPicture, right.top))) {
            // From the picture's pixels back to the flow: column 60 is x = 12 in the text. The
            // caret nearest to it at half the line's height gives the character, counted from 1 in
            // the message.
            const qsizetype place = next.view().flow().caretAt({qreal(*x - margin), right.top + right.height / 2}).offset - line.start;
            differences.append(label + u"%1 字目（左から %2）からの見た目"_s.arg(place + 1).arg(*x - margin));
        }
    }
    return differences;
}
