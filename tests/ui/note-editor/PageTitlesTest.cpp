/*
 * Checks that addresses in a text are replaced by titled links only where they still stand
 * untouched once the titles arrive. A small HTTP server on this computer holds requests back in
 * m_waiting until m_answers is set, so the test decides when the replies come. In between it edits
 * around the addresses, changes one, turns another into code and begins an input method
 * composition. Then it lets the answers through, ends the composition and looks at what was
 * replaced and what one undo takes back.
 */
#include "ui/writing/PageTitles.h"

#include "ui/note-editor/EditorTextView.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

/// A page on this computer whose title is told when somebody wants to know it.
class PageTitlesTest : public QObject {
    Q_OBJECT

    QTemporaryDir m_cache;
    QTcpServer m_site;
    bool m_answers = false;
    // Sockets whose request arrived while m_answers was false; the test answers them itself.
    QList<QTcpSocket *> m_waiting;

    void answer(QTcpSocket *socket)
    {
        // The line break and the brackets would upset a Markdown link. The expected link text has
        // a space and full-width brackets instead: 題 ［新］.
        const QByteArray page = "<title>題\n[新]</title>"_ba;
        // Content-Length counts bytes, and so does the size of this UTF-8 array.
        socket->write("HTTP/1.1 200 OK\r\nContent-Type: text/html; charset=utf-8\r\nContent-Length: " + QByteArray::number(page.size()) + "\r\n\r\n" + page);
        socket->disconnectFromHost();
    }

private slots:
    void initTestCase()
    {
        // Has to be set before a PageTitles exists, so that what is cached there goes into the
        // temporary directory.
        qputenv("XDG_CACHE_HOME", m_cache.path().toUtf8());
        m_site.listen(QHostAddress::LocalHost);
        connect(&m_site, &QTcpServer::newConnection, this, [this] {
            QTcpSocket *socket = m_site.nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, this, [this, socket] {
                m_answers ? answer(socket) : m_waiting.append(socket);
            });
        });
    }

    void titlesComeWhileSomebodyWrites()
    {
        const QString address = u"http://127.0.0.1:%1/"_s.arg(m_site.serverPort());
        const auto link = [&](const QString &page) { return u"[題 ［新］](%1%2)"_s.arg(address, page); };
        MarkdownEditor editor{EditorStyle()};
        EditorTextView view(editor);
        editor.replaceWholeText(u"x %1a %1b %1d %1c x"_s.arg(address));
        PageTitles titles(view);
        for (const QString &page : {u"a"_s, u"b"_s, u"c"_s, u"d"_s})
            titles.ask({view.text().indexOf(address + page), address.size() + 1}, {WebLink::Form::Text, {}, address + page, {}});

        view.changeTexts({{0, 1}, {view.text().size() - 1, 1}}, u"前後"_s);
        view.changeText({view.text().indexOf(address + u'b') + address.size(), 1}, u"bb"_s); // it is another address now
        for (const qsizetype end : {address.size() + 1, qsizetype(0)}) // and this is code
            view.changeText({view.text().indexOf(address + u'd') + end, 0}, u"`"_s);
        view.setSelectedRange({view.text().size(), 0});
        view.setMarkedText(u"へんかん"_s, {4, 0});
        // All four requests have to be open before the first answer, or a title could arrive ahead
        // of the edits above.
        QTRY_COMPARE(m_waiting.size(), 4);
        m_answers = true;
        for (QTcpSocket *socket : std::as_const(m_waiting))
            answer(socket);
        // Time for the answers to arrive. The composition is still open, so no link may appear
        // yet.
        QTest::qWait(50);
        QVERIFY(!view.text().contains(u'['));

        // Ends the composition, and the titles that waited go in: a and c become links, while bb
        // and the d in backticks stay as they are.
        view.insertText(u"変換"_s);
        QTRY_COMPARE(view.text(), u"前後 %1 %2bb `%2d` %3 前後変換"_s.arg(link(u"a"_s), address, link(u"c"_s)));
        QCOMPARE(view.selectedRange(), (TextRange{view.text().size(), 0}));
        // Takes back the link of c alone. The link of a and the typed 変換 stay, so a title is an
        // undo step of its own.
        view.undo();
        QCOMPARE(view.text(), u"前後 %1 %2bb `%2d` %2c 前後変換"_s.arg(link(u"a"_s), address));
    }
};

QTEST_MAIN(PageTitlesTest)
#include "PageTitlesTest.moc"
