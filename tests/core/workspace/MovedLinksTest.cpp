#include "core/workspace/MovedLinks.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class MovedLinksTest : public QObject {
    Q_OBJECT

private slots:
    /// Where the program ended in the middle, nobody knows whether a note's links have followed already.
    void linksOfAnUnfinishedMoveFollowOnce()
    {
        const QTemporaryDir folder;
        const QString root = folder.path();
        for (const QString &file : {u"new/a.md"_s, u"new/b.md"_s, u"old/c.md"_s, u"d.md"_s, u"e.png"_s}) {
            QDir(root).mkpath(QFileInfo(root + u'/' + file).path());
            QVERIFY(QFile(root + u'/' + file).open(QIODevice::WriteOnly));
        }
        // Both went into one folder: the first one from the root.
        const MovedLinks links({{root + u"/a.md"_s, root + u"/new/a.md"_s}, {root + u"/old/b.md"_s, root + u"/new/b.md"_s}}, MovedLinks::Scope::AllNotes);
        const QString before = u"[b](old/b.md) [c](old/c.md) [d](d.md) [?](f.md) ![[e.png]]"_s;
        const QString after = u"[b](b.md) [c](../old/c.md) [d](../d.md) [?](f.md) ![[../e.png]]"_s;
        const auto followed = [&](const QString &text) { return links.followed(text, root + u"/new/a.md"_s, MovedLinks::Follow::DeadLinks).value_or(text); };
        QCOMPARE(followed(before), after);
        QCOMPARE(followed(after), after);
        QCOMPARE(followed(u"[b](b.md) [d](d.md)"_s), u"[b](b.md) [d](../d.md)"_s);
    }
};

QTEST_GUILESS_MAIN(MovedLinksTest)
#include "MovedLinksTest.moc"
