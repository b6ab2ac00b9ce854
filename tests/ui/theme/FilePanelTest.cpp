/*
 * Checks how a file dialog held by a FilePanel is let go, and how the columns of its list are
 * fitted. Both slots open Qt's dialog on a temporary folder, the second with one file in it so
 * that there is a row to measure.
 */
#include "ui/theme/FilePanel.h"
#include "ui/theme/FilePanelColumns.h"

#include <QHeaderView>
#include <QPointer>
#include <QTemporaryDir>
#include <QTreeView>
#include <QtTest>

using namespace Qt::StringLiterals;

class FilePanelTest : public QObject {
    Q_OBJECT

private slots:
    void goesWhenItHasLookedAndIsRemembered()
    {
        const QTemporaryDir folder;
        FilePanel panel(new QFileDialog(nullptr, {}, folder.path()));
        const QPointer<QFileDialog> left = panel.get();
        // The dialog isn't deleted at once: the pointer is still set right after this and is
        // cleared only once events run.
        panel.reset();
        QVERIFY(left);
        QCOMPARE(panelFolder(), folder.path());
        QTRY_VERIFY(!left);
    }

    /// And the panels of other programs, whose columns are kept in the same place, stay as they are.
    void sizesAndDatesCanBeRead()
    {
        const QTemporaryDir folder;
        QFile file(folder.filePath(u"a.png"_s));
        QVERIFY(file.open(QIODevice::WriteOnly) && file.write(QByteArray(24'987, 'a')) > 0);
        file.close();
        FilePanel panel(new QFileDialog(nullptr, {}, folder.path()));
        // A native dialog would have no QTreeView to find.
        panel->setOption(QFileDialog::DontUseNativeDialog);
        panel->show();
        auto *list = panel->findChild<QTreeView *>();
        QHeaderView *header = list->header();
        const QByteArray before = header->saveState();
        fitPanelColumns(*panel);
        // The model reads the folder in the background, so the row has to appear before its cells
        // can be measured.
        QTRY_COMPARE(list->model()->rowCount(list->rootIndex()), 1);
        for (const int column : {1, 3})
            QTRY_COMPARE_GE(header->sectionSize(column), list->sizeHintForIndex(list->model()->index(0, column, list->rootIndex())).width());
        QCOMPARE_LE(header->length(), list->viewport()->width());
        panel->reject();
        QCOMPARE(header->saveState(), before);
    }
};

QTEST_MAIN(FilePanelTest)
#include "FilePanelTest.moc"
