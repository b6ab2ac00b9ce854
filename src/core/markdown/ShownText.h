#pragma once

#include "core/markdown/InlineSpan.h"

#include <QList>

#include <initializer_list>

/// What is left of a text where no markup shows.
namespace ShownText {

/// What nobody sees there: the marks of styles and links, where links lead, backslashes before signs that are text. In order, apart
/// from each other. Spans of the kinds in `without` go whole.
QList<TextRange> hiddenParts(QStringView text, bool underscoreEmphasis, std::initializer_list<InlineSpan::Kind> without = {});

/// A first look: a text without such units has no parts that are hidden, but for those in `without`.
bool mayBeMark(QChar unit);

QString without(QStringView text, const QList<TextRange> &parts);

/// Words as they must be written to show as they are: with a backslash before signs that would be marks.
QString written(const QString &words, bool underscoreEmphasis);

} // namespace ShownText
