#pragma once

#include <QList>
#include <QString>

class HtmlCode;
class HtmlFootnotes;

/// Bulleted, numbered and task lists, one within another.
namespace HtmlList {

bool isItem(QStringView line);
/// The attribute with which a list makes room for numbers up to this one, where the usual room is too small.
QString roomForNumber(qsizetype last);
/// The lists that begin at a line with an item. `line` comes to stand behind them.
QStringList html(const QList<QStringView> &lines, const HtmlCode &code, qsizetype &line, HtmlFootnotes &footnotes);

} // namespace HtmlList
