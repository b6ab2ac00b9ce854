/*
 * Exchanges the picture tags of a page for ones whose data a callback has stored. Tags are found
 * row by row; each row is measured against the room there is, and then every tag is written anew
 * at its size. The data are the file's own bytes where these will do, and otherwise the picture is
 * read and encoded again, no finer than its size on paper needs. Embedding is the same with a
 * callback that puts the data into the address itself.
 */
#include "ui/print/PagePictures.h"

#include "base/FileContents.h"
#include "base/Pattern.h"
#include "core/interchange/HtmlAddresses.h"
#include "core/interchange/HtmlText.h"
#include "ui/media/PictureFile.h"
#include "ui/media/PictureRow.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageReader>
#include <QStringBuilder>

#include <algorithm>
#include <cmath>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

/// 300 dots an inch, of which a page has 96 pixels.
constexpr double density = 300.0 / 96;

// Encoded bytes, with the media type that belongs to them.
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
    // A GIF may be larger than needed, since encoding it again would leave a single still picture.
    // A picture that has to be turned isn't taken as it is, because its bytes would leave the
    // turning to whoever shows them.
    const bool isTooLarge = size.width() > most.width() || size.height() > most.height();
    if ((isTooLarge && format != "gif") || reader.transformation() != QImageIOHandler::TransformationNone)
        return {};
    const auto data = FileContents::read(file);
    // Looks for the names under which JPEG and PNG keep a colour profile. A file that can't be
    // read counts as having one, so that `data` is only used when it is there.
    const bool hasProfile = !data || data->contains("ICC_PROFILE") || data->contains("iCCP");
    return hasProfile ? std::nullopt : std::optional(Picture{*data, u"image/"_s + QString::fromLatin1(format)});
}

std::optional<Picture> picture(const QString &file, const QSizeF &shown)
{
    const QSize pixels = PictureFile::pixels(file).value_or(QSize());
    // Shown at 320 by 160, a picture needs 1000 by 500 dots. One of 800 by 400 isn't enlarged to
    // that; only a drawing is read at the full size, as it has no pixels of its own.
    const QSize needed = (shown * density).toSize();
    if (auto picture = asItIs(file, needed))
        return picture;
    const bool isDrawing = file.endsWith(".svg"_L1, Qt::CaseInsensitive);
    const QImage image = PictureFile::read(file, isDrawing ? needed : needed.boundedTo(pixels));
    if (image.isNull())
        return {};
    const QByteArray format = QImageReader(file).format();
    // JPEG knows no transparency and blurs sharp edges, so it is left to what came without either.
    const bool isDrawn = image.hasAlphaChannel() || format == "png" || format == "gif" || format == "bmp";
    Picture result{{}, isDrawn ? u"image/png"_s : u"image/jpeg"_s};
    QBuffer buffer(&result.data);
    image.save(&buffer, isDrawn ? "PNG" : "JPEG", isDrawn ? -1 : 92);
    return result;
}

// One tag on its way through measure(), which fills in size and share, to html(). A width of 0
// means that the note fixes none.
struct Shown {
    Pattern::Match tag;
    QString file;
    double width = 0; ///< as the note fixes it
    QSizeF size = {};
    double share = 1; ///< of the row that it stands in
};

/// Those beside each other are equally high, as in the note. Of wide ones below each other, two fit on a page.
void measure(QList<Shown> &row, const QSizeF &room, bool isInStack)
{
    constexpr double half = 0.57; // with the room below a heading
    QList<PictureRow::Picture> sizes;
    for (Shown &picture : row) {
        picture.size = picture.file.isEmpty() ? QSizeF() : PictureFile::size(picture.file).value_or(QSizeF());
        // The height follows: 800 by 600 with a width of 400 becomes 400 by 300. The lower bound
        // of 1 keeps an empty size from dividing by zero.
        if (picture.width > 0)
            picture.size *= picture.width / std::max(1.0, picture.size.width());
        const bool isWide = picture.size.width() > picture.size.height();
        // With a room of 665 by 790, a picture of 1330 by 1000 becomes 665 by 500 alone, but about
        // 599 by 450 in a stack.
        const QSizeF most(room.width(), room.height() * (isInStack && isWide ? half : 1));
        if (picture.size.width() > most.width() || picture.size.height() > most.height())
            picture.size.scale(most, Qt::KeepAspectRatio);
        sizes.append({picture.size});
    }
    // A single picture keeps its share of 1, for which html() writes no limit.
    if (row.size() == 1)
        return;
    const QList<QSize> shared = PictureRow::sizes(sizes, {room.width(), room.width()});
    const double total = std::accumulate(shared.begin(), shared.end(), 0.0, [](double sum, const QSize &size) { return sum + size.width(); });
    for (qsizetype i = 0; i < row.size() && total > 0; ++i) {
        row[i].size = shared[i];
        // Widths of 400 and 200 give shares of two thirds and one third, written as 66.67% and
        // 33.33%.
        row[i].share = shared[i].width() / total;
    }
}

