// How long a note takes to be read, beside a plain Markdown parser on the same text, and again after a typed letter.

#include "core/markdown/DocumentStructure.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownText.h"
#include "core/markdown/TitleLine.h"
#include "tools/LongTexts.h"

#include <QElapsedTimer>

#include <algorithm>
#include <cmark.h>
#include <cstdio>
#include <vector>

namespace {

/// The median and the longest of several runs, in milliseconds.
struct Times {
    // In the order of measuring, until median() sorts them in place.
    std::vector<double> runs;

    template <typename Work>
    void measure(Work work)
    {
        QElapsedTimer timer;
        timer.start();
        work();
        runs.push_back(double(timer.nsecsElapsed()) / 1e6);
    }
    double median()
    {
        std::sort(runs.begin(), runs.end());
        // Of 100 runs this is the sorted element 50, the upper of the two in the middle. There has
        // to be at least one run.
        return runs[runs.size() / 2];
    }
    double longest() { return *std::max_element(runs.begin(), runs.end()); }
};

bool run(const char *name, const QString &text)
{
    // cmark reads UTF-8. The conversion happens once and outside the measured work, so it isn't
    // charged to cmark.
    const QByteArray bytes = text.toUtf8();
    Times parser, structure, letter, lines, outline, tags;
    for (int round = 0; round < 100; ++round) {
        // In turns, so that a busy machine slows both.
        parser.measure([&] { cmark_node_free(cmark_parse_document(bytes.data(), size_t(bytes.size()), CMARK_OPT_DEFAULT)); });
        structure.measure([&] { DocumentStructure(text, TitleLine::frontMatterEnd(text)); });
        lines.measure([&] { MarkdownParser::lines(text); });
        outline.measure([&] { MarkdownText::outline(text); });
        tags.measure([&] { MarkdownText::tags(text); });
    }

    QString typed = text;
    DocumentStructure current(typed, TitleLine::frontMatterEnd(typed));
    // The end of the content of the middle line, so there is as much text behind the typed letters
    // as before them, counted in lines.
    const qsizetype place = current.lines[current.lines.size() / 2].contentEnd();
    for (int count = 0; count < 100; ++count) {
        typed.insert(place + count, count % 2 ? u'a' : u'あ');
        // The range covers just the letter of this round. Both letters are one UTF-16 unit long,
        // so place + count is right behind the last one. Each update starts from the result of the
        // one before, as in real typing, and finding the end of the front matter is part of the
        // time.
        letter.measure([&] { current = current.updated(typed, {place + count, 1}, 1, TitleLine::frontMatterEnd(typed)); });
    }

    // Two medians decide: the structure may take no longer than cmark, and a letter has to stay
    // below 1 ms. The longest letter and the three classic readings are only printed.
    const bool holds = structure.median() <= parser.median() && letter.median() < 1;
    std::printf("%-11s %7lld units %6lld lines: cmark %.2f ms, structure %.2f ms, after a letter %.3f ms (longest %.3f); "
                "classic lines %.2f, outline %.2f, tags %.2f%s\n",
                name, (long long)text.size(), (long long)current.lines.size(), parser.median(), structure.median(),
                letter.median(), letter.longest(), lines.median(), outline.median(), tags.median(), holds ? "" : "  TOO SLOW");
    return holds;
}

} // namespace

int main()
{
    bool holds = run("plain", LongTexts::plain());
    // With &= the remaining texts are still measured and printed after one was too slow; && would
    // skip them.
    holds &= run("formatted", LongTexts::formatted());
    holds &= run("structured", LongTexts::structured());
    holds &= run("plain, x10", LongTexts::plain(880'000));
    return holds ? 0 : 1;
}
