#pragma once

#include <QFile>
#include <QImage>
#include <QStringList>

/// As hard to read as a real one: no two pixels are alike.
inline void writePhotograph(const QString &file)
{
    QImage image(4000, 3000, QImage::Format_RGB32);
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x)
            image.setPixel(x, y, qRgb(x * y / 97 & 255, (x + y) & 255, (x ^ y) * 13 & 127));
    image.save(file, nullptr, 85);
}

/// So many photographs of 12 megapixels in a folder.
inline QStringList writePhotographs(const QString &folder, int count)
{
    QStringList files;
    for (int i = 0; i < count; ++i) {
        files.append(folder + u'/' + QString::number(i) + QStringLiteral(".jpg"));
        i == 0 ? writePhotograph(files[0]) : void(QFile::copy(files[0], files[i]));
    }
    return files;
}
