#pragma once

#include <QHash>
#include <QList>
#include <QString>

#include <optional>

/// A note's footnotes, numbered as the text refers to them. One that nothing refers to isn't shown.
class HtmlFootnotes {
public:
    /// Takes the footnotes out of a note's lines.
    explicit HtmlFootnotes(QList<QStringView> &lines);

    /// The mark that leads to a footnote; nothing when there is none of this name.
    QString reference(QStringView name);
    /// The list for the page's end, once the text is written; empty without footnotes.
    QString section();

private:
    struct Footnote {
        QList<QStringView> lines;
        int number = 0; ///< 0 until the text refers to it
        std::optional<QString> html;
    };
    QString content(const QList<QStringView> &lines);

    QList<Footnote> m_footnotes;
    QHash<QString, qsizetype> m_indexes; ///< by name
    int m_referenced = 0;
};
