/*
 * Sorts files into notes, pictures, films and recordings by their extension alone, without opening
 * them; the sets are built at the first call and shared after that.
 */
#include "core/markdown/FileExtensions.h"

#include <QMimeDatabase>

using namespace Qt::StringLiterals;

const QSet<QString> &markdownExtensions()
{
    static const QSet extensions{u"md"_s, u"markdown"_s, u"mdown"_s, u"txt"_s};
    return extensions;
}

const QSet<QString> &videoExtensions()
{
    static const QSet extensions{u"mov"_s, u"mp4"_s, u"m4v"_s};
    return extensions;
}

const QSet<QString> &imageExtensions()
{
    static const QSet extensions{u"png"_s, u"jpg"_s, u"jpeg"_s, u"gif"_s, u"heic"_s, u"webp"_s, u"tiff"_s, u"tif"_s, u"bmp"_s, u"svg"_s};
    return extensions;
}

bool isCollectedMedia(QStringView path)
{
    // Without a dot, `lastIndexOf` gives -1 and the whole path is compared.
    const QString extension = path.sliced(path.lastIndexOf(u'.') + 1).toString().toLower();
    return imageExtensions().contains(extension) || videoExtensions().contains(extension) || extension == u"pdf";
}

bool isAudio(const QString &extension)
{
    // The MIME database sees only a made-up name such as "a.mp3", so its list decides what is a
    // recording.
    return !extension.isEmpty()
        && QMimeDatabase().mimeTypeForFile(u"a."_s + extension.toLower(), QMimeDatabase::MatchExtension).name().startsWith("audio/"_L1);
}
