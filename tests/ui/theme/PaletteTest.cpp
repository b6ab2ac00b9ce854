/*
 * Checks the colours of the palette in its looks, which combine light or dark with more contrast
 * or without. A ThemedColor is asked with in() for a given look, or called without one for the
 * look that holds now. Only the last slot changes that look, through the settings and the shared
 * Appearance; the others name the look themselves.
 */
#include "base/AppSettings.h"
#include "ui/theme/EditorColors.h"

#include <QGuiApplication>
#include <QPalette>
#include <QSignalSpy>
#include <QTest>

using namespace Qt::StringLiterals;

class PaletteTest : public QObject {
    Q_OBJECT

private slots:
    void coloursFollowTheLook_data()
    {
        QTest::addColumn<ThemedColor>("colour");
        QTest::addColumn<QString>("light");
        QTest::addColumn<QString>("dark");
        QTest::addColumn<QString>("lightWithContrast");
        QTest::addColumn<QString>("darkWithContrast");
        // "#AARRGGBB"
        QTest::newRow("paper") << Palette::paper << u"#ffedeae3"_s << u"#ff0b343a"_s << u"#ffedeae3"_s << u"#ff0b343a"_s;
        QTest::newRow("secondary text") << Palette::secondaryText << u"#ff445b60"_s << u"#ff97b3b8"_s << u"#ff2c3031"_s << u"#fff2e8d3"_s;
        // More contrast keeps the colour and makes it opaque: the alpha goes from 59 to ff.
        QTest::newRow("link underline") << Palette::linkUnderline << u"#59106673"_s << u"#595db3c2"_s << u"#ff106673"_s << u"#ff5db3c2"_s;
        QTest::newRow("selected accent text") << Palette::selectedAccentText << u"#ff106673"_s << u"#fff2e8d3"_s << u"#ff106673"_s << u"#fff2e8d3"_s;
        QTest::newRow("selected row") << Palette::selectedRow << u"#1a0096a9"_s << u"#1a0096a9"_s << u"#1a0096a9"_s << u"#1a0096a9"_s;
        QTest::newRow("search hit") << Palette::searchHit << u"#8cffd60a"_s << u"#e67a5a00"_s << u"#8cffd60a"_s << u"#e67a5a00"_s;
    }
    void coloursFollowTheLook()
    {
        QFETCH(ThemedColor, colour);
        QFETCH(QString, light);
        QFETCH(QString, dark);
        QFETCH(QString, lightWithContrast);
        QFETCH(QString, darkWithContrast);
        // HexArgb keeps the alpha, which QColor's plain name() leaves out, so a translucent colour
        // can't pass for an opaque one. The first value of a Look is dark, the second more
        // contrast.
        const auto name = [&](Look look) { return colour.in(look).name(QColor::HexArgb); };
        QCOMPARE(name({false, false}), light);
        QCOMPARE(name({true, false}), dark);
        QCOMPARE(name({false, true}), lightWithContrast);
        QCOMPARE(name({true, true}), darkWithContrast);
    }

    void moreContrastMakesRulesStronger()
    {
        QCOMPARE(Palette::rule.in({false, true}), Palette::secondaryText.in({false, false}));
        // QColor::rgb() reports full alpha whatever the colour has, so the same is put on the
        // palette's number before comparing.
        QCOMPARE(Palette::rule.in({true, true}).rgb(), QRgb(0xFF000000 | Palette::colors().dark.mainScale[6].hex()));
    }

    void numbersOutsideTheListsGiveTheNearest()
    {
        QCOMPARE(Palette::category(-3), Palette::category(0));
        QCOMPARE(Palette::category(9), Palette::category(5));
        // Without this the checks above would also pass if every category had the same colour.
        QVERIFY(Palette::category(1).dot.in({}) != Palette::category(2).dot.in({}));
        QCOMPARE(EditorColors::tagText, EditorColors::link);
    }

    /// Whatever colour selected rows have, what is written on them can be read.
    void textOnSelectedRowsIsReadable()
    {
        // The surfaces run from black to white, with middle greys between them, where neither dark
        // nor light ink stands out much. Each has to pass in both looks and with both values of
        // the last argument.
        for (quint32 hex : {0x0064E1u, 0xFFC726u, 0xF74F9Eu, 0x8C8C8Cu, 0xFFFFFFu, 0x000000u, 0x106673u, 0x5DB3C2u, 0x777777u}) {
            for (bool dark : {false, true}) {
                const QColor surface = QColor::fromRgb(hex);
                const auto ratio = [&](const QColor &ink) {
                    const double alpha = ink.alphaF();
                    const SRGB below = SRGB::fromHex(hex);
                    // The ink may be translucent, so it is first mixed into the surface by its
                    // alpha; what counts is the contrast of the colour that is seen.
                    return contrast(below.mixed(SRGB(ink.redF(), ink.greenF(), ink.blueF()), alpha), below);
                };
                QVERIFY(ratio(Palette::onSelected(surface, {dark}, false)) >= 4.4);
                QVERIFY(ratio(Palette::onSelected(surface, {dark}, true)) >= 4.4);
            }
        }
        QCOMPARE(Palette::onSelected(Qt::black, {false}, false), QColor(Qt::white));
    }

    void theChosenAppearanceHoldsAtOnce()
    {
        Appearance &appearance = Appearance::shared();
        appearance.start();
        // Set up after start(), so that a change signalled by start() isn't counted.
        QSignalSpy changes(&appearance, &Appearance::changed);
        Settings::shared().setForLaunch(u"app.appearance"_s, u"dark"_s);
        QCOMPARE(AppSettings::appearance.value(), AppearanceMode::Dark);
        // No event loop runs in between, so the signal has to come from within setForLaunch().
        QCOMPARE(changes.count(), 1);
        QCOMPARE(Palette::paper(), Palette::paper.in({true}));
        // Case matters in the stored name: "Dark" isn't known and falls back to System.
        Settings::shared().setForLaunch(u"app.appearance"_s, u"Dark"_s);
        QCOMPARE(AppSettings::appearance.value(), AppearanceMode::System);
        QCOMPARE(Choices::label(AppearanceMode::System), u"自動"_s);
    }
};

QTEST_MAIN(PaletteTest)
#include "PaletteTest.moc"
