#include "core/markdown/LinkPath.h"
#include "core/markdown/WikiLinks.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

class WikiLinksTest : public QObject {
    Q_OBJECT

private slots:
    void linkKeys_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QSet<QString>>("keys");
        using Keys = QSet<QString>;
        QTest::newRow("wiki") << u"![[Pic]] ![[b.png]] [[a\\|b|c]] [[Folder/My Note.MD#h|x]] [[]] [[a\nb]]"_s << Keys{u"pic"_s, u"a"_s, u"my note"_s};
        QTest::newRow("markdown") << u"[x](../Other/Plan%20B.md#goals) [y](https://e.com/n.md) [z](photo.png) [o]: <c d.md> \"x\"\n[p]: c.md\n<a href='e.md'>"_s << Keys{u"plan b"_s, u"c"_s, u"e"_s};
        QTest::newRow("query") << u"[x](Note.md?x=1) [[e\u0301]]"_s << Keys{u"note"_s, u"é"_s};
    }
    void linkKeys()
    {
        QFETCH(QString, text);
        QTEST(WikiLinks::linkKeys(text), "keys");
    }

    void linkingLine_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("line");
        QTest::addColumn<QString>("link");
        QTest::newRow("name") << u"one\n  see [[Trip]] there  \n"_s << u"see [[Trip]] there"_s << u"[[Trip]]"_s;
        QTest::newRow("path and place") << u"[x](a/Trip.md#day)"_s << u"[x](a/Trip.md#day)"_s << u"[x](a/Trip.md#day)"_s;
        QTest::newRow("path without its ending") << u"a [x](Trip)"_s << u"a [x](Trip)"_s << u"[x](Trip)"_s;
        QTest::newRow("in a table") << u"| a |\n|--|\n| [[Trip\\|x]] |"_s << u"| [[Trip\\|x]] |"_s << u"[[Trip\\|x]]"_s;
        QTest::newRow("definition") << u"[t]: Trip.md"_s << u"[t]: Trip.md"_s << u"[t]: Trip.md"_s;
        QTest::newRow("after an example") << u"`[[Trip]]`\n```\n[[Trip]]\n```\n`[[Trip]]` is [[Trip]]"_s << u"`[[Trip]]` is [[Trip]]"_s << u"[[Trip]]"_s;
        QTest::newRow("far behind") << QString(500, u'a') + u"[[Trip]]"_s << QString(100, u'a') + u"[[Trip]]"_s << u"[[Trip]]"_s;
        QTest::newRow("none") << u"[[Trips]] [y](Trip.png)"_s << QString() << QString();
    }
    void linkingLine()
    {
        QFETCH(QString, text);
        const auto found = WikiLinks::linkingLine(text, u"trip"_s).value_or(WikiLinks::LinkingLine());
        QTEST(found.text, "line");
        QTEST(found.text.sliced(found.link.location, found.link.length), "link");
    }

    void relativePaths_data()
    {
        QTest::addColumn<QString>("folder");
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("path");
        QTest::newRow("beside") << u"/w/a"_s << u"/w/a/資料 1.pdf"_s << u"資料%201.pdf"_s;
        QTest::newRow("up and down") << u"/w/a/b"_s << u"/w/_Attachments/a (1)#?%.png"_s << u"../../_Attachments/a%20%281%29%23%3F%25.png"_s;
        // White space that ends a link like any other.
        QTest::newRow("ideographic space") << u"/w"_s << u"/w/企画\u3000書\u00A0[1].pdf"_s << u"企画%E3%80%80書%C2%A0[1].pdf"_s;
    }
    void relativePaths()
    {
        QFETCH(QString, folder);
        QFETCH(QString, file);
        const QString path = LinkPath::relative(folder, file);
        QTEST(path, "path");
        QCOMPARE(LinkPath::resolve(path, folder), std::optional(file));
    }

    void resolve()
    {
        const QTemporaryDir folder;
        for (const QString &name : {u"か\u3099.png"_s, u"C# tips.md"_s}) {
            QFile file(folder.filePath(name));
            QVERIFY(file.open(QIODevice::WriteOnly));
        }
        const auto resolve = [&](const QString &target) { return LinkPath::resolve(target, folder.path()).value_or(u"nothing"_s); };
        QCOMPARE(resolve(u"%E3%81%8C.PNG"_s), folder.filePath(u"か\u3099.png"_s));
        QCOMPARE(resolve(u"C#%20tips.md"_s), folder.filePath(u"C# tips.md"_s));
        QCOMPARE(resolve(u"x/../missing%20one.md"_s), folder.filePath(u"missing one.md"_s));
        QCOMPARE(resolve(u"https://example.com/a.md"_s), u"nothing"_s);
        QCOMPARE(resolve(u"file:///a/b.md"_s), u"/a/b.md"_s);
        for (const QString &target : {u"C%23%20tips"_s, u"C%23%20tips#part"_s, u"C%23%20tips.md#part"_s})
            QCOMPARE(LinkPath::resolveLink(target, folder.path()), std::optional(folder.filePath(u"C# tips.md"_s)));
    }
};

QTEST_GUILESS_MAIN(WikiLinksTest)
#include "WikiLinksTest.moc"
