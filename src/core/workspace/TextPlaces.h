#pragma once

#include <QList>
#include <QString>

#include <optional>

/// The lines of a text that say something. They don't own it.
struct TextLines {
    struct Line {
        QStringView above; ///< the empty ones
        QStringView text;
    };
    QList<Line> lines;
    QStringView end; ///< the empty lines below

    explicit TextLines(QStringView text);
};

/// Where the lines and letters of a text are in another version of it.
namespace TextPlaces {

/// For each line or letter; -1 for what isn't there.
using Places = QList<qsizetype>;

/// Lines that somebody has only changed are there. Nothing for another text.
std::optional<Places> lines(const QList<TextLines::Line> &old, const QList<TextLines::Line> &now);
/// Of one line, in whole words.
Places letters(QStringView old, QStringView now);

/// What still stands there of an old text.
QString left(const QString &old, const QString &now);
/// How many letters stand in only one of two texts.
qsizetype difference(QStringView one, QStringView other);
/// Whether it hardly stands in two texts by chance. In Japanese, a single sign may be a word.
bool isMuch(QStringView text);
/// Whether two texts share as much, or most of one. They may end with the same words.
bool areAlike(QStringView one, QStringView other);
/// Nobody writes blanks between Japanese words: there, any letter may begin one.
bool isWithinWord(QStringView text, qsizetype place);
/// The line below the first row of a table. It has no words, but is written anew when a column grows, and a second one breaks the table.
bool isTableRule(QStringView line);

} // namespace TextPlaces
