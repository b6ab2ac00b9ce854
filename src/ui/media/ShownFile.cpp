/*
 * Turns a file into a version, facts or a preview by handing it to the reader for its kind, which
 * is chosen by extension alone. Nothing is kept between calls. A film or PDF that can't be opened
 * gives default facts or a null image, and `ifThere` takes such a default as the cue to check
 * whether the file is still the one that was seen.
 */
#include "ui/media/ShownFile.h"

#include "base/FailingDrive.h"
#include "base/FileContents.h"
#include "core/markdown/FileExtensions.h"
#include "ui/media/FilmFile.h"
#include "ui/media/PictureFile.h"
#include "ui/media/TextPage.h"
#include "ui/media/VectorFile.h"

#include <QFileInfo>

#include <algorithm>
#include <cmath>

#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

enum class Kind { Picture, Pdf, Film, Other };

Kind kind(const QString &file)
{
    const QString extension = QFileInfo(file).suffix().toLower();
    if (extension == "pdf"_L1)
        return Kind::Pdf;
    if (imageExtensions().contains(extension))
        return Kind::Picture;
    return videoExtensions().contains(extension) || isAudio(extension) ? Kind::Film : Kind::Other;
}

QImage firstPage(const VectorFile &pdf, const QSize &box)
{
    // A page of 10000×10 in a box of 100×100 would round to 100×0, and a question without pixels
    // is answered with page sizes, not with a picture.
    return pdf.image(0, pdf.pageSize(0).scaled(box, Qt::KeepAspectRatio).toSize().expandedTo({1, 1}));
}

/// Films often begin in the dark.
QImage poster(FilmFile &film, const QSize &box)
{
    // A film of 0.6 seconds is asked at 0.3, one of a second or more, or of unknown length, at
    // 0.5. The very first frame is the fallback.
    const QImage frame = film.frame(std::min(0.5, film.seconds().value_or(1) / 2), box);
    return frame.isNull() ? film.frame(0, box) : frame;
}

} // namespace

std::optional<ShownFile::Version> ShownFile::version(const QString &file)
{
    struct stat status;
    if (stat(QFile::encodeName(file).constData(), &status) != 0 || !S_ISREG(status.st_mode))
        return {};
    return Version{{status.st_mtim.tv_sec * 1'000'000'000 + status.st_mtim.tv_nsec}, status.st_size};
}

bool ShownFile::isRefused(const QString &file)
{
    const FileDescriptor open = FileContents::open(file);
    // The system remembers what was read before the drive failed: its end it has yet to ask for.
    char last;
    // An empty file is read at 0 and gives 0 bytes, which is no failure.
    const bool isRead = open && ::pread(*open, &last, 1, std::max<off_t>(::lseek(*open, 0, SEEK_END) - 1, 0)) >= 0;
    // `errno` is still that of the failed call here, as `open` goes away only after the result is
    // worked out.
    return !isRead && isDriveFailing(errno);
}

ShownFile::Facts ShownFile::facts(const QString &file)
{
    switch (kind(file)) {
    case Kind::Pdf:
        if (const auto pdf = VectorFile::open(file))
            return {.size = pdf->pageSize(0), .pages = pdf->pageCount()};
        return {};
    case Kind::Film:
        if (const auto film = FilmFile::open(file))
            return {.size = film->size(), .seconds = film->seconds()};
        return {};
    case Kind::Picture:
    case Kind::Other:
        return {.size = PictureFile::size(file).value_or(QSizeF())};
    }
    Q_UNREACHABLE();
}

QImage ShownFile::picture(const QString &file, const QSize &box, bool isToBeRead)
{
    switch (kind(file)) {
    case Kind::Pdf: {
        const auto pdf = VectorFile::open(file);
        return pdf ? firstPage(*pdf, box) : QImage();
    }
    case Kind::Film: {
        const auto film = FilmFile::open(file);
        return film && !film->size().isEmpty() ? poster(*film, box) : QImage();
    }
    case Kind::Picture:
        return PictureFile::read(file, box);
    case Kind::Other: {
        const QImage image = PictureFile::read(file, box);
        // What no extension claims is tried as a picture first, and as text only when that fails.
        return image.isNull() ? textPage(file, box, isToBeRead) : image;
    }
    }
    Q_UNREACHABLE();
}
