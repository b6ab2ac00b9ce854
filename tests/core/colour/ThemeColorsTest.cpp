/*
 * Checks how colours are computed and how a theme is derived from seed colours. SRGB clamps and
 * rounds channels. LightnessSolver moves a colour's lightness until it has the contrast asked for,
 * and keeps a note when a further background forced the move. ThemeColors gives the finished
 * colours together with the adjustments it made.
 */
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
        // Values are clamped to the range 0 to 1, and NaN counts as 0. Below, 0.5 × 255 = 127.5
        // rounds up to 128, which is 0x80.
        QCOMPARE(SRGB(-0.2, 1.7, std::nan("")).hex(), 0x00FF00u);
        QCOMPARE(SRGB(0.5, 0.5, 0.5).hex(), 0x808080u);
        QCOMPARE(SRGB::fromHex(0xEDEAE3).code(), u"#EDEAE3"_s);
        QCOMPARE(contrast(SRGB(0, 0, 0), SRGB(1, 1, 1)), 21.0);
        QCOMPARE(SRGB::oklch(1, 0, 0).hex(), 0xFFFFFFu);
        // Out of gamut: lightness and hue stay, chroma gives way.
        const SRGB::Lch mapped = SRGB::oklch(0.5, 0.4, 150).oklch();
        QVERIFY(std::abs(mapped.l - 0.5) < 0.005 && std::abs(mapped.h - 150) < 2 && mapped.c > 0.1 && mapped.c < 0.4);
    }

    void seedsThatAreNoColoursAreRefused()
    {
        // An empty entry, a plus sign that a number parser would accept, a second # and an empty
        // list.
        for (const char16_t *refused : {u"0096A9,,EDEAE3", u"0096A9,+DEAE3", u"0096A9,##DEAE3", u""})
            QVERIFY(!ThemeColors::Seeds::fromList(QString::fromUtf16(refused)));
    }

    void aPaleMainColourIsDarkenedForMarks()
    {
        const ThemeColors colours({0xE6B422, 0xEDEAE3});
        QVERIFY(colours.adjustments.contains(u"アクセント（小さな印）: エディタの背景の上で見えるよう、暗くしました"_s));
        const double ratio = contrast(colours.light.accent, colours.light.paper);
        // The upper bound shows that the colour was darkened no further than it had to be.
        QVERIFY(ratio >= 3.0 && ratio < 3.1);
    }

    void aFurtherBackgroundMovesAColourAndLeavesANote()
    {
        LightnessSolver solver(SRGB::fromHex(0x0096A9));
        const SRGB paper(1, 1, 1), darker = SRGB::fromHex(0xAAAAAA);
        const auto greys = [](double l) { return SRGB::oklch(l, 0, 0); };
        // A grey with a contrast of 4.5 on white has less on the darker background, so it must go
        // darker still.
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
        // At least 10 rounds, then more, up to 1000, until the best is below 5 ms; a single
        // undisturbed round is enough.
        for (int round = 0; round < 1000 && (round < 10 || best >= 5'000'000); ++round) { // other programs take their time, too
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
