/*
 * Writes HTML in which elements may begin and end in any order. start and end only note what is
 * wanted; tags are written when the next content arrives, so an element that gets none leaves no
 * trace. finish closes what is still open.
 */
#include "core/interchange/NestedElements.h"

#include <QStringBuilder>

#include <algorithm>

int NestedElements::start(QStringView element, const QString &attributes)
{
    m_elements.append({element.toString(), attributes});
    // Elements are never removed from the list, so their index remains valid as a handle.
    m_wanted.append(int(m_elements.size()) - 1);
    return m_wanted.last();
}

void NestedElements::end(int element) { m_wanted.removeOne(element); }

void NestedElements::write(const QString &html)
{
    openOnly(m_wanted);
    m_html += html;
}

void NestedElements::writeLink(const QString &html)
{
    // `m_wanted` itself keeps the link, so the next write opens it again.
    QList<int> withoutLinks = m_wanted;
    withoutLinks.removeIf([this](int element) { return m_elements[element].name == u"a"; });
    openOnly(withoutLinks);
    m_html += html;
}

QString NestedElements::finish()
{
    openOnly({});
    return m_html;
}

void NestedElements::openOnly(const QList<int> &wanted)
{
    // Only the common beginning stays open. With "b" and "i" open and just "i" wanted, both are
    // closed and "i" is opened anew.
    const auto [open, next] = std::ranges::mismatch(m_open, wanted);
    const qsizetype shared = open - m_open.begin();
    while (m_open.size() > shared)
        m_html += u"</" % m_elements[m_open.takeLast()].name % u'>';
    for (const int element : wanted.sliced(shared)) {
        m_html += u'<' % m_elements[element].name % m_elements[element].attributes % u'>';
        m_open.append(element);
    }
}
