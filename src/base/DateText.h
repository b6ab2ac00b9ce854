#pragma once

#include "base/FileTime.h"

#include <QDateTime>
#include <QString>
#include <QStringView>

/// Dates as texts of a language, in the Gregorian calendar and local time.
namespace DateText {

/// The fields of `skeleton` in the language's own order and form: "yMMMd" is "2026年5月3日" in Japanese.
QString fromSkeleton(const QDateTime &date, QStringView skeleton, const QString &language = QStringLiteral("ja"));
/// Exactly `pattern`, in the letters of Unicode: "yyyy/MM/dd HH:mm".
QString fromPattern(const QDateTime &date, QStringView pattern, const QString &language = QStringLiteral("ja"));

/// For a row of a list: "たった今", "14:05", "昨日", "火曜日", "10月31日" or "2025年10月16日".
QString list(const QDateTime &date, const QDateTime &now = QDateTime::currentDateTime());
/// The day and the time: "今日 14:05".
QString withTime(const QDateTime &date, const QDateTime &now = QDateTime::currentDateTime());

/// Puts dates into groups: today, yesterday, the last 7 and 30 days, then the months of this year, then years.
class Grouper {
public:
    explicit Grouper(const QDateTime &now);

    /// The same for all dates of one group.
    int key(FileTime date) const;
    static QString title(int key);

private:
    struct Group {
        FileTime start;
        int key;
    };
    /// The first one that starts no later than a date is the date's.
    QList<Group> m_groups;
};

} // namespace DateText
