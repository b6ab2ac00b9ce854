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
        QTest::newRow("a mistyped mode") << "--exprot-pdf a b" << "";
        QTest::newRow("an option of Qt") << "--style=fusion -- --draft.md" << "";
        QTest::newRow("an unknown letter") << "-x notes.md" << "";
        QTest::newRow("a name like a mode's") << "-- --export-pdf a b" << "";
        QTest::newRow("an export without a target") << "--export-pdf in.md" << "";
        QTest::newRow("joined by a sign") << "--export-pdf=in.md out.pdf" << "";
        // --export-pdf stands before --snapshot in the table and needs two operands. What follows
        // it counts whatever it looks like, so "--snapshot" is taken as the second.
        QTest::newRow("the next one that fits") << "--export-pdf in.md --snapshot a b" << "--export-pdf:in.md,--snapshot,a,b";
        QTest::newRow("passed over for want of operands") << "--snapshot a b --export-pdf in.md" << "--snapshot:a,b,--export-pdf,in.md";
        QTest::newRow("fixed order") << "--export-pdf a b --export-html c d" << "--export-html:c,d";
        QTest::newRow("only the first occurrence") << "--palette-sheet --export-html c d" << "--palette-sheet:--export-html,c,d";
        // The first mode returns no value, which passes the line on to the next mode that fits.
        QTest::newRow("the mode declines") << "--foldcheck-next missing --export-html c d" << "--export-html:c,d";
    }

    void dispatches()
    {
        QFETCH(QString, arguments);
        QFETCH(QString, ran);
        QString log;
        const auto mode = [&log](const QString &flag, const QString &operands) {
            // The 3 is an arbitrary status that runIfRequested has to hand back unchanged.
            return ToolMode{flag, operands, {}, [&log, flag](const QStringList &given) {
                                log += flag + (':' + given.join(','));
                                return 3;
                            }, flag.startsWith("--export")};
        };
        // The modes write into this call's log, so the table must be filled anew for each row
        // before anything runs.
        toolModes() = {
            {"--foldcheck-next", "[NOTE]", {}, [](const QStringList &) { return std::nullopt; }},
            mode("--snapshot-next", "NOTE PICTURE"),
            mode("--palette-sheet", "PAGE [SEEDS]"),
            mode("--export-html", "NOTE PAGE"),
            mode("--export-pdf", "NOTE PAGE"),
            mode("--snapshot", "NOTE PICTURE"),
        };

        const QStringList list = ("vantu " + arguments).split(' ');
        QCOMPARE(CommandLineTools::runIfRequested(list), ran.isEmpty() ? std::nullopt : std::optional(3));
        QCOMPARE(log, ran);
        QCOMPARE(CommandLineTools::isRequested(list), !ran.isEmpty());
        const bool isOfQt = arguments.contains("style");
        const bool isUnknown = !isOfQt && (arguments.contains('=') || arguments.contains("exprot"));
        // A line can count as a tool's although no mode runs: "--snapshot-next in.md" lacks an
        // operand, yet true is expected.
        QCOMPARE(isRunningTool(list), arguments.contains("--") && !isUnknown && !isOfQt);
        const QStringList wrong = {"--exprot-pdf a b", "-x notes.md", "--export-pdf in.md", "--export-pdf=in.md out.pdf"};
        // list[1] is the first argument after the program's name. A missing operand is complained
        // about for --export-pdf but not for --snapshot-next.
        QCOMPARE(CommandLineTools::complaint(list).contains(list[1]), wrong.contains(arguments));
    }
};

QTEST_GUILESS_MAIN(CommandLineToolsTest)
#include "CommandLineToolsTest.moc"
