/*
 * Tests the two panels beside the gallery, FilterList and FileInspector, which share one
 * GalleryModel with the test. The test acts on the model or on a panel and reads the result from
 * the other side: keys in the list change the model's filter, and a selection in the model changes
 * the labels of the inspector. A note's button in the inspector leads on to the workspace, which
 * then shows and opens that note.
 */
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "tests/base/ScratchFile.h"
#include "tests/core/session/MemoryEditor.h"
#include "ui/attachments/FileInspector.h"
#include "ui/attachments/FilterList.h"
#include "ui/attachments/GalleryModel.h"
#include "ui/theme/ThemedLabel.h"

#include <QAbstractButton>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

/// What stands left and right of the gallery.
class GallerySidesTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    NoQuestions m_nobody;
    MemoryEditor *m_editor = nullptr;
    std::unique_ptr<Workspace> m_workspace;
    std::unique_ptr<GalleryModel> m_gallery;

    QString path(const QString &name) const { return m_folder->filePath(name); }
    void write(const QString &name, const QByteArray &content) const { writeScratchFile(path(name), content); }
    /// "すべて* 画像": the chosen one has a star.
    static QString rows(const FilterList &list)
    {
        QStringList rows;
        // Row 0 is the header, and rows that can't be selected are left out as well.
        for (int row = 1; row < list.count(); ++row) {
            if (list.item(row)->flags() & Qt::ItemIsSelectable)
                rows.append(list.item(row)->text() + (list.item(row)->isSelected() ? u"*"_s : QString()));
        }
        return rows.join(u' ');
    }
    static QStringList texts(const QWidget &panel)
    {
        QStringList texts;
        for (const QLabel *label : panel.findChildren<QLabel *>()) {
            // Children of a hidden widget don't count as visible, so the panel has to be shown
            // before its texts are read.
            if (label->isVisible())
                texts.append(label->text());
        }
        return texts;
    }

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        QImage(30, 20, QImage::Format_RGB32).save(path(u"photo.png"_s));
        write(u"_Attachments/a.zip"_s, "12345");
        write(u"_Attachments/b.mp4"_s, "12345");
        write(u"memo.md"_s, "# 旅行\n\n![](photo.png)\n");
        m_workspace = std::make_unique<Workspace>(m_nobody);
        // Set before a note is opened, so that the notes get a MemoryEditor instead of a real one.
        m_workspace->openNotes().editorFactory = MemoryEditor::factory(m_editor);
        m_gallery = std::make_unique<GalleryModel>(*m_workspace);
        QVERIFY(m_workspace->openFolder(m_folder->path()));
        m_workspace->list().setPlace(SidebarItem{SidebarItem::Kind::Files});
        // Waits for the folder to be read: the zip and the video are unused, while photo.png is
        // linked from memo.md.
        QTRY_COMPARE(m_gallery->count(AttachmentFilter::Unused), 2);
    }
    void cleanup()
    {
        m_gallery.reset();
        // Has to happen while the workspace still exists; the last test leaves a note open.
        m_workspace->saveOrPreserveAll();
        m_workspace.reset();
    }

    void aChosenFilterKeepsItsRow()
    {
        FilterList list(*m_gallery);
        // Kinds without files have no row: there is no sound in the folder, so none is offered.
        QCOMPARE(rows(list), u"すべて* 画像 動画 その他 メモで未使用"_s);
        // Two steps down lead from すべて past 画像 to 動画.
        QTest::keyClick(&list, Qt::Key_Down);
        QTest::keyClick(&list, Qt::Key_Down);
        QCOMPARE(m_gallery->filter(), AttachmentFilter::Video);
        QVERIFY(QFile::remove(path(u"_Attachments/b.mp4"_s)));
        m_workspace->refresh();
        QTRY_COMPARE(m_gallery->count(AttachmentFilter::Video), 0);
        // The last video is gone, but its row stays as long as it is the chosen one; otherwise the
        // selection would have nowhere to be. Once Home moves to the first row, the empty one
        // disappears.
        QTRY_COMPARE(rows(list), u"すべて 画像 動画* その他 メモで未使用"_s);
        QTest::keyClick(&list, Qt::Key_Home);
        QTRY_COMPARE(rows(list), u"すべて* 画像 その他 メモで未使用"_s);
        list.resize(200, 400);
        // A click that hits no selectable row must not take the selection away, or no row would
        // match the model's filter.
        for (const QPoint beside : {QPoint(50, 390), QPoint(50, 10)}) { // below the rows, and on their header
            QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, beside);
            QCOMPARE(rows(list), u"すべて* 画像 その他 メモで未使用"_s);
        }
    }

    void factsAboutTheSelection()
    {
        FileInspector inspector(*m_workspace, *m_gallery);
        inspector.show();
        QCOMPARE(texts(inspector), QStringList(u"ファイルが選ばれていません"_s));
        m_gallery->select({path(u"_Attachments/a.zip"_s), path(u"_Attachments/b.mp4"_s)});
        // Both files hold five bytes, and the sizes are added up.
        QCOMPARE(texts(inspector), QStringList({u"2 件を選択中"_s, u"10 バイト"_s}));

        m_gallery->select({path(u"photo.png"_s)});
        // Waits, since the size of a picture needn't be known as soon as it is selected.
        QTRY_VERIFY(texts(inspector).contains(u"30 × 20"_s));
        QVERIFY(texts(inspector).contains(u"PNG"_s) && !texts(inspector).contains(u"ページ"_s));
        // Searches again on each call, so that QTRY_VERIFY can wait for a button that isn't there
        // yet.
        const auto note = [&]() -> QAbstractButton * {
            for (QAbstractButton *button : inspector.findChildren<QAbstractButton *>()) {
                if (button->text() == u"旅行")
                    return button;
            }
            return nullptr;
        };
        QTRY_VERIFY(note());
        note()->click();
        // The click leaves the files for the list of notes as well as opening the note.
        QCOMPARE(m_workspace->list().place(), SidebarItem{SidebarItem::Kind::AllNotes});
        QCOMPARE(m_workspace->openNotes().active()->file(), path(u"memo.md"_s));
    }
};

QTEST_MAIN(GallerySidesTest)
#include "GallerySidesTest.moc"
