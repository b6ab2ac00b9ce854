/*
 * Lets a scanner function answer the usual pattern queries. The other searches all run through
 * forEach, which decides what text the scanner sees and where its matches lie; firstMatch and
 * matches differ in what their visitor answers.
 */
#include "core/markdown/ScannedPattern.h"

ScannedPattern::ScannedPattern(Scanner scanner)
    : m_scanner(std::move(scanner))
{
}

void ScannedPattern::forEach(QStringView text, const Visitor &visit, std::optional<TextRange> range) const
{
    if (!range || *range == TextRange{0, text.size()})
        return m_scanner(text, visit);
    // The scanner sees just the slice, so nothing outside the range can be part of a match.
    // Shifting brings places back to the whole text.
    m_scanner(text.sliced(range->location, range->length), [&](const Pattern::Match &match) {
        return visit(match.shifted(text, range->location));
    });
}

std::optional<Pattern::Match> ScannedPattern::firstMatch(QStringView text, std::optional<TextRange> range) const
{
    std::optional<Pattern::Match> result;
    forEach(text, [&result](const Pattern::Match &match) {
        result = match;
        // Answering false ends the scan after one match.
        return false;
    }, range);
    return result;
}

QList<Pattern::Match> ScannedPattern::matches(QStringView text, std::optional<TextRange> range) const
{
    QList<Pattern::Match> result;
    forEach(text, [&result](const Pattern::Match &match) {
        result.append(match);
        return true;
    }, range);
    return result;
}

bool ScannedPattern::occursIn(QStringView text) const
{
    return firstMatch(text).has_value();
}

QString ScannedPattern::replace(QStringView text, const std::function<QString(const Pattern::Match &)> &replacement) const
{
    return Pattern::replace(text, matches(text), replacement);
}
