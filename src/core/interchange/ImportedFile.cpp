/*
 * Identifies files by a hash of their bytes, unpacks those that an address carries in itself, and
 * finds an ending to store them under.
 */
#include "core/interchange/ImportedFile.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QHash>

#include <algorithm>

using namespace Qt::StringLiterals;

QString ImportedFile::keyOf(const QByteArray &data)
{
    return QString::fromLatin1(QCryptographicHash::hash(data, QCryptographicHash::Md5).toHex());
}

std::optional<ImportedFile> ImportedFile::embedded(const QString &address)
{
    const qsizetype comma = address.indexOf(u',');
    // Without a comma indexOf gives -1; the head is then empty and fails the test below.
    const QStringView head = QStringView(address).first(std::max<qsizetype>(0, comma));
    if (!head.startsWith(u"data:") || !head.endsWith(u";base64"))
        return {};
    const QByteArray data = QByteArray::fromBase64(QStringView(address).sliced(comma + 1).toLatin1());
    if (data.isEmpty())
        return {};
    // In "data:image/png;base64,…" the comma is at 21: without its first 5 and last 7 characters,
    // the head leaves the 9 of "image/png".
    return ImportedFile{keyOf(data), data, head.sliced(5).chopped(7).toString(), {}};
}

QString ImportedFile::extension() const
{
    static const QHash<QString, QString> extensions = {
        {u"image/jpeg"_s, u"jpg"_s},      {u"image/jpg"_s, u"jpg"_s},       {u"image/png"_s, u"png"_s},
        {u"image/gif"_s, u"gif"_s},       {u"image/heic"_s, u"heic"_s},     {u"image/webp"_s, u"webp"_s},
        {u"image/tiff"_s, u"tiff"_s},     {u"image/bmp"_s, u"bmp"_s},         {u"image/svg+xml"_s, u"svg"_s},   {u"application/pdf"_s, u"pdf"_s},
        {u"video/mp4"_s, u"mp4"_s},       {u"video/quicktime"_s, u"mov"_s}, {u"audio/mpeg"_s, u"mp3"_s},
        {u"audio/mp4"_s, u"m4a"_s},       {u"audio/x-m4a"_s, u"m4a"_s},
    };
    const QString own = QFileInfo(name).suffix().toLower();
    const auto isPartOfName = [](QChar unit) { return unit.isLetterOrNumber(); };
    // A suffix counts only if it is short and all letters or digits: "Scan.PDF" gives "pdf", but
    // "Notes 1. draft" has a space in its suffix and goes by type, where an unlisted one gives
    // "dat".
    if (!own.isEmpty() && own.size() <= 10 && std::ranges::all_of(own, isPartOfName))
        return own;
    return extensions.value(mimeType.toLower(), u"dat"_s);
}
