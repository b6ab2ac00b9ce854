#pragma once

#include <QDebug>
#include <QString>

#include <concepts>
#include <span>

/// The program's test of itself: a few hundred named checks, one line each on standard output.
///
/// Each group of checks is a function in a file of its own under `sections/`. Most are rows of three tables: `same` for
/// values, `edits` (EditChecks.h) for what the editing rules do to a text, `keys` (KeyChecks.h) for what happens in an editor.
namespace SelfTest {

/// Runs these groups. How many checks failed.
int run(std::span<void (*const)()> sections);

/// The result of one check. `got` describes what was observed; it is printed when the check fails.
void report(const QString &name, bool ok, const QString &got);

inline QString described(const QString &value) { return value; }
template<typename Value>
QString described(const Value &value)
{
    QString text;
    QDebug(&text).nospace() << value;
    return text;
}

/// The check that a value is the expected one.
template<typename Value, typename Expected>
    requires std::equality_comparable_with<Value, Expected>
void same(const QString &name, const Value &value, const Expected &expected)
{
    report(name, value == expected, described(value));
}

} // namespace SelfTest
