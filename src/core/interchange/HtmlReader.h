#pragma once

#include <QStringList>

#include <optional>

/// A tag of an HTML text. It looks into that text.
struct HtmlTag {
    QString name; ///< in lower case
    QStringView attributes;
    bool isClosing = false;
    bool isSelfClosing = false;

    /// The decoded value; empty for an attribute without one ("checked").
    std::optional<QString> attribute(QStringView name) const;
};

/// Takes HTML apart into tags and the text between them, whatever state it is in. Comments, scripts and style sheets are
/// neither.
class HtmlReader {
public:
    enum class Token { Text, Tag, End };

    explicit HtmlReader(QStringView html) : m_html(html), m_lastTagEnd(html.lastIndexOf(u'>')) {}

    Token next();
    /// As written, with its character references.
    QStringView text() const { return m_text; }
    const HtmlTag &tag() const { return m_tag; }

private:
    bool readTag();
    qsizetype endOfTag() const;
    void skipUnreadable();

    QStringView m_html;
    qsizetype m_lastTagEnd;
    qsizetype m_position = 0;
    QStringView m_text;
    HtmlTag m_tag;
    bool m_hasPendingTag = false;
    QStringList m_neverClosed; ///< what was looked for in vain, and needn't be again
};
