/*
 * Pins down the numbers the editor's theme works out: values read from the settings and kept in
 * range, sizes derived from the font size, and line metrics compared with a real layout. Only the
 * first slot goes through the shared Settings, so it takes its stored keys away again; the slots
 * after it build an EditorTheme by hand or ask Fonts directly. The font checks depend on the fonts
 * the machine finds for each face.
 */
#include "base/Settings.h"
#include "ui/text/LineLayout.h"
#include "ui/theme/EditorTheme.h"

#include <QFontInfo>
#include <QTest>

using namespace Qt::StringLiterals;

class EditorThemeTest : public QObject {
    Q_OBJECT

private slots:
    void readsAndClampsSettings()
    {
        // Holds only while no editor setting is stored, so it has to come before the first set()
        // below.
        QCOMPARE(EditorTheme::current(), EditorTheme());
        QCOMPARE(EditorTheme().lineHeight, 1.7);

        Settings &settings = Settings::shared();
        // Only what the user stored counts as a size of their own.
        settings.setForLaunch(u"editor.fontSize"_s, 30);
        QCOMPARE(EditorTheme::current().fontSize, 16.0);
        settings.setForLaunch(u"editor.fontSize"_s, QJsonValue::Undefined);

        // Each number lies outside its range and must come back at the nearest end: 8 as 10, 3.0
        // as 2.4 and 300 as 400.
        settings.set(u"editor.fontSize"_s, 8);
        settings.set(u"editor.lineSpacing"_s, 3.0);
        settings.set(u"editor.maxWidth"_s, 300);
        settings.set(u"editor.fontDesign"_s, u"Serif"_s);
        settings.set(u"editor.imageSize"_s, u"full"_s);
        // The design stays at its default here, so the stored "Serif" with a capital S must not
        // change it, whereas "full" is taken.
        EditorTheme expected;
        expected.fontSize = 10;
        expected.lineHeight = 2.4;
        expected.maxWidth = 400;
        expected.imageSize = EditorTheme::ImageSize::Full;
        QCOMPARE(EditorTheme::current(), expected);
        for (const QString &key : {u"editor.fontSize"_s, u"editor.lineSpacing"_s, u"editor.maxWidth"_s, u"editor.fontDesign"_s, u"editor.imageSize"_s})
            settings.remove(key);

        QCOMPARE(EditorTheme::currentMarkdownSymbols(), EditorTheme::MarkdownSymbols::Hidden);
        settings.setForLaunch(u"editor.showInlineMarkdown"_s, true);
        QCOMPARE(EditorTheme::currentMarkdownSymbols(), EditorTheme::MarkdownSymbols::Always);
        // The boolean key is still true at this point, so the named mode has to win over it.
        settings.setForLaunch(u"editor.markdownSymbols"_s, u"editing"_s);
        QCOMPARE(EditorTheme::currentMarkdownSymbols(), EditorTheme::MarkdownSymbols::Editing);
    }

    void sizesAndHeights_data()
    {
        QTest::addColumn<qreal>("fontSize");
        QTest::addColumn<qreal>("lineHeight");
        QTest::addColumn<QList<int>>("headings");
        QTest::addColumn<qreal>("code");
        QTest::addColumn<qreal>("body");
        QTest::addColumn<QList<qreal>>("spaces"); // before level 1 and 3, after
        using Sizes = QList<int>;
        using Spaces = QList<qreal>;
        QTest::newRow("16") << 16.0 << 1.6 << Sizes{28, 23, 20, 18, 16, 16} << 14.0 << 26.0 << Spaces{16, 12, 4};
        QTest::newRow("15") << 15.0 << 1.7 << Sizes{26, 22, 19, 17, 15, 15} << 13.0 << 26.0 << Spaces{15, 11, 4};
        // Results are whole pixels. This row fits 14 × 1.75 = 24.5, so 25, for the first heading
        // and 14 × 1.7 = 23.8, so 24, for a line. The space before level 3 fits three quarters of
        // the size, 10.5 and so 11, and the space after fits a quarter, 3.5 and so 4.
        QTest::newRow("14") << 14.0 << 1.7 << Sizes{25, 20, 18, 15, 14, 14} << 12.0 << 24.0 << Spaces{14, 11, 4};
        // In the other rows code is two pixels smaller than the text, but at 10 it doesn't shrink
        // any further.
        QTest::newRow("10") << 10.0 << 1.6 << Sizes{18, 15, 13, 11, 10, 10} << 10.0 << 16.0 << Spaces{10, 8, 3};
        QTest::newRow("20") << 20.0 << 1.7 << Sizes{35, 29, 25, 22, 20, 20} << 18.0 << 34.0 << Spaces{20, 15, 5};
    }
    void sizesAndHeights()
    {
        QFETCH(qreal, fontSize);
        QFETCH(qreal, lineHeight);
        EditorTheme theme;
        theme.fontSize = fontSize;
        theme.lineHeight = lineHeight;
        QList<int> headings;
        for (int level = 1; level <= 6; ++level)
            headings.append(theme.headingFont(level).pixelSize());
        QTEST(headings, "headings");
        QTEST(theme.codeFontSize(), "code");
        QTEST(theme.bodyLineHeight(), "body");
        QTEST((QList<qreal>{theme.headingSpacingBefore(1), theme.headingSpacingBefore(3), theme.headingSpacingAfter()}), "spaces");
        // Levels outside 1 to 6 are accepted: 0 gets the font of level 1, and 7 still gets a
        // heading's weight.
        QCOMPARE(theme.headingFont(0), theme.headingFont(1));
        QCOMPARE(theme.headingFont(7).weight(), QFont::DemiBold);
    }

