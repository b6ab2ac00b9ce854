#pragma once

#include "core/markdown/DocumentStructure.h"
#include "core/markdown/TitleLine.h"
#include "ui/note-editor/CaretState.h"
#include "ui/text/TextStore.h"

/// The lines of the text as it is now, its title and its front matter.
///
/// A block stays closed while the line that closes it is being typed on, and front matter stays front matter while the caret
/// is in it: so nothing below flickers. That is why the caret matters here.
class LiveStructure {
public:
    explicit LiveStructure(const TextStore &store);

    const DocumentStructure &structure() const { return m_structure; }
    const StructureLines &lines() const { return m_structure.lines; }
    qsizetype lineIndex(qsizetype offset) const { return m_structure.lineIndex(offset); }
    StructureLine lineAt(qsizetype offset) const { return m_structure.lines[m_structure.lineIndex(offset)]; }
    /// None above the first and below the last.
    std::optional<StructureLine> lineBeside(qsizetype index, int distance) const { return m_structure.lineBeside(index, distance); }
    /// Grows whenever a line may be read otherwise than before.
    int generation() const { return m_generation; }

    bool hasTitleLine() const { return m_hasTitleLine; }
    /// None in a note without a title line.
    const std::optional<TitleLine::Location> &titleLine() const { return m_title; }
    bool isTitle(const StructureLine &line) const { return m_title && m_title->line.location == line.start; }
    qsizetype frontMatterEnd() const { return m_frontMatterEnd; }

    // For the editor that owns it.
    void setHasTitleLine(bool has);
    void setDialect(Dialect dialect);
    /// The text was changed; `caret` is the one from before.
    void textEdited(const TextEdit &edit, const CaretState &caret);
    /// True when lines are read otherwise now.
    bool caretMoved(const CaretState &caret);

private:
    struct ClosingLine {
        qsizetype start = 0;
        qsizetype markerEnd = 0; ///< What was typed behind the marker begins here.
        bool isFrontMatter = false;
    };

    std::optional<ClosingLine> closingLineAfter(const TextEdit &edit) const;
    qsizetype findFrontMatterEnd(const CaretState &caret);
    void findTitle();
    std::optional<qsizetype> openFence() const;
    void renew(DocumentStructure structure);

    const TextStore &m_store;
    DocumentStructure m_structure;
    int m_generation = 0;
    bool m_hasTitleLine = false;
    std::optional<TitleLine::Location> m_title;
    qsizetype m_frontMatterEnd = 0;
    bool m_keepsFrontMatter = false; ///< It has lost its shape, but the caret is still in it.
    std::optional<ClosingLine> m_closingLine;
};
