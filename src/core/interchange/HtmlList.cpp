/*
 * Turns a run of Markdown list lines into nested HTML lists in two passes. The first reads the
 * lines into a flat sequence of items, each with its indent, and moves the caller's line index
 * past them. The second walks that sequence once and derives the nesting from the indents alone,
 * calling itself for each deeper list. All levels of that recursion share one position in the
 * sequence, so what an inner list has written the outer one doesn't see again.
 */
#include "core/interchange/HtmlList.h"

#include "base/Pattern.h"
#include "base/Trim.h"
#include "core/interchange/HtmlCode.h"
#include "core/interchange/HtmlInline.h"
#include "core/interchange/HtmlText.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Bounds the recursion of Writer::list(). Items indented below this depth aren't lost: they become
// further items of the deepest list.
constexpr int deepest = 100;

const Pattern &itemPattern()
{
    // The groups are the indent, the marker and the sign in a task's brackets. A blank must follow
    // the marker, so "1.5" begins no item, and "- [x]y" is a plain item with the text "[x]y". At
    // most nine digits are taken, which keeps the number within an int.
    static const Pattern pattern(uR"~(^([ \t]*)([-*+]|\d{1,9}[.)])[ \t]+(?:\[([ xX])\](?:[ \t]+|$))?)~");
    return pattern;
}

struct Item {
    qsizetype indent = 0;
    bool isOrdered = false;
    int number = 1;
    bool hasBracket = false; ///< behind the number
    bool isTask = false;
    bool isChecked = false;
    struct Part {
        QStringView text;
        QString code; ///< in place of a text
    };
    QList<Part> parts;
};

Item item(const Pattern::Match &match, QStringView line)
{
    const QStringView indent = match.text(1);
    const QStringView marker = match.text(2);
    // A tab counts as four columns: size() already counts it as one, so three more are added. A
    // tab and a space make 2 + 3 = 5. A numbered marker has at least a digit and its sign, hence
    // the test for more than one character.
    Item item{.indent = indent.size() + 3 * indent.count(u'\t'), .isOrdered = marker.size() > 1, .parts = {{line.sliced(match.range().end()), {}}}};
    if (item.isOrdered) {
        item.number = marker.chopped(1).toInt();
        item.hasBracket = marker.endsWith(u')');
    }
    item.isTask = match.group(3).has_value();
    item.isChecked = item.isTask && match.text(3) != u" ";
    return item;
}

/// All items up to the first line that neither is one nor goes on with one.
QList<Item> items(const QList<QStringView> &lines, const HtmlCode &code, qsizetype &line)
{
    // The first line must be an item. An indented line in its place would reach items.last() while
    // the list is still empty.
    QList<Item> items;
    while (line < lines.size()) {
        const QStringView text = lines[line];
        // An indented line that isn't blank goes on with the item above it. An empty or blank
        // line, or one at the margin that is no item, ends the run.
        const bool isInItem = !text.isEmpty() && Trim::isSpaceOrTab(text.front().unicode()) && !Trim::blanks(text).isEmpty();
        const auto match = itemPattern().firstMatch(text);
        if (match)
            items.append(item(*match, text));
        else if (!isInItem)
            break;
        // There is no ++line on this path: the loop relies on code.html() to move `line` behind
        // the code.
        if (code.beginsAt(line)) {
            // The code began on the item's own line, so the text taken from there belongs to the
            // code and would otherwise show twice.
            if (match)
                items.last().parts.clear();
            items.last().parts.append({{}, code.html(line)});
            continue;
        }
        if (!match)
            items.last().parts.append({HtmlText::line(text), {}});
        ++line;
    }
    return items;
}

// Consumes the flat sequence from front to back. Each call of list() takes at least one item,
// because its first item passes its own test, so the loops around it come to an end.
class Writer {
public:
    Writer(QList<Item> items, HtmlFootnotes &footnotes)
        : m_items(std::move(items)), m_footnotes(footnotes)
    {
    }

    bool atEnd() const { return m_next == m_items.size(); }

    /// The list that the next item begins, with those inside it.
    QString list(int depth = 0)
    {
        const Item base = m_items[m_next];
        const QString element = base.isOrdered ? u"ol"_s : u"ul"_s;
        QString items;
        // Counts along with the numbers that the browser will show. A list that starts at 98 and
        // has three items goes from 97 to 100, and so gets room for three digits.
        qsizetype number = base.number - 1;
        while (!atEnd()) {
            const Item &next = m_items[m_next];
            // A smaller indent hands the item back to the list around. The same indent with the
            // other kind of marker ends this list, and the caller begins a new one.
            if (next.indent < base.indent || (next.indent == base.indent && next.isOrdered != base.isOrdered))
                break;
            ++m_next;
            ++number;
            items += opening(next);
            // One item can hold several lists, so this is a loop. With indents 0, 4 and 2, the
            // list at 4 ends before the item at 2, which then begins a second list in the same
            // item.
            while (!atEnd() && m_items[m_next].indent > base.indent && depth < deepest)
                items += list(depth + 1);
            items += u"</li>";
        }
        const QString start = base.isOrdered && base.number != 1 ? u" start=\"" % QString::number(base.number) % u'"' : QString();
        const QString room = base.isOrdered ? HtmlList::roomForNumber(number) : QString();
        return u'<' % element % (base.hasBracket ? u" class=\"bracket\""_s : QString()) % start % HtmlText::directionAround(textOf(base)) % room % u'>' % items % u"</" % element % u'>';
    }

private:
    static QStringView textOf(const Item &item) { return item.parts.isEmpty() ? QStringView() : item.parts.first().text; }

    // Leaves the li element open, since list() still puts the inner lists into it. A line break
    // goes only between two texts that follow each other, not beside code.
    QString opening(const Item &item)
    {
        QString text;
        bool isAfterText = false;
        for (const Item::Part &part : item.parts) {
            const bool isText = part.code.isEmpty();
            text += (isText && isAfterText ? u"<br>"_s : QString()) % (isText ? HtmlInline::html(part.text, &m_footnotes) : part.code);
            isAfterText = isText;
        }
        if (!item.isTask)
            return u"<li" % HtmlText::direction(textOf(item)) % u'>' % text;
        return u"<li class=\"task\"" % HtmlText::direction(textOf(item)) % u"><input type=\"checkbox\" disabled" % (item.isChecked ? u" checked"_s : QString()) % u"> " % text;
    }

    QList<Item> m_items;
    qsizetype m_next = 0;
    HtmlFootnotes &m_footnotes;
};

} // namespace

bool HtmlList::isItem(QStringView line)
{
    // A quick look at the first character spares most lines the pattern.
    const QStringView text = Trim::spacesAndTabs(line);
    const bool mayBe = !text.isEmpty() && (QStringView(u"-*+").contains(text.front()) || text.front().isDigit());
    return mayBe && itemPattern().occursIn(line);
}

QString HtmlList::roomForNumber(qsizetype last)
{
    // One or two digits need no attribute. Three give 0.4 + 0.6 * 3 = 2.2em, four give 2.8em.
    const qsizetype digits = QString::number(last).size();
    return digits < 3 ? QString() : u" style=\"padding-inline-start:%1em\""_s.arg(0.4 + 0.6 * double(digits));
}

QStringList HtmlList::html(const QList<QStringView> &lines, const HtmlCode &code, qsizetype &line, HtmlFootnotes &footnotes)
{
    Writer writer(items(lines, code, line), footnotes);
    QStringList lists;
    while (!writer.atEnd())
        lists += writer.list();
    return lists;
}
