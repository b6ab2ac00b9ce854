#include "diagnostics/EditChecks.h"

#include "diagnostics/MarkedText.h"
#include "diagnostics/RuleProbe.h"

SelfTest::Step SelfTest::Step::typing(const QString &typed)
{
    Step step(typed);
    step.isTyped = true;
    return step;
}

void SelfTest::edits(const QList<EditRow> &rows)
{
    for (const EditRow &row : rows) {
        const MarkedText before = MarkedText::from(row.text);
        RuleProbe probe(before.text, before.selection.value_or(TextRange{before.text.size(), 0}));
        for (const Step &step : row.steps) {
            if (step.isTyped)
                probe.type(step.text);
            else
                probe.perform(step.text);
        }
        const QString got = MarkedText::from(row.expected).selection ? MarkedText::marked(probe.text(), probe.selection()) : probe.text();
        same(row.name, got, row.expected);
    }
}
