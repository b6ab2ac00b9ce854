/*
 * Finds out whether a link, a heading or a tag is being typed before the caret, and picks the
 * names that fit it. `Completion::at` tries links before tags on the text up to the caret, then
 * uses the whole line to rule out code. `CompletionNames` folds its list at the first query that
 * isn't empty and keeps the result, whose lines run parallel to the names.
 */
#include "core/notes/Completion.h"

#include "base/Characters.h"
#include "base/Pattern.h"
#include "base/Trim.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/notes/SearchText.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype mostCandidates = 50;

/// Whether the caret stands in inline code, or behind a mark that may still become some.
bool isInCode(QStringView line, qsizetype caret)
{
    qsizetype end = 0; // of the last code
    for (const Pattern::Match &match : MarkdownRegex::codeSpan().matches(line)) {
        // The first code that ends behind the caret settles it: the caret is inside, or else
        // before it, where an unpaired backtick since the last code counts as code too. A caret
        // right behind a closing backtick is outside.
        if (match.range().end() > caret)
            return match.range().location < caret || line.sliced(end, caret - end).contains(u'`');
        if (line.sliced(end, match.range().location - end).contains(u'`'))
            return true;
        end = match.range().end();
    }
    return line.sliced(end, caret - end).contains(u'`');
}

std::optional<Completion> link(QStringView before)
{
    const qsizetype start = before.lastIndexOf(u"[[");
    // "![[" begins an embed, which gets no completion here.
    if (start < 0 || (start > 0 && before[start - 1] == u'!'))
        return {};
    const QStringView typed = before.sliced(start + 2);
    if (typed.contains(u']') || typed.contains(u'|'))
        return {};
    const qsizetype heading = typed.indexOf(u'#');
    if (heading < 0) {
        if (Characters::count(typed) > 80)
            return {};
        // Positions count from the start of the line: "see [[No" gives the range {6, 2} and the
        // anchor 4.
        return Completion{Completion::Kind::WikiLink, {start + 2, typed.size()}, start};
    }
    const QStringView note = Trim::blanks(typed.first(heading));
    if (note.isEmpty() || typed.indexOf(u'#', heading + 1) >= 0 || Characters::count(typed) > 160)
        return {};
    // For "[[Note#He" the "#" is at 6, so the range is {7, 2} and a choice replaces only the
    // heading.
    const qsizetype anchor = start + 2 + heading;
    return Completion{Completion::Kind::Heading, {anchor + 1, before.size() - anchor - 1}, anchor, note.toString()};
}

std::optional<Completion> tag(QStringView before)
{
    // "#123" is no tag, but an issue's number, and Return goes to the next line.
    static const Pattern name(uR"((?!\p{N}+$)[\p{L}\p{N}\p{M}_\-/]{1,80})");
    const qsizetype start = before.lastIndexOf(u'#');
    // A "#" inside a word, as in "a#b", begins no tag: it needs the line's start, a space or one
    // of these signs before it.
    if (start < 0 || (start > 0 && !before[start - 1].isSpace() && !u"(（「『【[*~="_s.contains(before[start - 1])))
        return {};
    const QStringView typed = before.sliced(start + 1);
    if (typed.startsWith(u'/') || !name.matchesWhole(typed))
        return {};
    return Completion{Completion::Kind::Tag, {start, typed.size() + 1}, start};
}

} // namespace

std::optional<Completion> Completion::at(QStringView line, qsizetype caret)
{
    const QStringView before = line.first(caret);
    auto completion = link(before);
    if (!completion)
        completion = tag(before);
    // Checked last and on the full line, because a closing backtick behind the caret matters as
    // well.
    return completion && !isInCode(line, caret) ? completion : std::nullopt;
}

CompletionNames::CompletionNames(const QStringList &names) : m_names(names) {}

QStringList CompletionNames::matching(QStringView typed) const
{
    if (typed.isEmpty())
        return m_names.first(std::min(mostCandidates, m_names.size()));
    if (m_folded.isEmpty())
        m_folded = SearchText::fold(m_names.join(u'\n'));
    const QString folded = SearchText::fold(typed);
    QStringList beginning;
    QStringList holding;
    auto name = m_names.begin();
    // Empty lines are kept by `tokenize`, so the n-th line belongs to the n-th name. This holds
    // only while no name contains a line break.
    for (const QStringView line : QStringView(m_folded).tokenize(u'\n')) {
        // Names that merely hold the text stop being gathered at 50, but the search goes on, since
        // a later name may begin with it and goes first.
        if (line.startsWith(folded))
            beginning.append(*name);
        else if (holding.size() < mostCandidates && line.contains(folded))
            holding.append(*name);
        if (++name == m_names.end() || beginning.size() == mostCandidates)
            break;
    }
    // With 30 that begin and 40 that hold, the answer is the 30 and the first 20 of the others.
    return (beginning + holding).first(std::min(mostCandidates, beginning.size() + holding.size()));
}

QStringList CompletionNames::tagsMatching(QStringView typed) const
{
    // What is typed must have its "#", as the first character is cut off unseen.
    QStringList tags = matching(typed.sliced(1));
    // Only a sole match ends the list: after "#note", a tag "notes" keeps both on offer.
    if (tags.size() == 1 && tags.first().compare(typed.sliced(1), Qt::CaseInsensitive) == 0)
        return {};
    for (QString &tag : tags)
        tag.prepend(u'#');
    return tags;
}
