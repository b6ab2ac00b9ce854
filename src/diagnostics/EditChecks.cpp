/*
 * Runs rows of edits against a rule probe: a marked text goes in, the steps are typed or
 * performed, and the marked result is compared with what the row expects. Text and selection are
 * compared as one string.
 */
#include "diagnostics/EditChecks.h"

#include "diagnostics/MarkedText.h"
#include "diagnostics/RuleProbe.h"

namespace {

void trySteps(const SelfTest::EditRow &row)
{
    const MarkedText before = MarkedText::from(row.text);
    RuleProbe probe(before.text, before.selection.value_or(TextRange{before.text.size(), 0}));
    const auto shown = [&probe] { return MarkedText::marked(probe.text(), probe.selection()); };
    const QString start = shown();
    bool didSomething = false;
    for (const SelfTest::Step &step : row.steps) {
        if (step.isTyped)
            probe.type(step.text);
        else
            probe.perform(step.text);
        // Looked at after each step, so a change that a later step takes back still counts.
        didSomething = didSomething || shown() != start;
    }
    // A single step that expects the text it started with has to leave it alone, just like
    // `nothing`.
    if (row.expected == SelfTest::nothing || (row.steps.size() == 1 && row.expected == start))
        return SelfTest::report(row.name, !didSomething, shown());
    // The caret is compared only if the expected text marks one.
    const QString got = MarkedText::from(row.expected).selection ? shown() : probe.text();
    SelfTest::same(row.name, didSomething ? got : got + QStringLiteral(" どの操作も何もしなかった"), row.expected);
}

} // namespace

SelfTest::Step SelfTest::Step::typing(const QString &typed)
{
    Step step(typed);
    step.isTyped = true;
    return step;
}

void SelfTest::edits(const QList<EditRow> &rows)
{
    for (const EditRow &row : rows)
        check(row.name, [&row] { trySteps(row); });
}
