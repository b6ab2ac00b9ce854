/*
 * Finds footnotes by pairs of links: one leads to a note, and a later one leads back to where the
 * first stands. The constructor reads the page once and collects the links with the names of their
 * places, then matches them. Afterwards the lookups only consult the two tables, numbers by
 * footnote and marks by citing place.
 */
#include "core/interchange/LinkedFootnotes.h"

#include "base/Trim.h"
#include "core/interchange/HtmlText.h"

#include <QStringList>

using namespace Qt::StringLiterals;

namespace {

/// "[12]", "*", "↩︎", but no title of a chapter.
constexpr qsizetype longestSign = 6;

QStringList names(const HtmlTag &tag)
{
    QStringList names;
    for (const QStringView attribute : {u"id", u"name"}) {
        if (const auto name = tag.attribute(attribute); name && !name->isEmpty())
            names += *name;
    }
    return names;
}

} // namespace

QString LinkedFootnotes::target(const HtmlTag &link)
{
    const QString address = link.attribute(u"href").value_or(QString());
    // Whatever stands before the "#" is dropped, so an address with a page name counts like a bare
    // one. An empty result means that the link leads to no place.
    const qsizetype start = address.indexOf(u'#');
    return start < 0 ? QString() : address.sliced(start + 1);
}

LinkedFootnotes::LinkedFootnotes(QStringView html)
{
    struct Link {
        QString target;
        QStringList names; ///< of the place that it stands in
        qsizetype length = 0;
    };
    if (!html.contains(u'#'))
        return;
    QList<Link> links;
    QStringList around;
    bool isInLink = false;
    HtmlReader reader(html);
    for (auto token = reader.next(); token != HtmlReader::Token::End; token = reader.next()) {
        if (token == HtmlReader::Token::Text) {
            const qsizetype length = Trim::blanksAndNewlines(HtmlText::decoded(reader.text())).size();
            // Text inside a link adds to its length; other text ends the reach of the element
            // before it. Blanks do neither.
            if (isInLink)
                links.last().length += length;
            else if (length > 0)
                around.clear();
            continue;
        }
        const HtmlTag &tag = reader.tag();
        // `around` still holds the names of the tag just before this one, so that in <sup
        // id="r1"><a href="#n1"> the link stands in "r1" too. It must be read before it is
        // replaced below.
        if (tag.name == u"a" && !tag.isClosing && !target(tag).isEmpty())
            links.append({target(tag), names(tag) + around});
        if (tag.name == u"a")
            isInLink = !tag.isClosing && !target(tag).isEmpty();
        around = tag.isClosing ? QStringList() : names(tag);
    }

    QHash<QString, qsizetype> last; // the last link to each place
    for (qsizetype i = 0; i < links.size(); ++i) {
        if (links[i].length <= longestSign)
            last.insert(links[i].target, i);
    }
    for (qsizetype i = 0; i < links.size(); ++i) {
        const Link &link = links[i];
        for (const QString &name : link.names) {
            // Say link 0 stands in "r1" and leads to "n1", and link 1 stands in "n1" and leads to
            // "r1". The last link to "r1" is 1, which comes after 0, so "r1" becomes a mark and
            // "n1" gets number 1. Link 1 then leads to a mark and is no citation itself. A name
            // that no short link leads to gives -1 and fails.
            if (link.length > longestSign || m_marks.contains(link.target) || last.value(name, -1) <= i)
                continue;
            m_marks.insert(name);
            // A footnote cited again keeps its first number.
            if (!m_numbers.contains(link.target))
                m_numbers.insert(link.target, int(m_numbers.size()) + 1);
        }
    }
}

int LinkedFootnotes::heldBy(const HtmlTag &tag) const
{
    if (m_numbers.isEmpty())
        return 0;
    for (const QString &name : names(tag)) {
        if (const int number = m_numbers.value(name))
            return number;
    }
    return 0;
}
