#include "core/colour/LightnessSolver.h"
#include "core/colour/ThemeColors.h"

#include <QElapsedTimer>
#include <QTest>

#include <cmath>
#include <limits>

using namespace Qt::StringLiterals;

class ThemeColorsTest : public QObject {
    Q_OBJECT

private slots:
    void channelsAreQuantised()
    {
        QCOMPARE(SRGB(-0.2, 1.7, std::nan("")).hex(), 0x00FF00u);
        QCOMPARE(SRGB(0.5, 0.5, 0.5).hex(), 0x808080u);
        QCOMPARE(SRGB::fromHex(0xEDEAE3).code(), u"#EDEAE3"_s);
        QCOMPARE(contrast(SRGB(0, 0, 0), SRGB(1, 1, 1)), 21.0);
        QCOMPARE(SRGB::oklch(1, 0, 0).hex(), 0xFFFFFFu);
        // Out of gamut: lightness and hue stay, chroma gives way.
        const SRGB::Lch mapped = SRGB::oklch(0.5, 0.4, 150).oklch();
        QVERIFY(std::abs(mapped.l - 0.5) < 0.005 && std::abs(mapped.h - 150) < 2 && mapped.c > 0.1 && mapped.c < 0.4);
    }

    void defaultRoles()
    {
        const ThemeColors colours;
        const auto codes = [](const ThemeColors::Roles &r) {
            QStringList list;
            for (SRGB colour : QList<SRGB>{r.paper, r.listBackground, r.sidebarBackground, r.text, r.secondaryText, r.link, r.accent,
                     r.textSelection, r.selectedRow, r.codeBackground, r.rule, r.inlineCodeText, r.highlight,
                     r.codeNumber, r.codeKeyword, r.codeString, r.codeFunction, r.codeType}
                     + r.sidebarIcons.places + QList<SRGB>{r.sidebarIcons.neutral, r.sidebarIcons.folder})
                list.append(colour.code());
            return list.join(u' ');
        };
        QCOMPARE(codes(colours.light),
                 u"#EDEAE3 #E3E0D9 #D9D6CF #2C3031 #445B60 #106673 #0096A9 #8DCAD6 #D5E2DD #E3E0D9 #C2C0BD #2F5B62 #ADDBE4 "
                 "#394DB1 #872D82 #9F2517 #6D5600 #006B30 "
                 "#007887 #4C62BA #96478F #AC4435 #826700 #097F3C #716E67 #7C7871"_s);
        QCOMPARE(codes(colours.dark),
                 u"#0B343A #092C31 #072428 #F2E8D3 #97B3B8 #5DB3C2 #5DB3C2 #105B67 #0A3E45 #26393D #0F515C #8ABAC3 #0F4952 "
                 "#8CA6FF #DC8BD3 #F58977 #CCA733 #65C37E "
                 "#17B6CC #869DED #CC86C5 #E38474 #BF9E3E #66B77A #A19D95 #817E76"_s);
        QCOMPARE(colours.adjustments, QStringList());
        QCOMPARE(colours.checks().size(), 112);
        for (const auto &check : colours.checks())
            QVERIFY2(check.passes(), qPrintable(check.mode + check.name + QString::number(check.ratio())));
    }

    void seedLists()
    {
        QCOMPARE(ThemeColors::Seeds::fromList(u"#0096A9, EDEAE3,-,1E1E1E"), (ThemeColors::Seeds{0x0096A9, 0xEDEAE3, {}, 0x1E1E1E}));
        for (const char16_t *refused : {u"0096A9", u"0096A9,,EDEAE3", u"0096A9,+DEAE3", u"0096A9,##DEAE3", u""})
            QVERIFY(!ThemeColors::Seeds::fromList(QString::fromUtf16(refused)));
    }

    void aPaleMainColourIsDarkenedForMarks()
    {
        const ThemeColors colours({0xE6B422, 0xEDEAE3});
        QVERIFY(colours.adjustments.contains(u"アクセント（小さな印）: エディタの背景の上で見えるよう、暗くしました"_s));
        const double ratio = contrast(colours.light.accent, colours.light.paper);
        QVERIFY(ratio >= 3.0 && ratio < 3.1);
    }

    void aFurtherBackgroundMovesAColourAndLeavesANote()
    {
        LightnessSolver solver(SRGB::fromHex(0x0096A9));
        const SRGB paper(1, 1, 1), darker = SRGB::fromHex(0xAAAAAA);
        const auto greys = [](double l) { return SRGB::oklch(l, 0, 0); };
        const auto moved = solver.solved(u"リンク"_s, 4.5, paper, LightnessSolver::Direction::Darken, on({darker}, 4.5), greys);
        QVERIFY(contrast(moved.colour, darker) >= 4.5);
        QCOMPARE(solver.notes, QStringList(u"リンク: ほかの背景でも読めるよう、明るさを %1 にしました"_s.arg(moved.lightness, 0, 'f', 2)));
        // What can't be reached ends at the end of the range.
        QCOMPARE(solver.solved({}, 11, paper, LightnessSolver::Direction::Lighten, {}, greys).lightness, 1.0);
        QCOMPARE(solver.notes.size(), 1);
    }

    void derivesWithinFiveMilliseconds()
    {
        qint64 best = std::numeric_limits<qint64>::max();
        for (int round = 0; round < 10; ++round) {
            QElapsedTimer timer;
            timer.start();
            const ThemeColors colours;
            best = std::min(best, timer.nsecsElapsed());
            QCOMPARE(colours.light.categories.size(), 6);
        }
        qInfo("derived in %.2f ms", best / 1e6);
        QVERIFY(best < 5'000'000);
    }
};

QTEST_GUILESS_MAIN(ThemeColorsTest)
#include "ThemeColorsTest.moc"
