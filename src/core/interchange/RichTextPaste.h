#pragma once

#include <QString>

#include <optional>

/// What a clipboard offers of one piece of text.
struct Clipping {
    QByteArray html;
    QString plainText;
};

namespace RichTextPaste {

/// The Markdown to paste; nothing when the plain text says as much, or is Markdown already. May run on any thread.
std::optional<QString> markdown(const Clipping &clipping);

} // namespace RichTextPaste
