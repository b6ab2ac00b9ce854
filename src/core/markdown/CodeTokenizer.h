#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QString>

/// Finds what to colour in code. It knows words and signs, no grammar, and reads each block on its own.
namespace CodeTokenizer {

enum class Kind : quint8 {
    Comment,
    Keyword,
    String,
    Number, ///< also words like "true", constants, and the keys of data
    Type,
    Function,
};

struct Token {
    TextRange range;
    Kind kind = Kind::Comment;
    friend bool operator==(const Token &, const Token &) = default;
};

/// In order, none over another. `language` is a fence's word; one that isn't known gives none.
QList<Token> tokens(QStringView code, const QString &language);

} // namespace CodeTokenizer
