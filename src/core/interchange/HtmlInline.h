#pragma once

#include <QString>

class HtmlFootnotes;

/// The markup within a paragraph, a heading, a cell.
namespace HtmlInline {

/// The HTML of a piece of Markdown; its line ends stay. References lead to `footnotes`, or stay as written without them.
QString html(QStringView markdown, HtmlFootnotes *footnotes);

/// A picture, or a link to what is none; nothing for an address that must not get into a page.
QString image(const QString &target, const QString &label, const QString &attributes = {});
/// The start tag's attribute for a link's address; nothing for one that must not get into a page.
QString linkAttribute(const QString &target);

} // namespace HtmlInline
