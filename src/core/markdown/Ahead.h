#pragma once

#include <QStringView>

/// The next place where something stands, for starts that only grow.
///
/// Remembers its last answer, so that all questions about a text together cost one walk through it. `Find` answers the
/// first place at or after a start, or the text's size.
template <typename Find>
class Ahead {
public:
    explicit Ahead(Find find) : m_find(std::move(find)) {}

    qsizetype from(qsizetype start)
    {
        if (start > m_place)
            m_place = m_find(start);
        return m_place;
    }

private:
    Find m_find;
    qsizetype m_place = -1;
};

struct NextAnyOf {
    QStringView text;
    QStringView wanted; ///< single units

    qsizetype operator()(qsizetype from) const
    {
        while (from < text.size() && !wanted.contains(text[from]))
            ++from;
        return from;
    }
};
