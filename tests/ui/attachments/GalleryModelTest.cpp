/*
 * Checks the lists behind the gallery without any widgets. Files and notes are written to a
 * temporary folder, a Workspace reads them, and a GalleryModel over it filters, searches and
 * selects. Much of the reading goes on in the background, so a check that follows a change on disk
 * or a new search waits with QTRY_COMPARE. One test skips the workspace and hands made-up files
 * straight to AttachmentLists.
 */
#include "core/workspace/Workspace.h"
#include "tests/base/ScratchFile.h"
#include "ui/attachments/GalleryModel.h"

#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

/// What the gallery lists of a folder with attachments, and what stays selected.
class GalleryModelTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    // Handed to the workspace, so it is declared before it and outlives it.
    NoQuestions m_nobody;
    std::unique_ptr<Workspace> m_workspace;
    std::unique_ptr<GalleryModel> m_gallery;

    QString path(const QString &name) const { return m_folder->filePath(name); }
    void write(const QString &name, const QByteArray &text = "x") const { writeScratchFile(path(name), text); }
    // The names in the order of the gallery. Some contain a space themselves: "図 2.png" is one
    // file.
    QString listed() const
    {
        QStringList names;
        for (const ListedAttachment &listed : m_gallery->files())
            names.append(listed.file.name);
        return names.join(u' ');
    }
    // The filter stays set afterwards, so a later listed() without an argument still goes by it.
    QString listed(AttachmentFilter filter) const
    {
        m_gallery->setFilter(filter);
        return listed();
    }

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        for (const char *name : {"_Attachments/図 2.png", "_Attachments/図 10.JPG", "資料.pdf", "_Attachments/録音.m4a", "_Attachments/一式.zip",
                                 ".trash/_Attachments/古い.zip"})
            write(QString::fromUtf8(name));
        // Two ways to use a file: a percent-encoded link, where %E5%9B%B3%202.png stands for "図
        // 2.png", and a link in double brackets.
        write(u"メモ.md"_s, "# メモ\n![](_Attachments/%E5%9B%B3%202.png)\n[[資料.pdf]]\n");
        write(u".trash/捨てた.md"_s, "# 捨てた\n![](_Attachments/一式.zip)\n");
        m_workspace = std::make_unique<Workspace>(m_nobody);
        m_gallery = std::make_unique<GalleryModel>(*m_workspace);
        QVERIFY(m_workspace->openFolder(m_folder->path()));
        m_workspace->list().setPlace(SidebarItem{SidebarItem::Kind::Files, {}});
        m_workspace->list().setSortKey(SortKey::Title);
        // Waits until the folder has been read. Digits are compared as numbers, so 2 comes before
        // 10.
        QTRY_COMPARE(listed(), u"一式.zip 資料.pdf 図 2.png 図 10.JPG 録音.m4a"_s);
    }
    void cleanup()
    {
        // The model refers to the workspace and has to go first.
        m_gallery.reset();
        m_workspace.reset();
    }

    /// A link to a text looks like one between notes.
    void textsAreUsed()
    {
        write(u"_Attachments/手順.txt"_s);
        write(u"_Attachments/余り.txt"_s);
        write(u"仕事.md"_s, "[手順](_Attachments/手順.txt)");
        QTRY_COMPARE(listed(AttachmentFilter::Unused), u"図 10.JPG 余り.txt 録音.m4a"_s);
        // The used file isn't listed under Unused, so the filter goes back before the file is
        // selected.
        m_gallery->setFilter(AttachmentFilter::All);
        m_gallery->select({path(u"_Attachments/手順.txt"_s)});
        QCOMPARE(m_gallery->notesUsingSelectedFile().size(), 1);
    }

    void filters()
    {
        m_gallery->select({path(u"_Attachments/図 2.png"_s), path(u"資料.pdf"_s)});
        // A new filter also trims the selection to what it lists: the PDF drops out, the picture
        // stays. Under Trash nothing of it is left.
        QCOMPARE(listed(AttachmentFilter::Image), u"図 2.png 図 10.JPG"_s);
        QCOMPARE(m_gallery->selection(), QStringList(path(u"_Attachments/図 2.png"_s)));
        QCOMPARE(m_gallery->notesUsingSelectedFile().size(), 1);
        QCOMPARE(listed(AttachmentFilter::Audio), u"録音.m4a"_s);
        QCOMPARE(listed(AttachmentFilter::Unused), u"図 10.JPG 録音.m4a"_s); // notes in the trash may come back
        QCOMPARE(listed(AttachmentFilter::Trash), u"古い.zip"_s);
        QVERIFY(m_gallery->selection().isEmpty());

        m_gallery->setFilter(AttachmentFilter::All);
        m_workspace->list().setSearchText(u"ず -10"_s); // not the character
        QTRY_COMPARE(listed(), QString());
        m_workspace->list().setSearchText(u"図 -10"_s);
        QTRY_COMPARE(listed(), u"図 2.png"_s);
        // The search narrows the counts too: the file in the trash, listed a moment ago, has no 図
        // in its name.
        QCOMPARE(m_gallery->count(AttachmentFilter::Trash), 0);
    }

    void wordsInPictures()
    {
        AttachmentSource source{.files = {{u"/領収書.png"_s, u"領収書.png"_s, {}, {}}, {u"/旅.png"_s, u"旅.png"_s, {}, {}}, {u"/表.zip"_s, u"表.zip"_s, {}, {}}}};
        // Recognised text may have spaces between the characters; a search for 領収書 has to find it
        // nevertheless.
        source.recognised.insert(u"/旅.png"_s, RecognisedTexts::Text(u"宿の 領 収 書"_s));
        const auto found = [&source](const QString &query) {
            source.query = SearchText::parse(query);
            const AttachmentLists lists = AttachmentLists::make(source);
            QString found;
            // The star marks a file found by the words in the picture rather than by its name.
            for (const ListedAttachment &listed : lists.under(AttachmentFilter::All))
                found += listed.file.name + (listed.isRecognisedHit ? u"* "_s : u" "_s);
            return found;
        };
        QCOMPARE(found(u"領収書"_s), u"領収書.png 旅.png* "_s);
        // Both pictures match "png", but one is excluded by its name and the other by its
        // recognised text; the zip doesn't match at all.
        QCOMPARE(found(u"png -領収書"_s), QString());
        QCOMPARE(found(u"-宿"_s), u"領収書.png 表.zip "_s);
    }

    void whatIsNotKnownIsNotUnused()
    {
        // The length is given because the data contains zero bytes, where a C string would end. A
        // note that can't be read might use any file, so the count of unused ones drops from 2 to
        // 0.
        write(u"読めない.md"_s, QByteArray("\xFF\x00\x81\xFF\xFE\x00\x80", 7));
        m_workspace->refresh();
        QTRY_COMPARE(m_gallery->count(AttachmentFilter::Unused), 0);
    }

    void selectionFollowsRenamedFile()
    {
        m_gallery->select({path(u"_Attachments/図 2.png"_s)});
        // The new name is given without its suffix; the file keeps ".png".
        m_workspace->files().rename(path(u"_Attachments/図 2.png"_s), u"見取り図"_s);
        QTRY_COMPARE(listed(), u"一式.zip 見取り図.png 資料.pdf 図 10.JPG 録音.m4a"_s);
        QCOMPARE(m_gallery->selection(), QStringList(path(u"_Attachments/見取り図.png"_s)));
        QTRY_COMPARE(m_gallery->notesUsingSelectedFile().size(), 1); // its link has followed
        // Still the same two as before: the renamed file hasn't lost its note.
        QTRY_COMPARE(m_gallery->count(AttachmentFilter::Unused), 2);
    }
};

QTEST_GUILESS_MAIN(GalleryModelTest)
#include "GalleryModelTest.moc"
