#pragma once

#include <QString>
#include <QStringList>
#include <QStringView>

/// How notes are searched: every text and every query is folded by the same rule, then compared unit by unit.
namespace SearchText {

/// Removes the difference of case, of full and half width, of hiragana and katakana, of straight and curly quotes, and of
/// composed and decomposed characters, and the hidden places where a word may be divided.
/// Line feeds stay where they are.
struct Folded {
    QString text;
    bool isInPlace = true; ///< Each unit stands where the one stood that it came from. It may also when this is false.
};
Folded folded(QStringView text);
inline QString fold(QStringView text) { return folded(text).text; }

/// The folded words of a search field, divided by spaces, ideographic ones too.
QStringList terms(QStringView field);

/// What a search field asks for. All terms are folded.
struct Query {
    QStringList include;
    QStringList exclude; ///< without their "-"

    bool isEmpty() const { return include.isEmpty() && exclude.isEmpty(); }
    friend bool operator==(const Query &, const Query &) = default;
};
Query parse(QStringView field);

/// What text recognition puts between characters: spaces, ideographic ones too, tabs and line ends.
bool isBlank(char32_t character);
bool isJapanese(char32_t character);
/// The text without the blanks between two Japanese characters, which text recognition puts there.
QString compactJapanese(QStringView text);

} // namespace SearchText
