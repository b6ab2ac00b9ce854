#pragma once

#include "core/markdown/EditResult.h"
#include "core/markdown/InlineLine.h"
#include "core/markdown/InlineSpan.h"

#include <QList>

/// Markup stays whole where its text is divided: both halves of a style keep it, and links and the like aren't cut at all.
namespace InlineMarks {

/// Bold, italic and the like, which any part of a text can have by itself.
bool isStyle(InlineSpan::Kind kind);
/// What `InlineLine` calls it; 0 for code, links and the like.
quint8 layer(InlineSpan::Kind kind);
/// The inline spans around a place of a line, without its ends.
QList<InlineSpan> around(qsizetype place, QStringView text, bool hasTitle);

/// A line with the `wanted` styles, where `text` doesn't show them: marks that run into each other, as in "***a* b**", are text.
/// Nothing where it does, where no marks can say it, or where the lines that it was made of had such marks already.
std::optional<InlineLine::Written> corrected(const InlineLine &wanted, QStringView text, std::initializer_list<QStringView> before);

/// The signs in a part of a text that are none of its marks, with blanks for all else.
QString signsOfText(QStringView text, TextRange part, const QList<InlineSpan> &spans);
/// A text put together of parts, with a backslash before each of these signs that would be a mark now. They stand in its first line or
/// its last one.
QString withSignsAsText(QString text, QString signs, bool allowUnderscore);
/// The same for words that are going to replace a part of a text, whose signs could make pairs with those around.
QString apart(const QString &words, TextRange replaced, QStringView text, bool hasTitle);

} // namespace InlineMarks
