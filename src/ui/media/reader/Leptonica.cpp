/*
 * Copies a Qt picture into the library's own form, one grey byte per pixel; the result is null
 * when no room could be made.
 */
#include "ui/media/reader/Leptonica.h"

Leptonica::Picture Leptonica::taken(const QImage &picture)
{
    const QImage grey = picture.convertToFormat(QImage::Format_Grayscale8);
    Picture taken(pixCreate(grey.width(), grey.height(), 8));
    for (int y = 0; taken && y < grey.height(); ++y) {
        // Lines are counted in words of 32 bits, not bytes.
        l_uint32 *line = pixGetData(taken.get()) + y * pixGetWpl(taken.get());
        for (int x = 0; x < grey.width(); ++x)
            SET_DATA_BYTE(line, x, grey.constScanLine(y)[x]);
    }
    return taken;
}
