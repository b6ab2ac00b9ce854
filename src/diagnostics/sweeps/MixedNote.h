#pragma once

#include "base/TextRange.h"
#include "core/markdown/Dialect.h"

#include <QHash>
#include <QList>
#include <QString>

class QRandomGenerator;

/// Notes in which prose stands beside code, tables, pictures and rules, in any order. Each holds words that occur once, so that
/// it can be told afterwards what has become of the line or the block that a word stood in.
namespace MixedNote {

/// `picture`: a file in the note's folder.
QString made(QRandomGenerator &random, const QString &picture);

/// Where a word stands.
struct Home {
    enum class Kind { Text, Code, Table, Drawn };
    Kind kind = Kind::Text;
    QString block;   ///< what stands there as one, without quote markers and indentation; of a text, only its line's kind
    TextRange range; ///< the line's, or the block's
};
QHash<QString, Home> homes(const QString &text, Dialect dialect);
/// Lines that part two texts.
qsizetype rules(const QString &text, Dialect dialect);

/// The places at the edges of everything that is drawn as one, inside and outside, and those of the lines beside it.
QList<qsizetype> edges(const QString &text, Dialect dialect);

} // namespace MixedNote
