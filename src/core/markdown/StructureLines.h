#pragma once

#include "core/markdown/StructureSection.h"

#include <iterator>
#include <memory>
#include <utility>

/// The lines of a text, in sections that texts before and after an edit share. Reads like a list; a line is made when it is
/// asked for, with its places in the whole text.
class StructureLines {
public:
    /// A section in its place, and what stands before it.
    struct Placed {
        std::shared_ptr<const StructureSection> section;
        qsizetype start = 0;
        qsizetype line = 0;
        int table = 0;
        int callout = 0;
        int codeBlock = 0; ///< the last one that began
    };

    class const_iterator {
    public:
        using iterator_category = std::random_access_iterator_tag;
        using value_type = StructureLine;
        using difference_type = qsizetype;
        using reference = StructureLine;
        struct pointer {
            StructureLine line;
            const StructureLine *operator->() const { return &line; }
        };

        const_iterator() = default;
        const_iterator(const StructureLines &lines, qsizetype index) : m_lines(&lines), m_index(index) {}

        StructureLine operator*() const { return m_lines->line(m_index, m_section); }
        pointer operator->() const { return {**this}; }
        StructureLine operator[](qsizetype distance) const { return *(*this + distance); }
        const_iterator &operator+=(qsizetype distance) { return m_index += distance, *this; }
        const_iterator &operator-=(qsizetype distance) { return m_index -= distance, *this; }
        const_iterator &operator++() { return *this += 1; }
        const_iterator &operator--() { return *this -= 1; }
        const_iterator operator++(int) { return std::exchange(*this, *this + 1); }
        const_iterator operator--(int) { return std::exchange(*this, *this - 1); }
        friend const_iterator operator+(const_iterator it, qsizetype distance) { return it += distance; }
        friend const_iterator operator-(const_iterator it, qsizetype distance) { return it -= distance; }
        friend qsizetype operator-(const const_iterator &one, const const_iterator &other) { return one.m_index - other.m_index; }
        friend bool operator==(const const_iterator &one, const const_iterator &other) { return one.m_index == other.m_index; }
        friend auto operator<=>(const const_iterator &one, const const_iterator &other) { return one.m_index <=> other.m_index; }

    private:
        const StructureLines *m_lines = nullptr;
        qsizetype m_index = 0;
        mutable qsizetype m_section = 0; ///< where the last line was
    };

    qsizetype size() const { return m_size; }
    StructureLine operator[](qsizetype index) const { return line(index, sectionOfLine(index)); }
    StructureLine first() const { return (*this)[0]; }
    StructureLine last() const { return (*this)[m_size - 1]; }
    const_iterator begin() const { return {*this, 0}; }
    const_iterator end() const { return {*this, m_size}; }

    const QList<Placed> &sections() const { return m_sections; }
    void append(std::shared_ptr<const StructureSection> section);
    qsizetype sectionOfLine(qsizetype index) const;
    qsizetype sectionAt(qsizetype offset) const;
    /// Which lines may be others than in an earlier text. All others stand in the same sections there.
    LineSpan changedSince(const StructureLines &before) const;

    friend bool operator==(const StructureLines &one, const StructureLines &other)
    {
        return one.size() == other.size() && std::equal(one.begin(), one.end(), other.begin());
    }

private:
    StructureLine line(qsizetype index, qsizetype &section) const;
    StructureLine line(qsizetype index, qsizetype &&section) const { return line(index, section); }

    QList<Placed> m_sections;
    qsizetype m_size = 0;
};