    void aLineHoldsItsInk()
    {
        for (auto design : {EditorTheme::Design::System, EditorTheme::Design::Serif, EditorTheme::Design::Mono}) {
            EditorTheme theme;
            theme.design = design;
            const auto line = theme.bodyLineMetrics();
            // 16 × 1.7 = 27.2 is rounded to 27, and that for each design, so another face doesn't
            // change the distance between lines.
            QCOMPARE(line.height, 27.0);
            // Kanji fill about the font's size and reach a little below the base line.
            QVERIFY(line.inkTop > 0 && line.inkTop < line.baseline && line.baseline <= line.inkBottom && line.inkBottom <= line.height);
            QVERIFY(std::abs(line.inkBottom - line.inkTop - 15) < 2);
            QVERIFY(theme.quoteSpacing().before >= 0 && theme.quoteSpacing().after >= 8);

            // What is measured is what is laid out, whatever font an emoji brings in.
            CharStyle letters;
            letters.font = theme.bodyFont();
            StyledParagraph paragraph(u"国永A😀"_s, letters);
            paragraph.style = theme.bodyParagraphStyle();
            // 500 is wide enough for these four characters to stay on one line, so the height of
            // the layout is that of a single line.
            const LineLayout layout(paragraph, 500);
            QCOMPARE(layout.height(), line.height);
            QCOMPARE(layout.lines().first().baseline, line.baseline);

            // A block's height goes up to the next whole pixel, 100.2 to 101, where rounding to
            // the nearest would give too little room. The space before it is about what a text
            // line leaves above its ink, so both begin equally far down.
            const auto block = theme.blockParagraphStyle(100.2);
            QCOMPARE(block.lineHeight, std::optional(101.0));
            QVERIFY(std::abs(block.spaceBefore - line.inkTop) <= 1);
        }
    }

    void fontsMatchTheirText()
    {
        using Face = Fonts::Face;
        // Text without ink still gives a usable box: as wide as the font size, and reaching above
        // and below the base line at 0.
        const QRectF empty = Fonts::inkBox({}, Fonts::font(Face::System, 16));
        QCOMPARE(empty.width(), 16.0);
        QVERIFY(empty.top() < 0 && empty.bottom() > 0);
        // QFontInfo tells which font was really found, while QFont repeats what was asked for. The
        // check therefore needs a serif font on the machine that differs from the system's.
        QVERIFY(QFontInfo(Fonts::font(Face::Serif, 16)).family() != QFontInfo(Fonts::font(Face::System, 16)).family());
        // Two Latin letters are as wide as one kanji, so that columns of code stay in line.
        const QFontMetricsF mono(Fonts::font(Face::Mono, 14));
        QVERIFY(std::abs(mono.horizontalAdvance(u"iW"_s) - mono.horizontalAdvance(u"国"_s)) < 0.05);
        // Code within text isn't smaller than the text.
        const QFontMetricsF code(Fonts::font(Face::Code, 40)), text(Fonts::font(Face::System, 40));
        // A narrow and a wide letter being equal shows that the face found is monospaced. The next
        // check asks for letters wider than 0.55 × 40 = 22 pixels.
        QCOMPARE(code.horizontalAdvance(u'i'), code.horizontalAdvance(u'W'));
        QVERIFY(code.horizontalAdvance(u'a') > 0.55 * 40 && code.xHeight() > 0.95 * text.xHeight());
    }
};

QTEST_MAIN(EditorThemeTest)
#include "EditorThemeTest.moc"
