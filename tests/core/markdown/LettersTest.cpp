/*
 * Checks that text read into letters with marks can be written out again, on random texts built
 * from markdown fragments. One test demands the same characters back from untouched letters. The
 * other removes, overtypes or cuts out a range of letters and then asks LetterMarks::written
 * whether the result can still be expressed. Each seed starts its own generator, so the seed alone
 * is enough to build a failing text again.
 */
#include "core/markdown/LetterMarks.h"

#include <QTest>

#include <random>

using namespace Qt::StringLiterals;
using Kind = InlineSpan::Kind;

namespace {

using Random = std::mt19937_64;

size_t below(Random &random, size_t end) { return end > 0 ? size_t(random() % end) : 0; }

QString randomText(Random &random)
{
    static const QString pieces[] = {u"あ"_s, u"word"_s, u"b"_s, u" "_s, u" "_s, u" "_s, u"\\"_s, u"*"_s, u"_"_s, u"2*3"_s, u"==="_s, u"\\*"_s, u"\n"_s, u"**bold text**"_s,
                                     u"*it*"_s, u"_under_"_s, u"__two__"_s, u"***both***"_s, u"**a *b* c**"_s, u"*a **b** c*"_s, u"~~gone~~"_s, u"==seen=="_s,
                                     u"`code`"_s, u"`` a`b ``"_s, u"`C:\\*.txt`"_s, u"[link](a_b.md)"_s, u"**[bold](c.md) x**"_s, u"[*in* it](d.md)"_s, u"[[Plan]]"_s,
                                     u"[[Plan|the plan]]"_s, u"<https://a.b/c_d>"_s, u"[^1]"_s, u"#tag_a"_s, u"**over\nlines**"_s};
    QString text;
    // One to nine pieces. About one in eight goes without the comma and touches its neighbour, so
    // signs can run together.
    for (size_t count = 1 + below(random, 9); count > 0; --count)
        text += pieces[below(random, std::size(pieces))] + (random() % 8 ? u"、"_s : QString());
    return text;
}

Letters read(const QString &text) { return Letters::read(text, {0, text.size()}, {}); }

} // namespace

class LettersTest : public QObject {
    Q_OBJECT

private slots:
    void whatStaysKeepsItsBytes()
    {
        for (quint64 seed = 1; seed <= 3'000; ++seed) {
            Random random(seed);
            const QString text = randomText(random);
            QCOMPARE(LetterMarks::asMeant(read(text)).text, text);
        }
    }

    /// Whatever is done to the letters, they read as they were left. Half an address, or stars in rows, can't always be told from marks.
    void editsReadAsMeant()
    {
        constexpr int tries = 10'000;
        int faults = 0;
        for (quint64 seed = 1; seed <= tries; ++seed) {
            Random random(seed);
            const QString text = randomText(random);
            Letters line = read(text);
            if (line.letters.empty())
                continue;
            // The range holds at least one letter: with 5 letters and first at 4, end can only be
            // 5.
            const size_t first = below(random, line.letters.size()), end = first + 1 + below(random, line.letters.size() - first);
            const auto at = [&line](size_t index) { return line.letters.begin() + std::ptrdiff_t(index); };
            QString did;
            switch (random() % 3) {
            case 0:
                did = u"without"_s;
                line.letters.erase(at(first), at(end));
                break;
            case 1:
                did = u"typed over"_s;
                line.letters.erase(at(first + 1), at(end));
                line.letters[first] = {u'y', line.letters[first].marks};
                // An escape belongs to the sign it protects. The y needs none, while the other
                // marks of the replaced letter stay on it.
                line.letters[first].marks.removeIf([](const Letters::Mark &mark) { return mark.kind == Kind::Escape; });
                break;
            default:
                did = u"cut out"_s;
                line.letters = {at(first), at(end)};
            }
            if (LetterMarks::written(line))
                continue;
            if (++faults < 10)
                qWarning().noquote() << "seed" << seed << did << first << end << text << "->" << LetterMarks::asMeant(line).text;
        }
        // The limit is 10, so up to nine faults pass, and each of those has been printed above.
        QVERIFY(faults < tries / 1000);
    }
};

QTEST_GUILESS_MAIN(LettersTest)
#include "LettersTest.moc"
