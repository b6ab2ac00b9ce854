/*
 * Runs the editing commands on texts that invite repeated searching and fails when one takes 8
 * seconds of processor time. The data function supplies the texts, mostly around 60,000 units
 * long; the test runs its whole table of commands on each and drops the answers, as only the time
 * matters.
 */
#include "core/markdown/Callouts.h"
#include "core/markdown/CodeBlocks.h"
#include "core/markdown/FootnoteEditing.h"
#include "core/markdown/FormatState.h"
#include "core/markdown/InlineFormatting.h"
#include "core/markdown/InlineWrapping.h"
#include "core/markdown/LineTransforms.h"
#include "core/markdown/ReturnKey.h"

#include <QTest>

#include <ctime>

using namespace Qt::StringLiterals;

/// Long lines, long lists and many fences, which a careless search would go through again and again.
class EditingSpeedTest : public QObject {
    Q_OBJECT

private slots:
    void commandsCostLinearTime_data()
    {
        QTest::addColumn<QString>("text");
        QTest::newRow("stars") << u"*a *a "_s.repeated(10'000);
        QTest::newRow("pairs of stars") << u"**a** *b* "_s.repeated(6'000);
        // A single run of ticks with no other run to close it.
        QTest::newRow("backticks") << QString(60'000, u'`');
        QTest::newRow("runs of backticks") << u"` `` ``` "_s.repeated(6'000);
        QTest::newRow("brackets") << QString(60'000, u'[');
        // A link target that opens 60,000 parentheses and closes none.
        QTest::newRow("parentheses") << u"[a]("_s + QString(60'000, u'(');
        QTest::newRow("underscores") << u"_a_b "_s.repeated(12'000);
        QTest::newRow("quotes") << u"> "_s.repeated(10'000) + u"a"_s;
        QTest::newRow("quote lines") << u"> a\n"_s.repeated(15'000);
        QTest::newRow("numbered list") << u"1. a\n2. b\n"_s.repeated(6'000);
        // Each line is one tab deeper than the one before, so the 300 lines come to 46,350 units,
        // nearly all of them tabs.
        QTest::newRow("nested list") << [] {
            QString list;
            for (int depth = 0; depth < 300; ++depth)
                list += QString(depth, u'\t') + u"1. a\n"_s;
            return list;
        }();
        // A closing fence can't carry a name, so the first block stays open to the end of the
        // text.
        QTest::newRow("open fences") << u"```a\n"_s.repeated(12'000);
    }

    void commandsCostLinearTime()
    {
        QFETCH(QString, text);
        const TextRange all{0, text.size()};
        // The caret stands at the end of the last line that has content: a final line feed is
        // stepped over, as the empty line behind it would give the commands little to do.
        const TextRange end{text.endsWith(u'\n') ? text.size() - 1 : text.size(), 0};
        // The lambdas refer to the locals above, so they must not outlive this function.
        const std::pair<const char *, std::function<void()>> commands[] = {
            {"bold", [&] { InlineWrapping::toggleStyle(u"**"_s, all, text, true); }},
            {"italic at the caret", [&] { InlineWrapping::toggleStyle(u"*"_s, {text.size() / 2, 0}, text, true); }},
            {"code", [&] { InlineWrapping::toggleStyle(u"`"_s, {1, text.size() - 2}, text, true); }},
            {"return", [&] { ReturnKey::newline(end, text, DocumentStructure(text), true); }},
            {"tab", [&] { LineTransforms::shiftItems(1, {text.size() / 2, 0}, text, true); }},
            {"numbers", [&] { LineTransforms::toggleList(ListContinuation::Kind::Ordered, all, text, true); }},
            {"heading", [&] { LineTransforms::setHeading(2, all, text, true); }},
            {"up", [&] { LineTransforms::moveLines(true, end, text, true); }},
            {"callout", [&] { Callouts::change({}, end, text, true); }},
            {"code block", [&] { CodeBlocks::toggle(end, text, true); }},
            {"footnote", [&] { FootnoteEditing::insert(end, text, true); }},
            {"formats", [&] { FormatState::inspect(end, text, true); }},
            {"formats of all", [&] { FormatState::inspect(all, text, true); }},
        };
        for (const auto &[name, run] : commands) {
            // The process's own time: a busy machine doesn't count.
            const std::clock_t start = std::clock();
            run();
            // Divides the ticks per second first: with 1,000,000 of them, 1,000 ticks make a
            // millisecond.
            const long milliseconds = long((std::clock() - start) / (CLOCKS_PER_SEC / 1000));
            if (qEnvironmentVariableIsSet("VANTU_SHOW_TIMES"))
                qInfo("%s: %ld ms", name, milliseconds);
            // Quadratic time would be far beyond.
            QVERIFY2(milliseconds < 8000, name);
        }
    }
};

QTEST_GUILESS_MAIN(EditingSpeedTest)
#include "EditingSpeedTest.moc"
