#pragma once

#include "core/interchange/ImportedFile.h"

#include <functional>

/// What a clipboard offers of one piece of text.
struct Clipping {
    QByteArray html;
    QString plainText;
    QByteArray rtf = {}; ///< for the pictures that the HTML only names
};

namespace RichTextPaste {

/// Whether there are pictures in the HTML itself, or beside it.
enum class Pictures { None, Within, Beside };
Pictures pictures(const QByteArray &html);

/// The Markdown to paste; nothing when the plain text says as much, or is Markdown already. May run on any thread.
/// `keep` stores a picture that the clipping holds and answers the target of a link to it. Nothing else is fetched or read.
std::optional<QString> markdown(const Clipping &clipping, const std::function<std::optional<QString>(const ImportedFile &)> &keep = {});

/// The same for a place that takes no styles: the plain text, whose signs stay letters where they are that.
QString words(const Clipping &clipping);

} // namespace RichTextPaste
