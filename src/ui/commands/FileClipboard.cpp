#include "ui/commands/FileClipboard.h"

#include "ui/commands/CopiedData.h"

#include <QImageReader>
#include <QMimeData>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

class LatePicture : public QMimeData {
public:
    explicit LatePicture(const QString &file)
        : m_file(file)
    {
    }
    QStringList formats() const override { return {u"application/x-qt-image"_s}; }
    bool hasFormat(const QString &format) const override { return formats().contains(format); }

protected:
    QVariant retrieveData(const QString &format, QMetaType type) const override
    {
        if (!hasFormat(format))
            return QMimeData::retrieveData(format, type);
        if (m_image.isNull()) {
            QImageReader reader(m_file);
            reader.setAutoTransform(true);
            m_image = reader.read();
        }
        return m_image;
    }

private:
    const QString m_file;
    mutable QImage m_image;
};

} // namespace

void FileClipboard::copyFiles(const QStringList &files)
{
    QList<QUrl> addresses;
    for (const QString &file : files)
        addresses.append(QUrl::fromLocalFile(file));
    auto data = std::make_unique<QMimeData>();
    data->setUrls(addresses);
    // Some file managers only take what says that it is to be copied.
    QByteArray copied = "copy";
    for (const QUrl &address : std::as_const(addresses))
        copied += '\n' + address.toEncoded();
    data->setData(u"x-special/gnome-copied-files"_s, copied);
    copyData(std::move(data));
}

void FileClipboard::copyPaths(const QStringList &files) { copyText(files.join(u'\n')); }

void FileClipboard::copyPicture(const QString &file)
{
    QImageReader reader(file);
    reader.canRead() ? copyData(std::make_unique<LatePicture>(file)) : copyFiles({file});
}
