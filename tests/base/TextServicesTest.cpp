/*
 * Checks helpers that count and cut text, sort names, write dates, read old encodings and choose
 * the words and symbols of the interface. The tests compare results for fixed input; only
 * decoding() takes its cases from a table, which decoding_data() fills first. Positions and
 * lengths are in UTF-16 units, as QString counts them, so a character on the screen may span
 * several.
 */
#include "base/Characters.h"
#include "base/DateText.h"
#include "base/InterfaceText.h"
#include "base/NameOrder.h"
#include "base/OldEncodings.h"
#include "base/Symbols.h"
#include "base/TextDecoding.h"

#include <QTest>
#include <QTimeZone>

#include <algorithm>

using namespace Qt::StringLiterals;

class TextServicesTest : public QObject {
    Q_OBJECT

private slots:
    void characters()
    {
        // 7 characters: が in two parts, a family, a flag, CR LF, a hat on a letter, a kanji with its variant, a letter
        const QString text = u"か\u3099👨‍👩‍👧🇯🇵\r\ne\u0302葛\U000E0100x"_s;
        QCOMPARE(Characters::count(text), 7);
        QCOMPARE(Characters::count(u"abc、漢字"), 6);
        QCOMPARE(Characters::count({}), 0);
        QCOMPARE(Characters::prefix(text, 2), u"か\u3099👨‍👩‍👧"_s);
        QCOMPARE(Characters::prefix(text, 9), text);
        QCOMPARE(Characters::prefix(text, 0), u""_s);
        // Each repetition is 3 units and joins the next, so the whole is a single character of
        // 3000 units; a prefix must still stay short.
        QVERIFY(Characters::prefix(u"👩‍"_s.repeated(1000), 2).size() < 100); // one character, of any length
        // The first character takes units 0 to 2, the family 2 to 10. So 5 lies within the family:
        // previous() goes to its start, and range() gives all 8 units of it.
        QCOMPARE(Characters::next(text, 0), 2);
        QCOMPARE(Characters::previous(text, 5), 2);
        QCOMPARE(Characters::range(text, 5), (TextRange{2, 8}));
        QCOMPARE(Characters::range(text, text.size()), (TextRange{text.size(), 0}));
    }

    void words()
    {
        const QString text = u"今日は、東京都 don't 12.5！"_s;
        QCOMPARE(Words::count(text), 6); // 今日 は 東京 都 don't 12.5
        QCOMPARE(Words::range(text, 1), (TextRange{0, 2}));
        QCOMPARE(Words::range(text, 10), (TextRange{8, 5}));
        QCOMPARE(Words::range(text, text.size()), (TextRange{text.size() - 1, 1}));
        QCOMPARE(Words::range({}, 0), TextRange());
        // From 3, the comma is passed over and 東京 ends at 6. After the last sign no word follows,
        // and the answer is the end of the text.
        QCOMPARE(Words::nextEnd(text, 3), 6);
        QCOMPARE(Words::nextEnd(text, text.size() - 1), text.size());
        QCOMPARE(Words::previousStart(text, 8), 6);
        QCOMPARE(Words::previousStart(text, 10), 8);
        QCOMPARE(Words::previousStart(u"、、", 2), 0);
    }

    void namesInOrder()
    {
        // Numbers count by value, so 1月 comes before 10月. Case decides only between names that are
        // otherwise equal: note stands before Note, yet note 2 before NOTE 10.
        const QStringList sorted = {u"1月"_s, u"10月"_s, u"note"_s, u"Note"_s, u"note 2"_s, u"NOTE 10"_s, u"あさひ"_s, u"アジ"_s, u"漢字"_s};
        QStringList names = sorted;
        std::ranges::reverse(names);
        std::ranges::sort(names, NameOrder::isBefore);
        QCOMPARE(names, sorted);
        std::ranges::reverse(names);
        std::ranges::sort(names, {}, [](const QString &name) { return NameOrder::Key(name); });
        QCOMPARE(names, sorted);
        QCOMPARE(NameOrder::compare(u"が", u"か\u3099"), 0);
        // Keys must still differ where names part only after 300 equal signs.
        const QString longName(300, u'漢');
        QVERIFY(NameOrder::Key(longName) < NameOrder::Key(longName + u'a'));
        QVERIFY(NameOrder::Key(u"") < NameOrder::Key(u"a"));
    }

    void dates()
    {
        const QDateTime date(QDate(2026, 5, 3), QTime(9, 5));
        QCOMPARE(DateText::fromSkeleton(date, u"yMMMd"), u"2026年5月3日"_s);
        QCOMPARE(DateText::fromSkeleton(date, u"MMMd"), u"5月3日"_s);
        QCOMPARE(DateText::fromSkeleton(date, u"yMMMd", u"en"_s), u"May 3, 2026"_s);
        QCOMPARE(DateText::fromPattern(date, u"EEEE H:mm"), u"日曜日 9:05"_s);
        // An hour west of UTC. The local zone isn't known here, so Qt's own formatting says which
        // hour is right.
        QCOMPARE(DateText::fromPattern(date.toTimeZone(QTimeZone(-3600)), u"H:mm"),
                 date.toTimeZone(QTimeZone(-3600)).toString(u"H:mm"_s));
    }

