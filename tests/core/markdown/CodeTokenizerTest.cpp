/*
 * Checks the colouring of code blocks and the handling of the language named behind a fence.
 * CodeTokenizer splits code into coloured ranges, which the tests write out in a short notation,
 * and it has to stay linear on input that opens things without closing them. CodeLanguages
 * supplies display names, suggestions, and the ranges of the typed name and of everything behind
 * the fence.
 */
#include "core/markdown/CodeLanguages.h"
#include "core/markdown/CodeTokenizer.h"
#include "tests/core/markdown/LinearTime.h"

#include <QTest>

using namespace Qt::StringLiterals;

class CodeTokenizerTest : public QObject {
    Q_OBJECT

private slots:
    void coloursCode_data()
    {
        QTest::addColumn<QString>("language");
        QTest::addColumn<QString>("code");
        QTest::addColumn<QString>("expected"); // c(omment) k(eyword) s(tring) n(umber) t(ype) f(unction)
        const auto row = [](const char *language, const char *code, const char *expected) {
            QTest::addRow("%s: %s", language, code) << QString::fromUtf8(language) << QString::fromUtf8(code) << QString::fromUtf8(expected);
        };
        row("swift", "// note\nlet count: Int = 42\nlet name = \"a\\\"b\"", "c[// note] k[let] t[Int] n[42] k[let] s[\"a\\\"b\"]");
        row("swift", "/* a /* b */ c */ MAX_COUNT X1 func  go() run()", "c[/* a /* b */ c */] n[MAX_COUNT] k[func] f[go] f[run]");
        row("swift", "#if DEBUG\n@objc 'a'", "k[#if] n[DEBUG] t[@objc]");
        // The point in 2.x isn't part of the number, as no digit follows it.
        row("py", "'''a\nb''' True true 0xFF_f 1.5e-3 2.x #c", "s['''a\nb'''] n[True] n[0xFF_f] n[1.5e-3] n[2] c[#c]");
        // A string in backticks runs across lines, while an unclosed quote ends with its line.
        row("js", "`a\nb` 'open\nx", "s[`a\nb`] s['open]");
        row("sql", "SELECT a -- b", "k[SELECT] c[-- b]");
        // The quote in <'x> begins a lifetime and not a string, or everything up to the next quote
        // would be coloured.
        row("rust", "fn a<'x>('\\n', 'y') /* open", "k[fn] f[a] s['\\n'] s['y'] c[/* open]");
        row("json", "{\"a\" : \"b\", \"c\": -1.5, \"d\": [true, x]}", "n[\"a\"] s[\"b\"] n[\"c\"] n[-1.5] n[\"d\"] n[true]");
        // The // in the address is no comment and 2x is no number, so both stay plain.
        row("yaml", "- a: yes # b\nurl: http://x\n# c\nn: [ 1, 2x, 'd']", "n[a] n[yes] c[# b] n[url] c[# c] n[n] n[1] s['d']");
        row("html", "<!-- c --><a href=\"x\">1</a>", "c[<!-- c -->] t[a] n[href] s[\"x\"] t[a]");
        row("css", "@media x { .a { color: #fff; width : 10px } }", "k[@media] k[color] n[#fff] k[width] n[10px]");
        // Outside the braces # begins a selector; within them, as in the row above, it begins a
        // colour.
        row("scss", "#head .b::after { // c\n}", "t[#head] t[.b::after] c[// c]");
        row("diff", "--- a\n@@ 1\n-x\n+y\n z", "k[--- a] k[@@ 1] s[-x] t[+y]");
        // Nothing is coloured in this row and the two below: for plain text, for a language
        // without colouring, and for none at all.
        row(" Text ", "let 1", "");
        row("c#", "class A", "");
        row("", "1", "");
    }

    void coloursCode()
    {
        QFETCH(QString, language);
        QFETCH(QString, code);
        QStringList found;
        // The kind is used as an index into the six letters, so their order has to match that of
        // the enumeration.
        for (const CodeTokenizer::Token &token : CodeTokenizer::tokens(code, language))
            found.append(u"%1[%2]"_s.arg(u"cksntf"_s[int(token.kind)], code.mid(token.range.location, token.range.length)));
        QTEST(found.join(u' '), "expected");
    }

