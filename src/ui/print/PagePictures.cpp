#include "ui/print/PagePictures.h"

#include "base/FileContents.h"
#include "base/Pattern.h"
#include "core/interchange/HtmlAddresses.h"
#include "core/interchange/HtmlText.h"
#include "ui/media/PictureFile.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageReader>
#include <QStringBuilder>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

/// 300 dots an inch, of which a page has 96 pixels.
constexpr double density = 300.0 / 96;

struct Picture {
    QByteArray data;
    QString type;
};

/// The file itself, where every program shows it as this one does.
std::optional<Picture> asItIs(const QString &file, const QSize &most)
{
    QImageReader reader(file);
    const QByteArray format = reader.format();
    // Before asking for the size: of a drawing, Qt would read all for that, and some drawings never end.
    if (format != "jpeg" && format != "png" && format != "gif")
        return {};
    const QSize size = reader.size();
    const bool isTooLarge = size.width() > most.width() || size.height() > most.height();
    if ((isTooLarge && format != "gif") || reader.transformation() != QImageIOHandler::TransformationNone)
        return {};
    const auto data = FileContents::read(file);
    const bool hasProfile = !data || data->contains("ICC_PROFILE") || data->contains("iCCP");
    return hasProfile ? std::nullopt : std::optional(Picture{*data, u"image/"_s + QString::fromLatin1(format)});
}

std::optional<Picture> picture(const QString &file, const QSizeF &shown)
{
    const QSize pixels = PictureFile::pixels(file).value_or(QSize());
    const QSize needed = (shown * density).toSize();
    if (auto picture = asItIs(file, needed))
        return picture;
    const bool isDrawing = file.endsWith(".svg"_L1, Qt::CaseInsensitive);
    const QImage image = PictureFile::read(file, isDrawing ? needed : needed.boundedTo(pixels));
    if (image.isNull())
        return {};
    const QByteArray format = QImageReader(file).format();
    const bool isDrawn = image.hasAlphaChannel() || format == "png" || format == "gif" || format == "bmp";
    Picture result{{}, isDrawn ? u"image/png"_s : u"image/jpeg"_s};
    QBuffer buffer(&result.data);
    image.save(&buffer, isDrawn ? "PNG" : "JPEG", isDrawn ? -1 : 92);
    return result;
}

} // namespace

QString PagePictures::replaced(const QString &page, const QString &folder, const QSizeF &room, const std::function<QString(const QByteArray &, const QString &)> &store, const std::atomic_bool *isStopped)
{
    // What a note says holds no quotes and brackets, so these are tags.
    static const Pattern tag(uR"~(<img src="([^"]*)" alt="([^"]*)"(?: width="(\d+)")?>)~");
    return tag.replace(page, [&](const Pattern::Match &match) -> QString {
        const QString file = HtmlAddresses::localFile(HtmlText::decoded(match.text(1)), folder);
        if (file.isEmpty() || (isStopped && *isStopped))
            return match.text().toString();
        QSizeF shown = PictureFile::size(file).value_or(QSizeF());
        const double width = match.text(3).toDouble();
        if (width > 0)
            shown *= width / std::max(1.0, shown.width());
        if (shown.width() > room.width() || shown.height() > room.height())
            shown.scale(room, Qt::KeepAspectRatio);
        const auto picture = shown.isEmpty() ? std::nullopt : ::picture(file, shown);
        if (!picture)
            return match.text(2).isEmpty() ? HtmlText::escaped(QFileInfo(file).fileName()) : match.text(2).toString();
        return u"<img src=\"" % store(picture->data, picture->type) % u"\" alt=\"" % match.text(2) % u"\" width=\"" % QString::number(std::max(1L, std::lround(shown.width()))) % u"\">";
    });
}

QString PagePictures::embedded(const QString &page, const QString &folder, const std::atomic_bool *isStopped)
{
    return replaced(page, folder, {paper.width(), 1e6}, [](const QByteArray &picture, const QString &type) {
        return QString(u"data:" % type % u";base64," % QString::fromLatin1(picture.toBase64()));
    }, isStopped);
}
