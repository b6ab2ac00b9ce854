/*
 * Fetches a page, reads its head, then gets its picture and icon, and reports through m_then. The
 * constructor starts get() for the page, takePage() makes m_page of the answer, and getPicture()
 * asks mayLead() before it starts get() for a picture. m_running counts the requests and address
 * checks under way; when it is back at 0, finishWhenDone() reports for the last time and deletes
 * the object. All requests share one deadline.
 */
#include "ui/media/PageFetch.h"

#include "base/AppIdentity.h"

#include <QBuffer>
#include <QHostInfo>
#include <QImageReader>
#include <QNetworkReply>
#include <QTimer>

#include <algorithm>
#include <memory>

using namespace Qt::StringLiterals;

namespace {

// 2 MiB. A longer page is cut here and its beginning still used, whereas a picture that reaches
// its own limit is dropped.
constexpr qsizetype largestHead = 2 << 20;
constexpr qsizetype largestPicture = 10 << 20;
constexpr int pictureSide = 480;
constexpr qint64 mostPixels = 50'000'000;

/// Drawings are left out: they may refer to anything.
QImage picture(QByteArray data)
{
    QBuffer buffer(&data);
    buffer.open(QIODevice::ReadOnly);
    QImageReader reader(&buffer);
    reader.setAutoTransform(true);
    const QSize size = reader.size();
    // The size is checked before any pixels are decoded: 10000 by 5000 just passes. A size that
    // the reader can't tell is empty and gives a null image.
    if (reader.format().startsWith("svg") || size.isEmpty() || qint64(size.width()) * size.height() > mostPixels)
        return {};
    // 1200 by 630 becomes 480 by 252. A strip of 5000 by 2 would be scaled to a height of 0, so
    // each side is kept at 1 or more.
    if (std::max(size.width(), size.height()) > pictureSide)
        reader.setScaledSize(size.scaled(pictureSide, pictureSide, Qt::KeepAspectRatio).expandedTo({1, 1}));
    return reader.read();
}

/// This computer, or one of its network.
bool isNearby(QHostAddress address)
{
    bool isVersion4 = false;
    if (const quint32 number = address.toIPv4Address(&isVersion4); isVersion4)
        address = QHostAddress(number); // it may be wrapped in one of version 6
    static const QList<QPair<QHostAddress, int>> networks{
        QHostAddress::parseSubnet(u"0.0.0.0/8"_s), QHostAddress::parseSubnet(u"10.0.0.0/8"_s), QHostAddress::parseSubnet(u"172.16.0.0/12"_s),
        QHostAddress::parseSubnet(u"192.168.0.0/16"_s)};
    return address.isLoopback() || address.isLinkLocal() || address.isSiteLocal() || address.isUniqueLocalUnicast() || address == QHostAddress(QHostAddress::AnyIPv6)
        || std::ranges::any_of(networks, [&](const auto &network) { return address.isInSubnet(network); });
}

/// Whether a page may have this address asked: what is nearby often trusts whoever can reach it, and no page of the wide web has any
/// business there. `then` is called while `context` lives.
void mayLead(const QUrl &page, const QUrl &target, QObject *context, const std::function<void(bool)> &then)
{
    // The same host needs no lookup, and `then` is called before this function returns; otherwise
    // it is called later.
    if (page.host() == target.host())
        return then(true);
    const auto lookUp = [context](const QUrl &address, const std::function<void(bool isNearby)> &then) {
        QHostInfo::lookupHost(address.host(), context, [then](const QHostInfo &host) { then(std::ranges::any_of(host.addresses(), isNearby)); });
    };
    // A target that isn't nearby is allowed without a look at the page. For a nearby one the
    // answer is whether the page is nearby too: a page of the local network may lead to a
    // neighbour, a public one may not.
    lookUp(target, [=](bool isNearby) { isNearby ? lookUp(page, then) : then(true); });
}

} // namespace

bool PageFetch::isWebAddress(const QUrl &address)
{
    return address.isValid() && !address.host().isEmpty() && (address.scheme() == "https"_L1 || address.scheme() == "http"_L1);
}

