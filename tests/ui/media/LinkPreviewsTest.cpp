/*
 * Checks how previews of linked pages are read, fetched, kept and refused. PageHead::read() is
 * tested on bytes alone. For LinkPreviews, a Site on this computer gives the prepared answers and
 * notes each request, so a test can tell both what a caller received and what was asked for on the
 * way. A fetch first reports the page and later its pictures, which is why many checks wait for a
 * second event. Results are kept in the folder given to LinkPreviews, and a second object on that
 * folder shows what was stored.
 */
#include "ui/media/LinkPreviews.h"
#include "ui/media/PageHead.h"

#include <QFile>
#include <QImage>
#include <QNetworkProxy>
#include <QBuffer>
#include <QSignalSpy>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// A few pages on this computer, and who asked for them.
class Site : public QTcpServer {
public:
    Site()
    {
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, this, [this] {
            QTcpSocket *socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, this, [this, socket] {
                // The second word of the request line, as in "GET /a HTTP/1.1". A client that
                // takes this server for its proxy sends the whole address there, which then is the
                // key to the answer.
                const QByteArray path = socket->readAll().split(' ').value(1);
                // Noted before the answer is looked up, so that requests left hanging are counted
                // too.
                asked.append(path);
                if (!answers.contains(path))
                    return; // hangs
                socket->write(answers[path]);
                socket->disconnectFromHost();
            });
        });
    }

    QString address(const QString &path) const { return u"http://127.0.0.1:%1%2"_s.arg(serverPort()).arg(path); }
    static QByteArray page(const QByteArray &content, const QByteArray &type = "text/html; charset=utf-8")
    {
        return "HTTP/1.1 200 OK\r\nContent-Type: " + type + "\r\nContent-Length: " + QByteArray::number(content.size()) + "\r\n\r\n" + content;
    }
    static QByteArray redirect(const QString &target) { return "HTTP/1.1 302 Found\r\nContent-Length: 0\r\nLocation: " + target.toUtf8() + "\r\n\r\n"; }

    // Whole responses, headers included, by what was asked for. What isn't in here gets no answer,
    // and its connection stays open.
    QHash<QByteArray, QByteArray> answers;
    QByteArrayList asked;
};

QByteArray png(int width, int height)
{
    QImage image(width, height, QImage::Format_RGB32);
    // A new image has undefined content until it's filled.
    image.fill(Qt::red);
    QBuffer buffer;
    image.save(&buffer, "png");
    return buffer.data();
}

} // namespace

class LinkPreviewsTest : public QObject {
    Q_OBJECT
private slots:
    void pageHeads_data()
    {
        QTest::addColumn<QByteArray>("html");
        QTest::addColumn<QByteArray>("type");
        QTest::addColumn<QString>("title");
        QTest::addColumn<QString>("image");
        QTest::addColumn<QString>("icon");
        // Expected wherever the page names no icon: the usual place at the root of its host.
        const QString usualIcon = u"https://example.com/favicon.ico"_s;
        const auto row = [](const char *name, const QByteArray &html, const QByteArray &type, const QString &title, const QString &image, const QString &icon) {
            QTest::newRow(name) << html << type << title << image << icon;
        };
        // Entities are decoded, and runs of spaces and line breaks become one space.
        row("title", "<title>\n A &amp; B\n&lt;C&gt; </title>", "", u"A & B <C>"_s, u""_s, usualIcon);
        // The title for sharing goes before the page's own, whatever the order or quoting of the
        // attributes. Addresses are resolved against /a/b, so "../i.png" ends up at the root. Of
        // the two icons, the PNG is expected and not the SVG.
        row("for sharing", "<TITLE>x</TITLE><meta content='a \"b\" &gt; c' property=og:title><meta property=\"og:image\" content=\"../i.png?a=1&amp;b=2\">"
                           "<link rel=\"icon\" href=\"i.svg\"><link href=/i.png rel=\"shortcut icon\">", "",
            u"a \"b\" > c"_s, u"https://example.com/i.png?a=1&b=2"_s, u"https://example.com/i.png"_s);
        row("not the page's own words", "<!-- <title>a</title> --><script>'<title>b</title>'</script><title>c</title><body><title>d</title>", "", u"c"_s, u""_s, usualIcon);
        row("Shift_JIS by its header", "<title>\x93\xfa\x96\x7b</title>", "text/html; charset=Shift_JIS", u"日本"_s, u""_s, usualIcon);
        // The header names no encoding here, so the one in the page's own meta tag counts.
        row("EUC-JP by itself", "<meta charset=\"euc-jp\"><title>\xc6\xfc\xcb\xdc</title>", "text/html", u"日本"_s, u""_s, usualIcon);
        // Cut off within an attribute: the unfinished value isn't used, and reading still comes to
        // an end.
        row("broken", "<meta property=\"og:title\" content=\"a", "", u""_s, u""_s, usualIcon);
    }
    void pageHeads()
    {
        QFETCH(QByteArray, html);
        QFETCH(QByteArray, type);
        const PageHead head = PageHead::read(html, type, QUrl(u"https://example.com/a/b"_s));
        QTEST(head.title, "title");
        QTEST(head.image.toString(), "image");
        QTEST(head.icon.toString(), "icon");
    }

