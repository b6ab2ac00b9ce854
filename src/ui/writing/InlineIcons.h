#pragma once

#include "ui/text/StyledParagraph.h"

/// What stands in running text for a picture or a file.
namespace InlineIcons {

/// A symbol as high as the letters of a font.
std::shared_ptr<const TextAttachment> symbol(const QString &name, const QFont &font, const QColor &color);
struct Suffix {
    QString text;
    QColor color;
};
/// A symbol and a few words on a plate, and perhaps a text behind it.
std::shared_ptr<const TextAttachment> badge(const QString &symbol, const QString &label, const QFont &font, const QColor &color,
                                            const Suffix &suffix = {});

} // namespace InlineIcons
