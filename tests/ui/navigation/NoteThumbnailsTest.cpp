/*
 * Asks NoteThumbnails for the picture of a note whose text refers to an image in several ways, and
 * turns each answer into a word that can be compared. Pictures arrive later than the first
 * request, so the checks ask again until the word changes.
 */
#include "core/notes/NoteSummary.h"
#include "ui/navigation/NoteThumbnails.h"

#include <QDir>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class NoteThumbnailsTest : public QObject {
    Q_OBJECT
private slots:
    void pictureOfANote()
    {
        const QTemporaryDir folder;
        // The lambda keeps one NoteThumbnails for all its calls; with a new one each time, a
        // repeated request couldn't find what an earlier one had started.
        const auto shown = [&, thumbnails = std::make_shared<NoteThumbnails>()](const QString &text) -> QString {
            const auto found = thumbnails->thumbnail(NoteSummary::make(folder.filePath(u"a.md"_s), text, {}, {}, folder.path()), 48);
            if (!found)
                return u"nothing"_s;
            return found->image.isNull() ? u"not yet"_s : found->kind == FileThumbnail::Kind::Icon ? u"icon"_s : u"picture"_s;
        };
        QVERIFY(QDir(folder.path()).mkdir(u"assets"_s));
        QVERIFY(QImage(80, 60, QImage::Format_RGB32).save(folder.filePath(u"assets/a b.png"_s)));

        QCOMPARE(shown(u"text"_s), u"nothing"_s);
        QCOMPARE(shown(u"![](assets/a%20b.png)"_s), u"not yet"_s);
        QTRY_COMPARE(shown(u"![](assets/a%20b.png)"_s), u"picture"_s);
        QTRY_COMPARE(shown(u"![[a b.png]]"_s), u"picture"_s);
        QTRY_COMPARE(shown(u"![[gone.png]]"_s), u"icon"_s);
        NoteThumbnails::setShown(false);
        QCOMPARE(shown(u"![[a b.png]]"_s), u"nothing"_s);
        NoteThumbnails::setShown(true);
    }
};

QTEST_MAIN(NoteThumbnailsTest)
#include "NoteThumbnailsTest.moc"
