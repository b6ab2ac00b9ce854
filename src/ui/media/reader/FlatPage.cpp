#include "ui/media/reader/FlatPage.h"

#include "ui/media/reader/Leptonica.h"

#include <numbers>

namespace {

using Leptonica::Picture;

/// What is darker is ink, what is lighter is paper; between them, both stay as they are.
constexpr int ink = 70, paper = 185;
constexpr int threshold = 160;

/// In degrees. Lines that lean more are seldom, and those of a real page are told apart from a pattern this surely.
constexpr float steepest = 12, step = 1, exactness = 0.01f;
constexpr float sure = 2;

QImage given(Pix *picture)
{
    QImage given(pixGetWidth(picture), pixGetHeight(picture), QImage::Format_Grayscale8);
    for (int y = 0; y < given.height(); ++y) {
        l_uint32 *line = pixGetData(picture) + y * pixGetWpl(picture);
        for (int x = 0; x < given.width(); ++x)
            given.scanLine(y)[x] = uchar(GET_DATA_BYTE(line, x));
    }
    return given;
}

} // namespace

FlatPage FlatPage::make(const QImage &picture)
{
    setMsgSeverity(L_SEVERITY_NONE); // a picture in which it finds no page is nothing to tell of
    const Picture whole = Leptonica::taken(picture);
    const Picture smooth(whole ? pixBlockconv(whole.get(), 1, 1) : nullptr);
    const Picture even(smooth ? pixBackgroundNormSimple(smooth.get(), nullptr, nullptr) : nullptr);
    const Picture onWhite(even ? pixGammaTRC(nullptr, even.get(), 1, ink, paper) : nullptr);
    const Picture letters(onWhite ? pixThresholdToBinary(onWhite.get(), threshold) : nullptr);
    if (!letters)
        return {picture};
    float angle = 0, sureness = 0;
    if (pixFindSkewSweepAndSearch(letters.get(), &angle, &sureness, 4, 2, steepest, step, exactness) != 0 || sureness < sure)
        return {given(onWhite.get())};
    const Picture level(pixRotate(onWhite.get(), angle * std::numbers::pi_v<float> / 180, L_ROTATE_AREA_MAP, L_BRING_IN_WHITE, 0, 0));
    return level ? FlatPage{given(level.get()), angle} : FlatPage{given(onWhite.get())};
}
