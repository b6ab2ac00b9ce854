#pragma once

#include "base/Pattern.h"
#include "core/markdown/Callout.h"
#include "core/markdown/QuoteNesting.h"

#include <QHash>
#include <QList>

#include <memory>

struct StructureScan;

/// What a line of the visible editor is. A marker is counted from the line's start and covers what the editor hides or
/// draws itself.
struct StructureLineKind {
    enum Type : quint8 {
        Heading,  ///< level, marker
        Bullet,   ///< indent, marker
        Ordered,  ///< indent, marker
        Task,     ///< indent, marker, checked
        Quote,    ///< marker
        Footnote, ///< marker
        Blank,
        Body,
        Fence,
        Code,
        Rule,
        ImageRow,
        TableRow,
        TableRule,
    };

    Type type = Body;
    bool checked = false;
    int level = 0;
    qsizetype indent = 0;
    qsizetype marker = 0;

    bool isListItem() const { return type == Bullet || type == Ordered || type == Task; }
    bool isTable() const { return type == TableRow || type == TableRule; }
    friend bool operator==(const StructureLineKind &, const StructureLineKind &) = default;
};

struct StructureLine {
    qsizetype start = 0;
    qsizetype length = 0;        ///< with the terminator
    qsizetype contentLength = 0; ///< without it
    StructureLineKind kind;
    int level = 0;                     ///< of the indentation
    std::optional<int> table;          ///< index into `tables`
    std::optional<int> codeBlock;      ///< 0 is the front matter
    std::optional<int> callout;        ///< index into `callouts`
    std::optional<QuoteNesting> quote;

    qsizetype end() const { return start + length; }
    qsizetype contentEnd() const { return start + contentLength; }
    TextRange range() const { return {start, length}; }
    TextRange contentRange() const { return {start, contentLength}; }
    friend bool operator==(const StructureLine &, const StructureLine &) = default;
};

/// A range of lines, both ends included.
struct LineSpan {
    qsizetype first = 0;
    qsizetype last = 0;
    friend bool operator==(const LineSpan &, const LineSpan &) = default;
};

struct TableBlock {
    qsizetype firstLine = 0;
    qsizetype lastLine = 0;
    friend bool operator==(const TableBlock &, const TableBlock &) = default;
};

struct CalloutBlock {
    qsizetype firstLine = 0;
    qsizetype lastLine = 0;
    std::optional<CalloutKind> kind; ///< none for a name of the user's own
    QString name;
    TextRange marker; ///< "[!name]" and the fold mark
    friend bool operator==(const CalloutBlock &, const CalloutBlock &) = default;
};

/// The line table of the visible editor: a value that describes one text. Copies are cheap.
///
/// Lines end at LF, CR, CR LF and U+2029.
struct DocumentStructure {
    QList<StructureLine> lines; ///< never empty; the last one has no terminator
    QList<TableBlock> tables;
    QHash<int, QString> codeLanguages; ///< by code block, in lower case; empty when the fence names none
    QList<CalloutBlock> callouts;
    QHash<qsizetype, QString> footnoteNames; ///< by the line of a definition
    QHash<QString, qsizetype> footnoteLines; ///< the line of the first definition
    QHash<QString, int> footnoteNumbers;     ///< from 1
    QHash<QString, qsizetype> footnoteFirstReferences;
    std::optional<LineSpan> frontMatterLines;

    /// `frontMatterEnd`: that of `TitleLine`. `editingClosingFence`: the start of a line that closes the code block being
    /// edited although text stands behind its fence.
    explicit DocumentStructure(QStringView text = {}, qsizetype frontMatterEnd = 0,
                               std::optional<qsizetype> editingClosingFence = {});

    /// The structure after an edit, equal to a fresh one, but only the lines that the edit can touch are read again.
    /// `text` is the whole new text, `editedRange` what changed in it, `changeInLength` by how much the text grew.
    DocumentStructure updated(QStringView text, TextRange editedRange, qsizetype changeInLength, qsizetype frontMatterEnd,
                              std::optional<qsizetype> editingClosingFence = {}) const;

    /// The line that holds a position.
    qsizetype lineIndex(qsizetype position) const;
    /// The lines of the code block around a line.
    std::optional<LineSpan> codeBlockLines(qsizetype line) const;
    /// The text under a heading, up to the next one that isn't deeper.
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
    /// The code fence that starts a line.
    static std::optional<FenceMarker> fenceMarker(QStringView text, TextRange line);
    /// 1: the footnote's name.
    static const Pattern &footnoteReference();

    friend bool operator==(const DocumentStructure &one, const DocumentStructure &other);

private:
    explicit DocumentStructure(std::shared_ptr<const StructureScan> scan, QStringView text);

    std::shared_ptr<const StructureScan> m_scan; ///< what `updated` takes over
};