    void decoding_data()
    {
        QTest::addColumn<QByteArray>("bytes");
        QTest::addColumn<QString>("text");
        const QString text = u"メモ①の表示～～"_s;
        // The second byte of 表 is 0x5C, a backslash in ASCII, and mustn't be read as one.
        QTest::newRow("Shift JIS") << "\x83\x81\x83\x82\x87\x40\x82\xcc\x95\x5c\x8e\xa6\x81\x60\x81\x60"_ba << text;
        QTest::newRow("EUC-JP") << "\xa4\xb3\xa4\xf3\xa4\xcb\xa4\xc1\xa4\xcf"_ba << u"こんにちは"_s;
        QTest::newRow("EUC-JP, kanji only") << "\xc6\xfc\xcb\xdc\xb8\xec"_ba << u"日本語"_s;
        QTest::newRow("ISO-2022-JP") << "a\x1b$B$3$s\x1b(B~\\"_ba << u"aこん~\\"_s;
        QTest::newRow("half-width kana") << "\xb1\xb2\xb3"_ba << u"ｱｲｳ"_s;
        // The literal is split because a hexadecimal escape takes every hex digit that follows:
        // \xe6 and 2 would become one number.
        QTest::newRow("kanji only") << "\x91\xe6"
                                       "2\x95\x94"_ba
                                    << u"第2部"_s;
        QTest::newRow("one rare kanji") << "\xe3Y\x97\xed"_ba << u"綺麗"_s;
        QTest::newRow("accents") << "prot\xe9g\xe9s"_ba << u"protégés"_s;
        QTest::newRow("umlauts") << "sch\xf6n f\xfcr Gr\xf6\xdf"
                                    "e"_ba
                                 << u"schön für Größe"_s;
        QTest::newRow("apostrophe") << "it\x92s l\x92\xc9tat"_ba << u"it’s l’État"_s;
        // The last C3 begins a sequence that never ends, so this isn't UTF-8, and it mustn't pass
        // as an old encoding either. A null QString in these rows stands for no result.
        QTest::newRow("broken UTF-8") << "caf\xc3\xa9s, \xc3\xa9t\xc3\xa9s, caf\xc3"_ba << QString();
        QTest::newRow("data among letters") << "caf\xe9 \x01"_ba << QString();
        QTest::newRow("cut in the middle") << "\x83\x81\x83"_ba << QString();
        QTest::newRow("none of them") << "\xff\xfe\x80"_ba << QString();
        QTest::newRow("control characters") << "\x83\x81\x1a\x1c\x7f\\~"_ba << u"メ\u001a\u001c\u007f\\~"_s;
    }

    void decoding()
    {
        QFETCH(QByteArray, bytes);
        QFETCH(QString, text);
        QCOMPARE(decodeOldEncoding(bytes).value_or(QString()), text);
    }

    void unicodeIsStrict()
    {
        using enum TextDecoding::Encoding;
        QCOMPARE(TextDecoding::decode("\xEF\xBB\xBFあ", Utf8), u"あ"_s);
        QCOMPARE(TextDecoding::decode({}, Utf8), u""_s);
        QVERIFY(!TextDecoding::decode("a\xE3\x81", Utf8));
        QCOMPARE(TextDecoding::decode(QByteArrayView("\xFE\xFF\x30\x42"), Utf16), u"あ"_s);
        QCOMPARE(TextDecoding::decode(QByteArrayView("\xFF\xFE\x42\x30"), Utf16), u"あ"_s);
        // Without a byte order mark UTF-16 is refused, as are an odd number of bytes and D842,
        // half of a surrogate pair.
        QVERIFY(!TextDecoding::decode(QByteArrayView("\x42\x30"), Utf16));
        QVERIFY(!TextDecoding::decode(QByteArrayView("\xFF\xFE\x42\x30\x42"), Utf16));
        QVERIFY(!TextDecoding::decode(QByteArrayView("\xFF\xFE\x42\xD8"), Utf16));
    }

    void interfaceTexts()
    {
        // Spaces around Mac go with it, and words that only contain Mac or Finder, as in the last
        // row, stay.
        const QList<std::pair<QString, QString>> cases = {
            {u"Finderで表示"_s, u"ファイルマネージャーで表示"_s},
            {u"この Mac の内容で上書きする"_s, u"このコンピュータの内容で上書きする"_s},
            {u" 件のメモを Mac のゴミ箱に移動します。"_s, u" 件のメモをコンピュータのゴミ箱に移動します。"_s},
            {u"このMacの「書類」フォルダ"_s, u"このコンピュータの「書類」フォルダ"_s},
            {u"プレビューで開く"_s, u"標準のアプリで開く"_s},
            {u"Machine、macOS、Finders"_s, u"Machine、macOS、Finders"_s},
        };
        for (const auto &[key, shown] : cases)
            QCOMPARE(interfaceText(key), shown);
    }

    void symbols()
    {
        QCOMPARE(Symbols::glyph(u"chevron.right"), u"\uF142"_s);
        QCOMPARE(Symbols::glyph(u"xmark.circle.fill"), u"\uF159"_s);
        QCOMPARE(Symbols::glyph(u"no.such.symbol"), QString());
    }
};

QTEST_GUILESS_MAIN(TextServicesTest)
#include "TextServicesTest.moc"
