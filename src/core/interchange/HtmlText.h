#pragma once

#include <QString>

/// Text as HTML writes it.
namespace HtmlText {

/// The characters that "&amp;", "&#38;" and their like stand for. An unknown reference stays as it is.
QString decoded(QStringView html);

/// A text so written that it is nothing but text, between tags and in an attribute's double quotes.
QString escaped(QStringView text);
/// An attribute for a block with a text of its own, so that Arabic and Hebrew begin at the right. Without letters, it goes along with
/// the blocks around it.
QString direction(QStringView text);
/// The same for what holds other blocks, of which this is the text: marks and indents are on the side where it begins.
QString directionAround(QStringView text);

/// A line without the blanks around it, but for the "　" that Japanese paragraphs begin with.
QStringView line(QStringView text);

/// The text without the characters that no page may hold.
QString withoutForbidden(QString text);

} // namespace HtmlText
