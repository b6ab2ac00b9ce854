#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QString>
#include <QStringList>

#include <optional>

/// The languages that a code block's fence may name.
namespace CodeLanguages {

struct Language {
    QString id; ///< lower case
    QString displayName;
    QStringList aliases;
};
const QList<Language> &all();

/// Words that say that it is no code at all.
bool isPlain(const QString &word);
/// What a fence's word stands for.
const Language *find(const QString &word);
/// The label of a block. A word that nobody knows is its own; plain text has none.
std::optional<QString> displayName(const QString &word);
/// Ids to complete a typed word with, the likeliest first. `allowsEmpty`: nothing typed yet offers them all.
QStringList candidates(const QString &typed, bool allowsEmpty);

/// The language being typed behind an opening fence, up to the caret.
std::optional<TextRange> typedRange(QStringView text, qsizetype lineStart, qsizetype caret, bool allowsEmpty);
/// All that stands behind the marks of an opening fence.
std::optional<TextRange> infoRange(QStringView text, qsizetype lineStart);

} // namespace CodeLanguages
