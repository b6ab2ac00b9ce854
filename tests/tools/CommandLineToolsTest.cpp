#include "base/RunningTool.h"
#include "tools/CommandLineTools.h"

#include <QTest>

class CommandLineToolsTest : public QObject {
    Q_OBJECT

private slots:
    void dispatches_data()
    {
        QTest::addColumn<QString>("arguments");
        QTest::addColumn<QString>("ran");
        QTest::newRow("no flag") << "notes.md" << "";
        QTest::newRow("too few operands") << "--snapshot-next in.md" << "";
        QTest::newRow("a mode that doesn't exist yet") << "--perftest folder" << "";
        QTest::newRow("joined by a sign") << "--export-pdf=in.md out.pdf" << "";
        QTest::newRow("the next one that fits") << "--export-pdf in.md --snapshot a b" << "--export-pdf:in.md,--snapshot,a,b";
        QTest::newRow("passed over for want of operands") << "--snapshot a b --export-pdf in.md" << "--snapshot:a,b,--export-pdf,in.md";
        QTest::newRow("fixed order") << "--export-pdf a b --export-html c d" << "--export-html:c,d";
        QTest::newRow("only the first occurrence") << "--palette-sheet --export-html c d" << "--palette-sheet:--export-html,c,d";
        QTest::newRow("the mode declines") << "--foldcheck-next missing --export-html c d" << "--export-html:c,d";
    }

    void dispatches()
    {
        QFETCH(QString, arguments);
        QFETCH(QString, ran);
        QString log;
        auto &modes = CommandLineTools::modes();
        modes.clear();
        for (const char *flag : {"--snapshot-next", "--export-pdf", "--export-html", "--snapshot", "--palette-sheet"}) {
            modes[flag] = [&log, flag](const QStringList &operands) {
                log += flag + (':' + operands.join(','));
                return 3;
            };
        }
        modes["--foldcheck-next"] = [](const QStringList &) { return std::nullopt; };

        const QStringList list = ("vantu " + arguments).split(' ');
        QCOMPARE(CommandLineTools::runIfRequested(list), ran.isEmpty() ? std::nullopt : std::optional(3));
        QCOMPARE(log, ran);
        QCOMPARE(CommandLineTools::isRequested(list), !ran.isEmpty());
        QCOMPARE(isRunningTool(list), arguments.contains("--") && !arguments.contains('='));
    }
};

QTEST_GUILESS_MAIN(CommandLineToolsTest)
#include "CommandLineToolsTest.moc"
