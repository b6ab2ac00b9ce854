#pragma once

#include <QList>
#include <QString>

class HtmlCode;
class HtmlFootnotes;

/// Bulleted, numbered and task lists, one within another.
namespace HtmlList {

bool isItem(QStringView line);
/// The lists that begin at a line with an item. `line` comes to stand behind them.
QStringList html(const QList<QStringView> &lines, const HtmlCode &code, qsizetype &line, HtmlFootnotes &footnotes);

} // namespace HtmlList
