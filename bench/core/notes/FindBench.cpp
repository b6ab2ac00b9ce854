// How long it takes to find a text in a long note while somebody types it: what the window waits for at each letter.
#include "core/notes/SearchHits.h"
#include "core/notes/SearchText.h"
#include "tools/Stopwatch.h"

#include <algorithm>
#include <cstdio>

using namespace Qt::StringLiterals;

int main()
{
    const QString paragraph = u"Die **Übergabe** der Wohnung ist am [Freitag](termine.md#freitag), und `code` bleibt.\n"
                              "- Müller zahlt ==600 €== an *Meier*\n\n今日は[[旅行|旅の話]]と**重**要な話。\n\nA line without any marks, as most of them are, and another one behind it.\n"_s;
    const QString note = paragraph.repeated(10'000'000 / paragraph.size());
    for (const QString &term : {u"e"_s, u"en"_s, u"wohnung"_s, u"重要"_s, u"nichts davon"_s}) {
        QList<double> times;
        qsizetype hits = 0;
        for (int round = 0; round < 5; ++round)
            times.append(Stopwatch::milliseconds([&] { hits = SearchText::eachIgnoringMarkdown(SearchText::fold(term), note).size(); }));
        std::ranges::sort(times);
        std::printf("%-16s %8.1f ms   %lld hits\n", qPrintable(term), times[2], static_cast<long long>(hits));
    }
}
