#pragma once

#include "core/interchange/StyledLine.h"

#include <QStringList>

/// The lines of a Markdown text in the making: a whole note, or what stands in one cell of a table.
class MarkdownFlow {
public:
    struct Line {
        QString markdown;
        QString plain; ///< without what marks its kind: as it stands in a table cell
    };

    /// `unboldsParagraphs`: lines of text that are bold from end to end become plain.
    explicit MarkdownFlow(bool unboldsParagraphs = false) : m_unboldsParagraphs(unboldsParagraphs) {}

    StyledLine &line() { return m_line; }
    const QList<Line> &lines() const { return m_lines; }
    /// Whether anything was written that plain text can't say.
    bool hasMarkup() const { return m_hasMarkup; }
    /// Whether it has lines of a kind that no table's cell can hold.
    bool hasBlocks() const { return m_hasBlocks; }

    /// What the next line with text begins with: a heading's number signs or a list item's marker.
    void setPrefix(const QString &prefix) { m_prefix = prefix; }
    /// Whether the line is a heading.
    bool isHeading() const { return m_prefix.startsWith(u'#'); }
    /// What lines without a prefix begin with.
    void setIndentation(const QString &indentation) { m_indentation = indentation; }
    void openQuote() { ++m_quotes; }
    void closeQuote() { --m_quotes; }

    /// Ends the line; one without text becomes a blank line, unless a prefix waits for its text.
    void endLine();
    /// A blank line stands before whatever comes next, if anything stands before it.
    void separate() { m_isSeparated = true; }
    /// Takes that back.
    void join() { m_isSeparated = false; }
    void addBlankLine();
    void add(const Line &line);
    /// A line with a quote's marker that plain text can't say.
    void addMarkup(const QString &markdown, const QString &plain = {});
    void addCode(QStringView code);
    /// Every line of another flow.
    void add(const MarkdownFlow &flow);

    /// The text of all lines in one.
    QString onOneLine() const;
    QString markdown() const;

private:
    QString quoted(const QString &text) const { return QString(QLatin1StringView("> ")).repeated(m_quotes) + text; }
    void append(const Line &line);

    QList<Line> m_lines;
    StyledLine m_line;
    QString m_prefix;
    QString m_indentation;
    int m_quotes = 0;
    int m_quotesOfLast = 0;
    bool m_isSeparated = false;
    bool m_hasMarkup = false;
    bool m_hasBlocks = false;
    bool m_unboldsParagraphs;
};
