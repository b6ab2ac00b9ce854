#pragma once

#include <QList>
#include <QString>

/// Text in which some HTML is finished while other markup is still being looked for.
///
/// Finished HTML stands in the text as a short run of characters that no text has, so that no later search reads or changes
/// it. The rest is Markdown as written.
class HtmlSpans {
public:
    /// The content between a tag and its end.
    QString around(const QString &element, const QString &attributes, QStringView content);
    QString around(const QString &element, QStringView content) { return around(element, {}, content); }
    /// HTML that is finished, and the Markdown that it stands for.
    QString finished(const QString &html, QStringView source);
    /// The same for what must not lie inside a link, because it is one.
    QString finishedLink(const QString &html, QStringView source);

    /// The Markdown of a piece of the text.
    QString source(QStringView text) const;
    /// The HTML of the text: what isn't finished is escaped, and elements that overlap are nested.
    QString html(QStringView text) const;

private:
    struct Piece {
        enum Kind { Start, End, Finished, Link } kind;
        QString html;
        QString source;  ///< of finished HTML
        QString element; ///< of a start
        qsizetype start = 0; ///< of an end: the piece that starts the element
    };
    class Nesting;

    QString add(Piece piece);
    template<typename OnText, typename OnPiece>
    void read(QStringView text, const OnText &onText, const OnPiece &onPiece) const;

    QList<Piece> m_pieces;
};
