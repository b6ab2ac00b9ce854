#pragma once

#include "core/markdown/EditResult.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownRegex.h"

#include <QList>

#include <algorithm>
#include <optional>

/// For changing links in a note while code stays as it is: there they are text to be read.
namespace LinkEdits {

/// Calls `visit` with each match of a pattern that doesn't begin in code; its ranges are those in the whole text. Lines
/// without `hint` are skipped, since most have no link.
template <typename Expression, typename Visit>
void forEachOutsideCode(QStringView text, const Expression &pattern, QStringView hint, Visit visit)
{
    MarkdownParser::forEachLine(text, [&](const MarkdownParser::Visited &line) {
        if (line.kind.type == LineKind::Code || line.kind.type == LineKind::CodeFence || !line.text.contains(hint))
            return true;
        const QList<Pattern::Match> code = MarkdownRegex::codeSpan().matches(line.text);
        pattern.forEach(line.text, [&](const Pattern::Match &match) {
            const bool isCode = std::ranges::any_of(code, [&match](const Pattern::Match &span) {
                return span.range().contains(match.range().location);
            });
            if (!isCode)
                visit(match.shifted(text, line.range.location));
            return true;
        });
        return true;
    });
}

/// The text after the edits, which are in order and apart; nothing without any.
std::optional<QString> apply(const QList<TextReplacement> &edits, const QString &text);

} // namespace LinkEdits