    void oneFetchServesAll()
    {
        Site site;
        site.answers["/a"] = Site::page("<title>日本</title><meta property=og:image content=/i.png>");
        site.answers["/i.png"] = Site::page(png(1200, 630), "image/png");
        site.answers["/favicon.ico"] = Site::page(png(32, 32), "image/png");
        const QTemporaryDir folder;
        const QString address = site.address(u"/a"_s);
        QStringList order;
        std::optional<LinkPreview> preview;
        {
            LinkPreviews previews(folder.path());
            QVERIFY(!previews.preview(address));
            connect(&previews, &LinkPreviews::loaded, this, [&] { order.append(u"loaded"_s); });
            // Both are asked for before the event loop runs again, so the second finds the first
            // still under way and has to share its request.
            for (const QString &name : {u"1"_s, u"2"_s})
                previews.fetch(address, [&order, name](const auto &found) { order.append(name + found.value_or(LinkPreview()).title); });
            // The page is announced first, then the callers are answered in the order they asked,
            // and the last signal is for the pictures.
            QTRY_COMPARE(order, (QStringList{u"loaded"_s, u"1日本"_s, u"2日本"_s, u"loaded"_s}));
            preview = previews.preview(address);
            // Scaled down to a width of 480: 630 * 480 / 1200 = 252. The icon is small enough to
            // stay as it is.
            QCOMPARE(QImage(preview->image).size(), QSize(480, 252));
            QCOMPARE(QImage(preview->icon).size(), QSize(32, 32));
            QCOMPARE(site.asked.count("/a"), 1);
        }
        // A new object on the same folder knows the preview without fetching, with the same title
        // and the same picture files.
        QCOMPARE(LinkPreviews(folder.path()).preview(address), preview);
    }

    void whatFailsFailsOnce()
    {
        Site site;
        site.answers["/missing"] = "HTTP/1.1 404 Not Found\r\nContent-Length: 14\r\n\r\n<title>a</title>";
        const QTemporaryDir folder;
        QFile secret(folder.filePath(u"secret.html"_s));
        QVERIFY(secret.open(QIODevice::WriteOnly));
        secret.write("<title>secret</title>");
        secret.close();
        const QString file = QUrl::fromLocalFile(secret.fileName()).toString();
        // A page may not lead to a file on this computer.
        site.answers["/away"] = Site::redirect(file);

        // Short, so that the address that hangs is given up within the time QTRY_COMPARE waits.
        LinkPreviews previews(folder.path(), 1s);
        // Besides the three on the site there are a file asked for directly and an address that
        // isn't valid because of the space in its host.
        for (const QString &address : {site.address(u"/missing"_s), site.address(u"/away"_s), site.address(u"/hangs"_s), file, u"http://a b/"_s}) {
            for (int i = 0; i < 2; ++i) {
                int answers = 0;
                // A failure adds 1 and a find 100, so a total of 1 means one answer, and that it
                // was empty.
                previews.fetch(address, [&](const auto &found) { answers += found ? 100 : 1; });
                QTRY_COMPARE(answers, 1);
            }
        }
        // Each was asked for once although it was fetched twice, so failures are remembered as
        // well.
        QCOMPARE(site.asked, (QByteArrayList{"/missing", "/away", "/hangs"}));
    }

