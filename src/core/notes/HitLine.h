#pragma once

#include <QByteArrayView>
#include <QStringList>

#include <optional>

/// Where the words of a search stand together: nearly always that is what somebody remembers, whatever else the note says.
namespace HitLine {

/// The first place of a term, at or after `from`; below zero without one.
qsizetype find(QByteArrayView text, QByteArrayView term, qsizetype from = 0);
/// The start of the first line, at or after `from`, in which a word begins with each of the terms. Text and terms are folded.
std::optional<qsizetype> withAll(QByteArrayView text, qsizetype from, const QStringList &terms);

} // namespace HitLine
