#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QStringView>

/// English words, held against a dictionary. For the main thread; the dictionary is read when the first word is asked for.
namespace Spelling {

/// The words that the dictionary doesn't have, in order. Names in capitals and words with digits or other letters beside them
/// aren't looked at.
QList<TextRange> mistakes(QStringView text);

} // namespace Spelling
