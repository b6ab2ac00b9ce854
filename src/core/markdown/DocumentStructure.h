#pragma once

#include "base/Pattern.h"
#include "core/markdown/StructureLines.h"

#include <QHash>

/// The line table of the visible editor: a value that describes one text. Copies are cheap, and so is the table after an edit:
/// most of it is shared.
///
/// Lines end at LF, CR, CR LF and U+2029.
struct DocumentStructure {
    StructureLines lines; ///< never empty; the last one has no terminator
    QHash<QString, int> footnoteNumbers; ///< from 1, in the order of the first references
    std::optional<LineSpan> frontMatterLines;

    /// `frontMatterEnd`: that of `TitleLine`. `editingClosingFence`: the start of a line that closes the code block being
    /// edited although text stands behind its fence.
    explicit DocumentStructure(QStringView text = {}, qsizetype frontMatterEnd = 0,
                               std::optional<qsizetype> editingClosingFence = {}, Dialect dialect = Dialect::Full);

    /// The structure after an edit, equal to a fresh one, but only the lines that the edit can touch are read again.
    /// `text` is the whole new text, `editedRange` what changed in it, `changeInLength` by how much the text grew.
    DocumentStructure updated(QStringView text, TextRange editedRange, qsizetype changeInLength, qsizetype frontMatterEnd,
                              std::optional<qsizetype> editingClosingFence = {}) const;

    QList<TableBlock> tables() const;
    QList<CalloutBlock> callouts() const;
    TableBlock table(int number) const;
    CalloutBlock callout(int number) const;
    /// In lower case; empty when the fence names none.
    QString codeLanguage(int block) const;
    Dialect dialect() const { return m_dialect; }
    /// Empty for any other line than a definition.
    QString footnoteName(qsizetype line) const;
    /// The lines of the first definitions.
    QHash<QString, qsizetype> footnoteLines() const;
    std::optional<qsizetype> footnoteLine(const QString &name) const;
    std::optional<qsizetype> footnoteFirstReference(const QString &name) const;

    /// The line that holds a position.
    qsizetype lineIndex(qsizetype position) const;
    /// The line so many below another; none above the first and below the last.
    std::optional<StructureLine> lineBeside(qsizetype line, int distance) const;
    /// The lines of the code block around a line.
    std::optional<LineSpan> codeBlockLines(qsizetype line) const;
    /// The text under a heading, up to the next one that isn't deeper. Footnotes at the text's end belong to all of it.
    std::optional<TextRange> sectionBody(qsizetype headingLine) const;
    /// Behind the text of a footnote's definition, and behind the first reference to it.
    std::optional<qsizetype> footnoteDefinitionEnd(const QString &name) const;
    std::optional<qsizetype> footnoteReferenceEnd(const QString &name) const;

    struct FenceMarker {
        char16_t mark = 0;
        qsizetype count = 0;
        qsizetype end = 0; ///< the position after the run
        friend bool operator==(const FenceMarker &, const FenceMarker &) = default;
    };
    /// The marks of a line that is a code fence, however deep in a list.
    static std::optional<FenceMarker> fenceMarker(QStringView text, TextRange line);
    /// 1: the footnote's name.
    static const Pattern &footnoteReference();

    friend bool operator==(const DocumentStructure &one, const DocumentStructure &other);

private:
    void numberFootnotes();
    qsizetype closingFootnotes() const;
    std::optional<qsizetype> firstOf(const QString &footnote, QList<StructureSection::Footnote> StructureSection::*list,
                                     qsizetype StructureLines::Placed::*above) const;

    std::optional<qsizetype> m_editingClosingFence;
    qsizetype m_frontMatterEnd = 0;
    Dialect m_dialect = Dialect::Full;
};
