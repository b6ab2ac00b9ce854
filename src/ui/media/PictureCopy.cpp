/*
 * Reads the picture on a background thread, at its own pixel size where that is known, and puts it
 * on the clipboard, or the file itself if no image comes of it.
 */
#include "ui/media/PictureCopy.h"

#include "base/Answer.h"
#include "base/Threads.h"
#include "ui/commands/CopiedData.h"
#include "ui/commands/FileClipboard.h"
#include "ui/media/PictureFile.h"

#include <QCoreApplication>
#include <QMimeData>
#include <QThreadPool>

void copyPicture(const QString &file)
{
    // `file` is copied, as the work runs on another thread.
    const auto read = [file] { return PictureFile::read(file, PictureFile::pixels(file).value_or(QSize())); };
    const Answer picture([](auto work) { Threads::prompt().start(std::move(work)); }, read, qApp, [file](const QImage &image) {
        if (image.isNull())
            return FileClipboard::copyFiles({file});
        auto data = std::make_unique<QMimeData>();
        data->setImageData(image);
        copyData(std::move(data));
    });
    picture.isThere();
}
