/*
 * Cuts HTML into text and tags in one pass forward, without rejecting any input. next() looks for
 * a "<", lets readTag() decide whether a tag begins there, and hands out the text before it first,
 * keeping the tag for the following call. Texts and attributes are views, so the HTML must outlive
 * the reader and its tags. Searches that failed once are remembered, which keeps broken input from
 * being scanned to its end again and again.
 */
#include "core/interchange/HtmlReader.h"

#include "core/interchange/HtmlText.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool isSpace(QChar unit) { return unit == u' ' || (unit >= u'\t' && unit <= u'\r'); }
bool isLetter(QChar unit) { return (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z'); }

struct Attribute {
    QStringView name;
    QStringView value;
};

/// Takes the next attribute off the front of `text`.
std::optional<Attribute> takeAttribute(QStringView &text)
{
    const auto skip = [&text](auto condition) {
        const auto end = std::ranges::find_if_not(text, condition);
        const QStringView skipped = text.first(end - text.begin());
        text = text.sliced(skipped.size());
        return skipped;
    };
    // After this the front is neither a blank nor one of these signs, so the name below takes at
    // least one character. That is what ends the loop in HtmlTag::attribute().
    skip([](QChar unit) { return isSpace(unit) || unit == u'/' || unit == u'"' || unit == u'\'' || unit == u'='; });
    if (text.isEmpty())
        return {};
    Attribute attribute{skip([](QChar unit) { return !isSpace(unit) && unit != u'=' && unit != u'/'; }), {}};
    skip(isSpace);
    if (!text.startsWith(u'='))
        return attribute;
    text = text.sliced(1);
    skip(isSpace);
    // A quoted value without its closing quote takes all that is left; std::min then keeps the cut
    // within the empty rest. An unquoted value ends only at a blank, so the slashes of an address
    // stay in it.
    if (text.startsWith(u'"') || text.startsWith(u'\'')) {
        const QChar quote = text.front();
        text = text.sliced(1);
        attribute.value = skip([quote](QChar unit) { return unit != quote; });
        text = text.sliced(std::min<qsizetype>(1, text.size()));
    } else {
        attribute.value = skip([](QChar unit) { return !isSpace(unit); });
    }
    return attribute;
}

/// What is no text for readers: all of it up to the closing tag is skipped.
bool isUnreadable(QStringView name) { return name == u"script" || name == u"style" || name == u"title"; }

} // namespace

// Attributes are taken apart anew at each call. If a name occurs twice, the first one counts.
std::optional<QString> HtmlTag::attribute(QStringView name) const
{
    QStringView rest = attributes;
    while (const auto attribute = takeAttribute(rest)) {
        if (attribute->name.compare(name, Qt::CaseInsensitive) == 0)
            return HtmlText::decoded(attribute->value);
    }
    return {};
}

HtmlReader::Token HtmlReader::next()
{
    // The text before this tag went out in the last call, and m_tag still holds the tag.
    if (std::exchange(m_hasPendingTag, false))
        return Token::Tag;
    qsizetype start = m_position;
    while (m_position < m_html.size()) {
        const qsizetype open = m_html.indexOf(u'<', m_position);
        // No ">" follows this "<", so it can't begin a tag, and all the rest is text.
        if (open < 0 || open > m_lastTagEnd)
            break;
        m_position = open;
        if (!readTag()) {
            // A "<" of the text itself.
            ++m_position;
            continue;
        }
        // `start` stays where it was while a "<" turns out to be text, so "a < b" comes out whole.
        // A comment has no name: the text before it is handed out, the comment itself is not, and
        // "a<!-- x -->b" gives the texts "a" and "b".
        m_text = m_html.sliced(start, open - start);
        const bool isTag = !m_tag.name.isEmpty();
        if (!m_text.isEmpty()) {
            m_hasPendingTag = isTag;
            return Token::Text;
        }
        if (isTag)
            return Token::Tag;
        start = m_position;
    }
    // Once the position is at the end, every further call gives End.
    m_position = m_html.size();
    m_text = m_html.sliced(start);
    return m_text.isEmpty() ? Token::End : Token::Text;
}

/// Reads what begins with the "<" at the position: a tag, or something without a name that readers don't see.
bool HtmlReader::readTag()
{
    // Where this returns false, m_position must be unchanged, because next() steps over the "<"
    // itself.
    const QStringView rest = m_html.sliced(m_position + 1);
    if (rest.isEmpty())
        return false;
    m_tag = {};
    if (rest.startsWith(u"!--")) {
        // The search begins at the opening dashes, so "<!-->" is already a whole comment. One that
        // is never closed is read below like a declaration and ends at the next ">".
        const qsizetype end = m_neverClosed.contains(u"-->"_s) ? -1 : m_html.indexOf(u"-->", m_position + 2);
        if (end >= 0) {
            m_position = end + 3;
            return true;
        }
        m_neverClosed.append(u"-->"_s);
    }
    m_tag.isClosing = rest.front() == u'/';
    const QStringView inside = rest.sliced(m_tag.isClosing ? 1 : 0);
    const bool isNamed = !inside.isEmpty() && isLetter(inside.front());
    // Only a letter begins a name. "</3" is text, while "<!doctype html>" and "<?xml ?>" are
    // swallowed without a name.
    if (!isNamed && rest.front() != u'!' && rest.front() != u'?')
        return false;
    const qsizetype end = isNamed ? endOfTag() : m_html.indexOf(u'>', m_position);
    if (end < 0)
        return false;
    QStringView content = m_html.sliced(m_position + 1, end - m_position - 1);
    m_position = end + 1;
    if (!isNamed)
        return true;

    content = content.sliced(m_tag.isClosing ? 1 : 0);
    m_tag.isSelfClosing = content.endsWith(u'/');
    content.chop(m_tag.isSelfClosing ? 1 : 0);
    const auto nameEnd = std::ranges::find_if(content, [](QChar unit) { return isSpace(unit) || unit == u'/'; });
    m_tag.name = content.first(nameEnd - content.begin()).toString().toLower();
    m_tag.attributes = content.sliced(m_tag.name.size());
    skipUnreadable();
    return true;
}

/// The ">" that ends the tag at the position; one in a quoted value doesn't.
qsizetype HtmlReader::endOfTag() const
{
    // In <a title="x>y"> the first ">" is at 11. The "=" at 8 leads to the quotes at 9 and 13,
    // which lie around it, so the search goes on from 14 and finds the real end there.
    const qsizetype first = m_html.indexOf(u'>', m_position);
    qsizetype end = first;
    qsizetype position = m_position;
    while (end >= 0) {
        const qsizetype equals = m_html.sliced(0, end).indexOf(u'=', position);
        if (equals < 0)
            return end;
        position = equals + 1;
        while (position < end && isSpace(m_html[position]))
            ++position;
        // `position` is at most `end`, where a ">" stands, so this access stays within the text.
        if (m_html[position] != u'"' && m_html[position] != u'\'')
            continue;
        const qsizetype quote = m_html.indexOf(m_html[position], position + 1);
        // A value that is never closed ends with its tag.
        if (quote < 0)
            return first;
        position = quote + 1;
        if (position > end)
            end = m_html.indexOf(u'>', position);
    }
    // No ">" follows the last quoted value, so the first one ends the tag after all.
    return first;
}

void HtmlReader::skipUnreadable()
{
    if (m_tag.isClosing || m_tag.isSelfClosing || !isUnreadable(m_tag.name) || m_neverClosed.contains(m_tag.name))
        return;
    // The position comes to stand on the end tag, which next() then reports like any other. If
    // there is none, the content is read as ordinary HTML.
    const qsizetype end = m_html.indexOf(QString(u"</"_s + m_tag.name), m_position, Qt::CaseInsensitive);
    if (end >= 0)
        m_position = end;
    else
        m_neverClosed.append(m_tag.name);
}
