#pragma once

#include "core/markdown/Dialect.h"
#include "core/markdown/FencedCode.h"
#include "core/markdown/StructureLine.h"

#include <QStringView>

/// The first look at a text: every line on its own, with what it inherits from those before it.
class StructureScan {
public:
    /// All that a line's reading depends on besides its own text.
    struct State {
        enum Table : quint8 { NoTable, Row, Rule, RowInTable };
        FencedCode code;
        bool sawText = false;
        bool inList = false; ///< indented lines belong to it
        bool inFootnote = false; ///< the same
        bool afterQuote = false;
        bool inCallout = false;
        Table table = NoTable; ///< what the line above is
        friend bool operator==(const State &, const State &) = default;
    };

    /// See `DocumentStructure`.
    StructureScan(QStringView text, qsizetype frontMatterEnd, std::optional<qsizetype> editingClosingFence, Dialect dialect);

    QStringView text() const { return m_text; }
    qsizetype frontMatterEnd() const { return m_frontMatterEnd; }
    Dialect dialect() const { return m_dialect; }
    struct Read {
        StructureLine line; ///< in a code block, with the number 0
        std::optional<QStringView> codeInfo; ///< what stands behind a fence that opens a code block
    };
    /// The line that starts there. `state` becomes the one behind it.
    Read line(qsizetype start, State &state) const;

private:
    QStringView m_text;
    qsizetype m_frontMatterEnd;
    std::optional<qsizetype> m_editingClosingFence;
    Dialect m_dialect;
};

/// Where the name ends in a footnote's definition ("[^name]: text"); -1 for any other line.
qsizetype footnoteNameEnd(QStringView line);
/// The callout that a quote beginning with this line is, without its lines.
std::optional<CalloutBlock> calloutHead(QStringView text, const StructureLine &line);
