#pragma once

#include <QDebug>
#include <QString>

#include <concepts>

/// The program's test of itself: a few hundred named checks, one line each on standard output.
///
/// Each group of checks is a function in a file of its own under `sections/`. Most are rows of two tables: `same` for
/// values, and `edits` (see EditChecks.h) for what keys and commands do to a text.
namespace SelfTest {

/// Runs all sections. Whether every check passed.
bool run();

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
