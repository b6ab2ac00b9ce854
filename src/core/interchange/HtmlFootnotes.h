#pragma once

#include <QHash>
#include <QList>
#include <QString>

/// A note's footnotes. They are numbered as the text refers to them; those that it never refers to come last.
class HtmlFootnotes {
public:
    /// Takes the footnotes out of a note's lines.
    explicit HtmlFootnotes(QList<QStringView> &lines);

    /// The mark that leads to a footnote; nothing when there is none of this name.
    QString reference(QStringView name);
    /// The list for the page's end, once the text is written; empty without footnotes.
    QString section() const;

private:
    struct Footnote {
        QString text;
        int number = 0; ///< 0 until the text refers to it
    };

    QList<Footnote> m_footnotes;
    QHash<QString, qsizetype> m_indexes; ///< by name
    int m_referenced = 0;
};
