#pragma once

#include <QList>
#include <QString>

class HtmlFootnotes;

/// Headings, lists, tables and all that lines make up.
namespace HtmlBlocks {

/// The HTML of a note's lines, or of those within a quote.
QString html(const QList<QStringView> &lines, HtmlFootnotes &footnotes, int depth = 0);

} // namespace HtmlBlocks
