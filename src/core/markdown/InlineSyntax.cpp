/*
 * Supplies the patterns for escapes, addresses in angle brackets, HTML tags and footnote
 * references, each built when first asked for and then shared.
 */
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/InlineSyntax.h"

#define VANTU_PATTERN(name, expression) \
    const Pattern &name() \
    { \
        static const Pattern pattern(expression); \
        return pattern; \
    }
// Four ranges of ASCII punctuation: a star behind the backslash matches, a letter or digit
// doesn't.
VANTU_PATTERN(InlineSyntax::escapeRegex, uR"~(\\[!-/:-@\[-`{-~])~")
VANTU_PATTERN(InlineSyntax::angleLinkRegex, uR"~(<((?:https?://|mailto:)[^\s<>]+)>)~")
VANTU_PATTERN(InlineSyntax::htmlTagRegex, uR"~(</?[A-Za-z][A-Za-z0-9-]*(?:\s+[A-Za-z_:][-A-Za-z0-9_:.]*(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'=<>`]+))?)*\s*/?>)~")
VANTU_PATTERN(InlineSyntax::htmlPartRegex, uR"~(^</?([A-Za-z][A-Za-z0-9-]*)|\s([A-Za-z_:][-A-Za-z0-9_:.]*)(?:\s*=\s*("[^"]*"|'[^']*'|[^\s"'=<>`/]+))?)~")
VANTU_PATTERN(DocumentStructure::footnoteReference, uR"~(\[\^([^\]\[\s]+)\])~")
