#include "core/markdown/TableCellText.h"

#include "base/Pattern.h"
#include "base/Trim.h"
#include "core/markdown/MarkdownText.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The whole cell is a link; 1: the label, 2: the destination.
const Pattern &wholeLink()
{
    static const Pattern pattern(uR"(^\[([^\[\]]*)\]\(([^()\s]+)\)$)");
    return pattern;
}

QStringView inner(QStringView cell, QStringView wrapper)
{
    return cell.sliced(wrapper.size(), cell.size() - 2 * wrapper.size());
}

/// The emphasis marker around the whole cell; empty without one.
QStringView wrapperOf(QStringView cell)
{
    static constexpr QStringView wrappers[] = {u"**", u"__", u"~~", u"==", u"*", u"_", u"`"};
    const auto found = std::ranges::find_if(wrappers, [cell](QStringView wrapper) {
        if (cell.size() <= 2 * wrapper.size() || !cell.startsWith(wrapper) || !cell.endsWith(wrapper))
            return false;
        const QStringView text = inner(cell, wrapper);
        return !text.contains(wrapper) && !text.startsWith(u' ') && !text.endsWith(u' ');
    });
    return found == std::end(wrappers) ? QStringView() : *found;
}

QString withoutMarkup(const QString &cell)
{
    if (const QStringView wrapper = wrapperOf(cell); !wrapper.isEmpty())
        return inner(cell, wrapper).toString();
    if (const auto link = wholeLink().firstMatch(cell))
        return link->text(1).toString();
    const bool hasMarkup = std::ranges::any_of(cell, [](QChar unit) { return u"*_~=`[]<>!"_s.contains(unit); });
    return hasMarkup ? MarkdownText::plain(cell, false) : cell;
}

} // namespace

QString TableCellText::display(const QString &source)
{
    return withoutMarkup(source).replace(u"\\|"_s, u"|"_s);
}

QString TableCellText::source(const QString &edited, const QString &original)
{
    if (edited == display(original))
        return original;
    const QString text = Trim::blanks(escape(onOneLine(edited))).toString();
    if (text.isEmpty())
        return {};
    if (const QStringView wrapper = wrapperOf(original); !wrapper.isEmpty())
        return wrapper % text % wrapper;
    if (const auto link = wholeLink().firstMatch(original))
        return u'[' % text % u"](" % link->text(2) % u')';
    return text;
}

QString TableCellText::escape(QStringView text)
{
    QString result;
    result.reserve(text.size());
    bool isEscaped = false; // by an odd run of backslashes
    for (const QChar unit : text) {
        if (unit == u'|' && !isEscaped)
            result += u'\\';
        result += unit;
        isEscaped = unit == u'\\' && !isEscaped;
    }
    return result;
}

QString TableCellText::onOneLine(QStringView text)
{
    QString result;
    result.reserve(text.size());
    for (qsizetype at = 0; at < text.size(); ++at) {
        if (text.sliced(at).startsWith(u"\r\n"))
            ++at;
        result += Trim::isNewline(text[at].unicode()) ? u' ' : text[at];
    }
    return result;
}
