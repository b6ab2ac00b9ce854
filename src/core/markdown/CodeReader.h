#pragma once

#include "core/markdown/CodeTokenizer.h"

/// A place in code that moves on, and the tokens found so far.
class CodeReader {
public:
    using Kind = CodeTokenizer::Kind;

    explicit CodeReader(QStringView code)
        : m_code(code)
    {
    }

    bool atEnd() const { return m_at >= m_code.size(); }
    qsizetype place() const { return m_at; }
    QStringView code() const { return m_code; }
    const QList<CodeTokenizer::Token> &tokens() const { return m_tokens; }

    /// A unit ahead or behind; 0 outside the code.
    char16_t peek(qsizetype ahead = 0) const { return unit(m_at + ahead); }
    char16_t unit(qsizetype place) const { return place >= 0 && place < m_code.size() ? m_code[place].unicode() : u'\0'; }
    bool isAt(QStringView text) const { return m_code.sliced(m_at).startsWith(text); }

    void skip(qsizetype count = 1) { m_at = std::min(m_at + count, m_code.size()); }
    void skipTo(qsizetype end) { m_at = end; }
    void take(Kind kind, qsizetype end)
    {
        m_tokens.append({TextRange::between(m_at, end), kind});
        m_at = end;
    }

    // Where what begins here ends.
    qsizetype lineEnd() const;
    /// Behind the next such text, or the code's end.
    qsizetype endOf(QStringView closing, qsizetype from) const;
    /// Of a string in quotes; a backslash takes the next character along. Unclosed, it ends with its line.
    qsizetype stringEnd(bool goesOnOverLines = false) const;
    qsizetype blockCommentEnd(bool nested = false) const;
    qsizetype numberEnd() const;
    qsizetype identifierEnd(qsizetype from) const;
    /// Of a name in markup or a style sheet.
    qsizetype nameEnd(qsizetype from, bool withColons = true) const;
    /// The first place that isn't a space or tab.
    qsizetype behindBlanks(qsizetype from) const;

    static bool isDigit(char16_t unit) { return unit >= u'0' && unit <= u'9'; }
    static bool isHexDigit(char16_t unit) { return isDigit(unit) || (lower(unit) >= u'a' && lower(unit) <= u'f'); }
    static bool startsIdentifier(char16_t unit) { return (lower(unit) >= u'a' && lower(unit) <= u'z') || unit == u'_' || unit == u'$'; }
    /// Part of a name in markup or a style sheet.
    static bool isNameSign(QChar sign) { return sign.isLetterOrNumber() || sign == u'-' || sign == u'_' || sign == u':'; }
    static bool isLineEnd(char16_t unit) { return unit == u'\n' || unit == u'\r'; }
    static bool isBlank(char16_t unit) { return unit == u' ' || unit == u'\t'; }

private:
    static char16_t lower(char16_t unit) { return unit >= u'A' && unit <= u'Z' ? unit + 32 : unit; }

    QStringView m_code;
    qsizetype m_at = 0;
    QList<CodeTokenizer::Token> m_tokens;
};

/// Formats with rules of their own.
namespace CodeFormats {

void readJson(CodeReader &reader);
void readYaml(CodeReader &reader);
void readMarkup(CodeReader &reader);
void readStyleSheet(CodeReader &reader, bool slashComments);
void readDiff(CodeReader &reader);

} // namespace CodeFormats
