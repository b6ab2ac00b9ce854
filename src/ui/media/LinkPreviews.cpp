/*
 * Answers for web addresses from memory, then from the disk, and on fetch from the web. The maps
 * belong to the main thread; PageFetch and the writing of files run on m_thread, and results come
 * back as queued calls to finish. There they enter m_known or m_failed, and whoever waits in
 * m_waiting is told. A failure is remembered only while a network seems to be there, so that being
 * offline doesn't rule a page out.
 */
#include "ui/media/LinkPreviews.h"

#include "base/AppIdentity.h"
#include "base/Characters.h"
#include "base/FileWriter.h"
#include "ui/media/PageFetch.h"

#include <QBuffer>
#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QHostAddress>
#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkAccessManager>
#include <QPointer>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr auto imageEnding = ".png"_L1;
constexpr auto iconEnding = "-icon.png"_L1;

/// Without a network, a failure says nothing about the page.
bool isInReach(const QString &address)
{
    // The own machine answers without any route.
    if (QHostAddress(QUrl(address).host()).isLoopback())
        return true;
    QFile routes(u"/proc/net/route"_s);
    // Where the routes can't be read, a network is assumed, and failures count.
    if (!routes.open(QIODevice::ReadOnly))
        return true;
    const QList<QByteArray> lines = routes.readAll().split('\n');
    // Field 1 of a row is the destination, in hexadecimal; all zeros are the default route.
    return std::ranges::any_of(lines, [](const QByteArray &line) { return line.split('\t').value(1) == "00000000"; }); // to everywhere
}

/// A picture that can't be kept is left out.
QString written(const QImage &image, const QString &file)
{
    // Encoded in memory first, so that an image that fails to encode leaves no file.
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    return !image.isNull() && image.save(&buffer, "png") && FileWriter::write(file, buffer.data()) ? file : QString();
}

LinkPreview keep(const PageFetch::Page &page, const QString &address, const QString &file)
{
    // The pictures are written before the description. stored goes by the description, so a run
    // that ends in between leaves a page that counts as unknown.
    const LinkPreview preview{page.title, written(page.image, file + imageEnding), written(page.icon, file + iconEnding)};
    QJsonObject object{{u"url"_s, address}};
    if (!page.title.isEmpty())
        object.insert(u"title"_s, page.title);
    // Without the file, the next run asks the web again.
    (void)FileWriter::write(file + ".json"_L1, QJsonDocument(object).toJson(QJsonDocument::Compact));
    return preview;
}

} // namespace

LinkPreviews &LinkPreviews::shared()
{
    static QPointer<LinkPreviews> previews;
    // The application owns the object, and the QPointer turns null when it is deleted, so no
    // dangling pointer is handed out.
    if (!previews)
        previews = new LinkPreviews(AppIdentity::cachesFolder() + "/LinkPreviews"_L1, std::chrono::seconds(15), qApp);
    return *previews;
}

LinkPreviews::LinkPreviews(const QString &folder, std::chrono::milliseconds limit, QObject *parent)
    : QObject(parent), m_folder(folder), m_limit(limit)
{
}

LinkPreviews::~LinkPreviews()
{
    // The thread's work reads m_folder and m_limit, so it has to end before the members go. Its
    // finished signal also deletes m_web.
    m_thread.quit();
    m_thread.wait();
}

std::optional<LinkPreview> LinkPreviews::preview(const QString &address)
{
    const auto known = m_known.constFind(address);
    // A miss is kept too, as an empty value, so the disk is asked once for an address.
    return known != m_known.constEnd() ? *known : *m_known.insert(address, stored(address));
}

void LinkPreviews::fetch(const QString &address, const Then &then)
{
    const auto known = preview(address);
    const QUrl url(address, QUrl::StrictMode);
    if (!known && !PageFetch::isWebAddress(url))
        m_failed.insert(address);
    if (known || m_failed.contains(address)) {
        if (then)
            then(known);
        return;
    }
    // Read before the next line, whose operator[] creates the entry and would make every fetch
    // look as if it were running.
    const bool isRunning = m_waiting.contains(address);
    QList<Then> &waiting = m_waiting[address];
    if (then)
        waiting.append(then);
    if (isRunning)
        return;

    if (!m_web) {
        // Made without a parent, as an object with one can't move to another thread.
        m_web = new QNetworkAccessManager;
        m_web->moveToThread(&m_thread);
        connect(&m_thread, &QThread::finished, m_web, &QObject::deleteLater);
        m_thread.start(QThread::LowPriority);
    }
    // Runs on m_thread, where m_web lives. The file's name is worked out here beforehand and
    // copied along.
    QMetaObject::invokeMethod(m_web, [this, address, url, file = file(address)] {
        QDir().mkpath(m_folder);
        auto *fetch = new PageFetch(static_cast<QNetworkAccessManager &>(*m_web), url, m_limit, [=, this](const auto &page, bool isComplete) {
            std::optional<LinkPreview> preview;
            // An incomplete page passes on its title alone and isn't written, so the disk never
            // holds a description whose pictures were still to come.
            if (page)
                preview = isComplete ? keep(*page, address, file) : LinkPreview{.title = page->title};
            // Queued, because finish changes maps that the main thread reads without a lock.
            QMetaObject::invokeMethod(this, [=, this] { finish(address, preview); }, Qt::QueuedConnection);
        });
        fetch->setParent(m_web);
    });
}

QString LinkPreviews::file(const QString &address) const
{
    // A hash gives any address a valid name of fixed length; 32 hexadecimal digits are 128 bits.
    // Another scheme would no longer find what is on the disk.
    return m_folder + u'/' + QString::fromLatin1(QCryptographicHash::hash(address.toUtf8(), QCryptographicHash::Sha256).toHex().first(32));
}

std::optional<LinkPreview> LinkPreviews::stored(const QString &address) const
{
    const QString file = this->file(address);
    QFile description(file + ".json"_L1);
    if (!description.open(QIODevice::ReadOnly))
        return {};
    const QJsonDocument document = QJsonDocument::fromJson(description.readAll());
    if (!document.isObject())
        return {};
    const auto existing = [&](QLatin1StringView ending) { return QFile::exists(file + ending) ? file + ending : QString(); };
    // The title is cut here as well, since the file may hold a longer one. A picture that is gone
    // is left out, and the rest still counts.
    return LinkPreview{Characters::prefix(document[u"title"_s].toString(), PageHead::longestTitle).toString(), existing(imageEnding), existing(iconEnding)};
}

void LinkPreviews::finish(const QString &address, const std::optional<LinkPreview> &preview)
{
    if (preview) {
        m_known.insert(address, preview);
        emit loaded(address);
    } else if (isInReach(address)) {
        m_failed.insert(address);
    }
    // Taking the list out first lets a callback call fetch for the same address again. A second
    // result for the page finds no list, so no callback runs twice.
    for (const Then &then : m_waiting.take(address))
        then(preview);
}
