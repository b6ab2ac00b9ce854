#pragma once

#include "base/TextRange.h"

#include <QString>

#include <functional>
#include <optional>

class QObject;

/// Titles for notes that have none. No language model runs on this system, so they come from a note's first lines.
namespace TitleSuggester {

/// The user's setting.
bool isEnabled();
/// Calls `then` in a later turn of the event loop, unless `context` has gone.
void suggest(const QString &text, QObject *context, std::function<void(const std::optional<QString> &title)> then);

/// How much a text says: its characters without white space.
qsizetype bodyLength(QStringView text);
/// Whether a title should be looked for while somebody writes. Pictures and tags don't count, since no title takes them.
bool saysEnough(QStringView text);
/// The first sentence of the first line that says something.
std::optional<QString> firstLineTitle(QStringView text);
/// A raw title without labels, quotes and closing marks, short enough and fit for a file name.
std::optional<QString> clean(QStringView title);

struct Edit {
    TextRange range;
    QString replacement;
    qsizetype titleEnd = 0; ///< after the edit
    bool promoted = false;  ///< the first line became the title, instead of being repeated in it

    friend bool operator==(const Edit &, const Edit &) = default;
};
/// Fills an empty title line from the text below it. A title that says `untitledName` counts as empty too.
std::optional<Edit> firstLineTitleEdit(const QString &text, QStringView untitledName = {});

} // namespace TitleSuggester
