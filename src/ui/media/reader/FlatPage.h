#pragma once

#include <QImage>

/// A photographed or badly scanned page as if it had been scanned well: on white, with level lines.
struct FlatPage {
    QImage picture; ///< as large as the one it was made of
    double turn = 0; ///< by how many degrees that one was turned, clockwise and around its centre

    static FlatPage make(const QImage &picture);
};