PageFetch::PageFetch(QNetworkAccessManager &network, const QUrl &address, std::chrono::milliseconds limit, Then then)
    : m_network(network), m_deadline(limit), m_then(std::move(then))
{
    get(address, largestHead, [this](QNetworkReply &reply, const QByteArray &html) { takePage(reply, html); });
}

void PageFetch::get(const QUrl &address, qsizetype mostBytes, const std::function<void(QNetworkReply &, const QByteArray &)> &then)
{
    QNetworkRequest request(address);
    request.setHeader(QNetworkRequest::UserAgentHeader, u"Mozilla/5.0 (compatible; Vantu)"_s);
    request.setRawHeader("Accept-Language", AppIdentity::preferredLanguage().toLatin1());
    // With this policy a redirect waits until redirectAllowed is emitted, which leaves time for
    // the lookups of mayLead().
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::UserVerifiedRedirectPolicy);
    request.setMaximumRedirectsAllowed(10);
    // Whoever is asked learns nothing from earlier visits.
    request.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    request.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);

    ++m_running;
    QNetworkReply *reply = m_network.get(request);
    // What remains of the common time limit, not a new one. With the reply as context, the timer
    // does nothing once the reply is gone.
    QTimer::singleShot(int(m_deadline.remainingTime()), reply, &QNetworkReply::abort);
    connect(reply, &QNetworkReply::redirected, reply, [reply](const QUrl &target) {
        if (!isWebAddress(target))
            return reply->abort();
        mayLead(reply->url(), target, reply, [reply](bool may) { may ? emit reply->redirectAllowed() : reply->abort(); });
    });
    const auto data = std::make_shared<QByteArray>();
    // abort() ends the reply with an error in any case; this tells a reply that was cut at its
    // limit, and is still used, from one that failed or ran out of time.
    const auto isEnough = std::make_shared<bool>(false);
    connect(reply, &QNetworkReply::readyRead, reply, [=] {
        data->append(reply->read(mostBytes - data->size()));
        if (data->size() >= mostBytes) {
            *isEnough = true;
            reply->abort();
        }
    });
    connect(reply, &QNetworkReply::finished, this, [=, this] {
        reply->deleteLater();
        if (reply->error() == QNetworkReply::NoError || *isEnough)
            then(*reply, *data);
        // Only after `then`: takePage() starts the pictures in there, and the count must not touch
        // 0 before they are included.
        --m_running;
        finishWhenDone();
    });
}

void PageFetch::takePage(QNetworkReply &reply, const QByteArray &html)
{
    const QByteArray type = reply.header(QNetworkRequest::ContentTypeHeader).toByteArray();
    const PageHead head = PageHead::read(html, type, reply.url());
    // Has to be set before getPicture(), whose results are written into it.
    m_page = Page{.title = head.title};
    getPicture(head.image, reply.url(), &Page::image);
    // The page's own request still counts as one, so more than one means that pictures are on
    // their way. Otherwise the final report follows at once and this one would be superfluous.
    getPicture(head.icon, reply.url(), &Page::icon);
    if (m_running > 1)
        m_then(m_page, false);
}

void PageFetch::getPicture(const QUrl &address, const QUrl &page, QImage Page::*picture)
{
    if (!isWebAddress(address))
        return;
    // The address check counts as well, or the object could finish and be deleted during the
    // lookup. get() adds its own count before this one is given back.
    ++m_running;
    mayLead(page, address, this, [=, this](bool may) {
        if (may) {
            get(address, largestPicture, [this, picture](QNetworkReply &, const QByteArray &data) {
                // Data that fills the limit was cut off, so the image stays null.
                if (data.size() < largestPicture)
                    (*m_page).*picture = ::picture(data);
            });
        }
        --m_running;
        finishWhenDone();
    });
}

void PageFetch::finishWhenDone()
{
    if (m_running > 0)
        return;
    // m_page is still empty if the page itself couldn't be had.
    m_then(m_page, true);
    // Not at once, since the callers are still running in handlers of this object.
    deleteLater();
}
