#pragma once

#include <QList>
#include <QString>

class HtmlFootnotes;

/// Bulleted, numbered and task lists, one within another.
namespace HtmlList {

bool isItem(QStringView line);
/// The lists that begin at a line with an item. `line` comes to stand behind them.
QStringList html(const QList<QStringView> &lines, qsizetype &line, HtmlFootnotes &footnotes);

} // namespace HtmlList
