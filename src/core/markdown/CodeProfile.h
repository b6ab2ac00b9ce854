#pragma once

#include <QSet>
#include <QString>

/// What there is to know about a family of languages to colour its code.
struct CodeProfile {
    using Words = QSet<QStringView>;

    Words keywords;
    Words literals;
    bool slashComments = false; ///< "//" to the end of the line
    bool hashComments = false;
    bool dashComments = false;  ///< "--"
    bool blockComments = false; ///< "/* */"
    bool nestedBlockComments = false;
    bool singleQuoteStrings = false;
    bool backtickStrings = false; ///< they go on over lines
    bool tripleQuoteStrings = false;
    bool ignoresCase = false;
    bool charLiterals = false; ///< 'x' is a string; any other such quote is none
    bool directives = false;   ///< "#if"

    /// For a fence's word, in lower case.
    static const CodeProfile *find(const QString &language);
};
