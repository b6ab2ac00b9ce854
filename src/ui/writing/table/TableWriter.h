#pragma once

#include "core/markdown/MarkdownTable.h"
#include "ui/writing/EditorHost.h"

class TextSurface;

/// Puts tables into the text of a note, each time as one undo step, and keeps others from tearing them apart.
class TableWriter {
public:
    explicit TableWriter(EditorHost &host) : m_host(host) {}

    /// In place of the one at `range`, and apart from the lines around it. One that says the same as before keeps every byte.
    bool write(TextRange range, const MarkdownTable &before, const MarkdownTable &table);
    bool replace(const TextReplacement &replacement, std::optional<TextRange> selection = {});

    /// A new one at the caret. Where it begins; nothing where none may stand.
    std::optional<qsizetype> insertEmpty();
    /// Makes the columns of a table even that was written as text; one with a header only gets its first row. Whether the caret
    /// waits below for that row.
    bool tidy(qsizetype start);

    /// A table begins and ends its lines, whatever is put beside it.
    bool allowsBeside(TextRange range, const QString &text) const;
    /// From outside, only words in the cells of a table can be replaced by others. `range` counts from its start.
    bool allowsInside(TextRange table, TextRange range, const QString &text) const;

private:
    TextSurface &note() const { return m_host.surface(); }
    /// That of a table; nothing for other blocks.
    std::optional<TextRange> tableAt(qsizetype offset) const;

    EditorHost &m_host;
    bool m_isWriting = false;
};
