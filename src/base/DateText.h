#pragma once

#include <QDateTime>
#include <QString>
#include <QStringView>

/// Dates as texts of a language, in the Gregorian calendar and local time.
namespace DateText {

/// The fields of `skeleton` in the language's own order and form: "yMMMd" is "2026年5月3日" in Japanese.
QString fromSkeleton(const QDateTime &date, QStringView skeleton, const QString &language = QStringLiteral("ja"));
/// Exactly `pattern`, in the letters of Unicode: "yyyy/MM/dd HH:mm".
QString fromPattern(const QDateTime &date, QStringView pattern, const QString &language = QStringLiteral("ja"));

} // namespace DateText