    void noPageLeadsHome()
    {
        Site site; // and everybody's proxy
        // Every request now comes to the site, whatever its host, so that pages elsewhere can be
        // played without a network.
        QNetworkProxy::setApplicationProxy({QNetworkProxy::HttpProxy, u"127.0.0.1"_s, site.serverPort()});
        // Also runs when a check fails and returns early. Declared after the site, it takes the
        // proxy back before the server is gone.
        const auto release = qScopeGuard([] { QNetworkProxy::setApplicationProxy(QNetworkProxy::NoProxy); });
        // An outside page that redirects to this computer; that step may not be taken.
        site.answers["http://192.0.2.1/away"] = Site::redirect(u"http://127.0.0.1:631/"_s);
        // Its picture is in a private network, with the IPv4 address written in IPv6 form, which
        // has to be recognised too.
        site.answers["http://192.0.2.1/page"] = Site::page("<title>a</title><meta property=og:image content='http://[::ffff:10.0.0.1]/i.png'>");
        // From one private address to another is allowed: who links to a page at home may be led
        // on there.
        site.answers["http://10.0.0.2/here"] = Site::redirect(u"http://10.0.0.3/there"_s);
        site.answers["http://10.0.0.3/there"] = Site::page("<title>b</title>");
        const QTemporaryDir folder;
        LinkPreviews previews(folder.path(), 3s);
        int answers = 0;
        for (const QString &address : {u"http://192.0.2.1/away"_s, u"http://192.0.2.1/page"_s, u"http://10.0.0.2/here"_s})
            previews.fetch(address, [&](const auto &) { ++answers; });
        QTRY_COMPARE(answers, 3);
        // The icon is asked for after the page has been read, so by now its pictures have had
        // their turn and the check for forbidden addresses means something.
        QTRY_VERIFY(site.asked.contains("http://192.0.2.1/favicon.ico"));
        QTRY_VERIFY(site.asked.contains("http://10.0.0.3/there"));
        QVERIFY(std::ranges::none_of(site.asked, [](const QByteArray &address) { return address.contains("127.0.0.1") || address.contains("[::"); }));
    }

    void picturesDontDelayThePage()
    {
        Site site;
        const QTemporaryDir folder;
        site.answers["/there"] = Site::page("<title>a</title><meta property=og:image content=/hangs><link rel=icon href='file:///usr/share/pixmaps/debian-logo.png'>");
        site.answers["/here"] = Site::redirect(site.address(u"/there"_s));
        const QString address = site.address(u"/here"_s);
        {
            // Far longer than QTRY_COMPARE waits, so the title can't have come from giving up on
            // the picture.
            LinkPreviews previews(folder.path(), 60s);
            const QSignalSpy loaded(&previews, &LinkPreviews::loaded);
            previews.fetch(address);
            // Found under the address that was asked for and not the one it redirects to. The
            // picture is still awaited, and the icon names a local file, so both are empty.
            QTRY_COMPARE(previews.preview(address), LinkPreview{.title = u"a"_s});
            QCOMPARE(loaded.size(), 1);
            // The sockets are children of the server. Those still waiting get an empty HTML page,
            // which isn't a picture, so the fetch ends without one.
            for (QTcpSocket *waiting : site.findChildren<QTcpSocket *>())
                waiting->write(Site::page({}));
            QTRY_COMPARE(loaded.size(), 2);
        }
        QCOMPARE(LinkPreviews(folder.path()).preview(address), LinkPreview{.title = u"a"_s});
    }

    void sizesAreLimited()
    {
        Site site;
        // Three megabytes of spaces come before the title for sharing. It would win if it were
        // reached, so "a" shows that reading stopped earlier.
        site.answers["/a"] = Site::page("<title>a</title><meta property=og:image content=/i.png>" + QByteArray(3 << 20, ' ') + "<meta property=og:title content=b>");
        // A valid picture with eleven megabytes behind it, so its length alone can be the reason
        // to refuse it.
        site.answers["/i.png"] = Site::page(png(30, 20) + QByteArray(11 << 20, ' '), "image/png");
        site.answers["/favicon.ico"] = Site::page(png(30, 20), "image/png");
        const QTemporaryDir folder;
        LinkPreviews previews(folder.path());
        std::optional<LinkPreview> preview;
        previews.fetch(site.address(u"/a"_s), [&](const auto &found) { preview = found; });
        QTRY_VERIFY(preview);
        QCOMPARE(preview->title, u"a"_s);
        // The icon is the same picture without the padding. Its arrival shows that pictures do get
        // through, and the image must be missing all the same.
        QTRY_VERIFY(!previews.preview(site.address(u"/a"_s))->icon.isEmpty());
        QVERIFY(previews.preview(site.address(u"/a"_s))->image.isEmpty());
    }
};

QTEST_MAIN(LinkPreviewsTest)
#include "LinkPreviewsTest.moc"