QString html(const Shown &shown, const std::function<QString(const QByteArray &, const QString &)> &store)
{
    // Both are still escaped as in the page: the address is decoded before it is judged, while the
    // label can go back as it is. A file name is raw and has to be escaped.
    const QStringView address = shown.tag.text(1), label = shown.tag.text(2);
    if (shown.file.isEmpty() && !HtmlAddresses::isLocal(HtmlText::decoded(address)))
        return shown.tag.text().toString();
    // Without a size the file isn't even opened here, and its name or label stands in.
    const auto picture = shown.size.isEmpty() ? std::nullopt : ::picture(shown.file, shown.size);
    if (!picture)
        return label.isEmpty() ? HtmlText::escaped(QFileInfo(shown.file).fileName()) : label.toString();
    // Where the page is narrower, they still stand beside each other.
    const QString most = shown.share < 1 ? u" style=\"max-width:calc(%1% - 3px)\""_s.arg(100 * shown.share, 0, 'f', 2) : QString();
    // Only the width is given, so that the height follows when the page narrows it.
    return u"<img src=\"" % store(picture->data, picture->type) % u"\" alt=\"" % label % u"\" width=\"" % QString::number(std::max(1L, std::lround(shown.size.width()))) % u'"' % most % u'>';
}

} // namespace

QString PagePictures::replaced(const QString &page, const QString &folder, const QSizeF &room, const std::function<QString(const QByteArray &, const QString &)> &store, const std::atomic_bool *isStopped)
{
    // What a note says holds no quotes and brackets, so these are tags.
    static const Pattern row(uR"~(<img src="[^"]*" alt="[^"]*"(?: width="\d+")?>(?:[ \t]+<img src="[^"]*" alt="[^"]*"(?: width="\d+")?>)*)~");
    static const Pattern tag(uR"~(<img src="([^"]*)" alt="([^"]*)"(?: width="(\d+)")?>)~");
    qsizetype end = -1; // of the last row
    return row.replace(page, [&](const Pattern::Match &pictures) -> QString {
        const TextRange place = pictures.range();
        constexpr QStringView lineEnd = u"<br>\n";
        // A row that ends at 100 has the next one below it if that begins at 105, behind the five
        // signs of the line end. This relies on rows coming in the order of the page.
        const bool isBelow = std::exchange(end, place.end()) + lineEnd.size() == place.location;
        // Looking ahead as well lets the first row of a stack know that it is in one.
        const bool isInStack = isBelow || QStringView(page).sliced(place.end()).startsWith(u"<br>\n<img ");
        if (isStopped && *isStopped)
            return pictures.text().toString();
        QList<Shown> shown;
        for (const Pattern::Match &match : tag.matches(pictures.text()))
            shown.append({match, HtmlAddresses::localFile(HtmlText::decoded(match.text(1)), folder), match.text(3).toDouble()});
        measure(shown, room, isInStack);
        QStringList tags;
        for (const Shown &picture : std::as_const(shown))
            tags += html(picture, store);
        return tags.join(u' ');
    });
}

QString PagePictures::embedded(const QString &page, const QString &folder, const std::atomic_bool *isStopped)
{
    // Without pages only the width limits a picture, so the height is as good as endless.
    return replaced(page, folder, {paper.width(), 1e6}, [](const QByteArray &picture, const QString &type) {
        return QString(u"data:" % type % u";base64," % QString::fromLatin1(picture.toBase64()));
    }, isStopped);
}
