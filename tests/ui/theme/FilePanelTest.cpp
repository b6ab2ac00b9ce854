#include "ui/theme/FilePanel.h"

#include <QPointer>
#include <QTemporaryDir>
#include <QtTest>

class FilePanelTest : public QObject {
    Q_OBJECT

private slots:
    void goesWhenItHasLookedAndIsRemembered()
    {
        const QTemporaryDir folder;
        FilePanel panel(new QFileDialog(nullptr, {}, folder.path()));
        const QPointer<QFileDialog> left = panel.get();
        panel.reset();
        QVERIFY(left);
        QCOMPARE(panelFolder(), folder.path());
        QTRY_VERIFY(!left);
    }
};

QTEST_MAIN(FilePanelTest)
#include "FilePanelTest.moc"
