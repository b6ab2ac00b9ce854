#pragma once

#include <QDebug>
#include <QList>
#include <QString>

#include <concepts>
#include <functional>
#include <optional>
#include <span>
#include <stdexcept>

/// The program's test of itself: a few hundred named checks, one line each on standard output.
///
/// Each group of checks is a function in a file of its own under `sections/`. Most are rows of three tables: `same` for
/// values, `edits` (EditChecks.h) for what the editing rules do to a text, `keys` (KeyChecks.h) for what happens in an editor.
namespace SelfTest {

/// Runs these groups. How many checks failed.
int run(std::span<void (*const)()> sections);
int run(const QList<std::function<void()>> &parts);

/// What a check needs isn't there: a cell, a command, a word of its text.
struct Missing : std::runtime_error {
    explicit Missing(const QString &what) : std::runtime_error(what.toStdString()) {}
};
/// What a look-up found. Where that is nothing, the check fails, and not the program.
template<typename Value>
Value found(std::optional<Value> value, const QString &what)
{
    return value ? *std::move(value) : throw Missing(what);
}
template<typename Value>
Value &found(Value *value, const QString &what)
{
    return value ? *value : throw Missing(what);
}
/// Carries out one check. Where something is missing it fails under its name, and the others go on.
void check(const QString &name, const std::function<void()> &body);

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

/// Expected by a row of a table none of whose keys or steps may change anything. With the text that it begins with in its
/// place, a single key may not do anything, and several can't pass when none of them does.
inline const QString nothing;

/// The check that a value is the expected one. Where it takes a look-up that may find nothing, it comes as a function.
template<typename Value, typename Expected>
    requires std::equality_comparable_with<Value, Expected>
void same(const QString &name, const Value &value, const Expected &expected)
{
    report(name, value == expected, described(value));
}
template<std::invocable Compute, typename Expected>
void same(const QString &name, const Compute &compute, const Expected &expected)
{
    check(name, [&] { same(name, compute(), expected); });
}

} // namespace SelfTest