    void anyCodeCostsLinearTime()
    {
        // Most pieces open a string, comment or tag that isn't closed. A tokenizer that searched
        // to the end of the text for each of them would take quadratic time.
        for (const QString &language : {u"swift"_s, u"python"_s, u"json"_s, u"yaml"_s, u"html"_s, u"scss"_s, u"diff"_s}) {
            for (const QString &piece : {u"a"_s, u" "_s, u"\"a"_s, u"'''"_s, u"\\"_s, u"/*"_s, u"<a "_s, u"<!--"_s, u"{a "_s, u"#a"_s, u"1"_s, u"a:"_s}) {
                // The divisor shortens the text: "<!--" is repeated 15000 times at 1 and 7500
                // times at 2.
                const auto tokens = [&](int divisor) { CodeTokenizer::tokens(piece.repeated(60000 / piece.size() / divisor), language); };
                QVERIFY2(costsLinearTime(tokens), qPrintable(language + u": "_s + piece));
            }
        }
    }

    void knowsLanguages()
    {
        QCOMPARE(CodeLanguages::displayName(u" C# "_s), u"C#"_s);
        QCOMPARE(CodeLanguages::displayName(u"Zig"_s), u"Zig"_s);
        QCOMPARE(CodeLanguages::displayName(u"Plaintext"_s), std::nullopt);
        // A name that is already typed in full is no longer suggested, as the next line shows.
        QCOMPARE(CodeLanguages::candidates(u"py"_s, false), QStringList{u"python"_s});
        QCOMPARE(CodeLanguages::candidates(u"python"_s, false), QStringList());
        // Names that begin with the typed letter come before those that merely contain it.
        QCOMPARE(CodeLanguages::candidates(u"s"_s, false).mid(0, 4), (QStringList{u"sql"_s, u"swift"_s, u"bash"_s, u"css"_s}));
        QCOMPARE(CodeLanguages::candidates({}, true).size(), 24);
    }

    void findsTheLanguageBehindAFence_data()
    {
        // The sign ‸ stands for the caret and is taken out before the text is read. The word none
        // stands for no range.
        QTest::addColumn<QString>("line"); // with the caret
        QTest::addColumn<QString>("typed");
        QTest::newRow("a word") << u"```sw‸  "_s << u"sw"_s;
        QTest::newRow("tildes, indented") << u"   ~~~~c++‸"_s << u"c++"_s;
        QTest::newRow("text behind") << u"```s‸w"_s << u"none"_s;
        QTest::newRow("in a list") << u"    ```s‸"_s << u"s"_s;
        QTest::newRow("two marks") << u"``s‸"_s << u"none"_s;
        QTest::newRow("in the marks") << u"``‸`"_s << u"none"_s;
        QTest::newRow("too long") << u"```"_s + u"a"_s.repeated(33) + u'‸' << u"none"_s;
        QTest::newRow("two words") << u"```a b‸"_s << u"none"_s;
    }

    void findsTheLanguageBehindAFence()
    {
        QFETCH(QString, line);
        // The caret has to be found before the next line removes its sign from the row's text.
        const qsizetype caret = line.indexOf(u'‸');
        // The line in front shifts everything by two units, hence the 2 added to the caret:
        // "```sw‸" has it at 5, which becomes 7. The break behind is CRLF, so neither of its
        // characters may count as text behind the caret.
        const QString text = u"x\n"_s + line.remove(caret, 1) + u"\r\ny"_s;
        const auto range = CodeLanguages::typedRange(text, 2, 2 + caret, false);
        QTEST(range ? text.mid(range->location, range->length) : u"none"_s, "typed");
    }

    void findsWhatStandsBehindAFence()
    {
        // The range covers "js {1}", six units from 3 on, without the line break. A fence with
        // nothing behind it still gives an empty range, whereas a line without a fence gives none.
        QCOMPARE(CodeLanguages::infoRange(u"```js {1}\r\n", 0), TextRange(3, 6));
        QCOMPARE(CodeLanguages::infoRange(u"a\n- 1. ```js\n", 2), TextRange(10, 2));
        QCOMPARE(CodeLanguages::infoRange(u"> ~~~\n", 0), TextRange(5, 0));
        QCOMPARE(CodeLanguages::infoRange(u"- `js`\n", 0), std::nullopt);
        QCOMPARE(CodeLanguages::infoRange(u"```", 0), TextRange(3, 0));
        QCOMPARE(CodeLanguages::infoRange(u"a", 0), std::nullopt);
    }
};

QTEST_GUILESS_MAIN(CodeTokenizerTest)
#include "CodeTokenizerTest.moc"
