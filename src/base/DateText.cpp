/*
 * Writes dates as short texts with ICU and sorts them into groups. Each formatted date goes
 * through `fromPattern`; `fromSkeleton` first asks `bestPattern` for the language's own pattern,
 * and `list` and `withTime` are put together from `day` and `time`. Formatters and patterns are
 * kept per thread, so they need no lock. `Grouper` fixes its limits for one `now` and hands out
 * plain keys, which `title` turns into text.
 */
#include "base/DateText.h"

#include "base/AppIdentity.h"
#include "base/InterfaceText.h"

#include <QHash>

#include <unicode/udat.h>
#include <unicode/udatpg.h>

#include <memory>

namespace {

const UChar *units(QStringView text)
{
    return reinterpret_cast<const UChar *>(text.utf16());
}

/// Calls an ICU function that fills a buffer, again with a longer one when it asks for that.
template <typename Fill>
QString filled(Fill fill)
{
    QString text(64, Qt::Uninitialized);
    UErrorCode status = U_ZERO_ERROR;
    int32_t size = fill(reinterpret_cast<UChar *>(text.data()), int32_t(text.size()), &status);
    // On overflow ICU returns the length it needs, so one more call is enough. The status must be
    // cleared first: ICU functions do nothing when handed a failure. That the second buffer has no
    // room for a closing zero is only a warning.
    if (status == U_BUFFER_OVERFLOW_ERROR) {
        text.resize(size);
        status = U_ZERO_ERROR;
        size = fill(reinterpret_cast<UChar *>(text.data()), size, &status);
    }
    text.resize(U_SUCCESS(status) ? size : 0);
    return text;
}

/// Formatters are dear to make and serve one thread each.
const UDateFormat *formatter(const QString &pattern, const QString &language)
{
    thread_local QHash<std::pair<QString, QString>, std::shared_ptr<UDateFormat>> kept;
    std::shared_ptr<UDateFormat> &format = kept[{pattern, language}];
    if (!format) {
        UErrorCode status = U_ZERO_ERROR;
        // Without the calendar, a language could bring its own: Thai would count years in the
        // Buddhist era.
        const QByteArray locale = language.toLatin1() + "@calendar=gregorian";
        format = {udat_open(UDAT_PATTERN, UDAT_PATTERN, locale.constData(), u"GMT", -1, units(pattern),
                            int32_t(pattern.size()), &status), udat_close};
        if (U_FAILURE(status))
            qFatal("Dates can't be written as %s: %s", qUtf8Printable(pattern), u_errorName(status));
    }
    // The thread's table owns it: don't close it or hand it to another thread.
    return format.get();
}

QString bestPattern(const QString &skeleton, const QString &language)
{
    thread_local QHash<std::pair<QString, QString>, QString> kept;
    QString &pattern = kept[{skeleton, language}];
    if (pattern.isNull()) {
        UErrorCode status = U_ZERO_ERROR;
        const std::shared_ptr<UDateTimePatternGenerator> generator(udatpg_open(language.toLatin1().constData(), &status),
                                                                   udatpg_close);
        pattern = filled([&](UChar *buffer, int32_t size, UErrorCode *error) {
            return udatpg_getBestPattern(generator.get(), units(skeleton), int32_t(skeleton.size()), buffer, size, error);
        });
    }
    return pattern;
}

/// The day as lists name it; nothing for today.
std::optional<QString> day(const QDateTime &date, const QDateTime &now)
{
    const QString language = AppIdentity::preferredLanguage();
    // Calendar days, not spans of 24 hours: at 0:01, 23:59 is yesterday. A later day gives a
    // negative number and so is written as a date.
    const qint64 daysAgo = date.date().daysTo(now.date());
    if (daysAgo == 0)
        return {};
    if (daysAgo == 1)
        return interfaceText(u"昨日");
    // Stops at 6, since the day 7 days ago has the same weekday as today.
    if (daysAgo > 0 && daysAgo <= 6)
        return DateText::fromPattern(date, u"EEEE", language);
    return DateText::fromSkeleton(date, date.date().year() == now.date().year() ? u"MMMd" : u"yMMMd", language);
}

QString time(const QDateTime &date)
{
    return DateText::fromPattern(date, u"H:mm", AppIdentity::preferredLanguage());
}

// The keys of groups: these four, then months as 101 to 112, then years from 10000.
enum { Today, Yesterday, Last7Days, Last30Days, Months = 100, Years = 10000 };

constexpr int firstYear = 1900;

} // namespace

QString DateText::list(const QDateTime &date, const QDateTime &now)
{
    if (const auto text = day(date, now))
        return *text;
    const qint64 seconds = date.msecsTo(now) / 1000;
    // A time ahead of `now` gives negative seconds; without the first test it would pass as just
    // now.
    return date <= now && seconds < 60 ? interfaceText(u"たった今") : time(date);
}

QString DateText::withTime(const QDateTime &date, const QDateTime &now)
{
    return day(date, now).value_or(interfaceText(u"今日")) + u' ' + time(date);
}

// The starts aren't strictly descending, and needn't be, as `key` takes the first that fits. On 20
// May, the last 30 days reach back to 20 April: the start of 1 May behind them is never chosen,
// and April's group gets only the 1st to the 19th.
DateText::Grouper::Grouper(const QDateTime &now)
{
    const QDate today = now.date();
    const auto add = [this](QDate start, int key) { m_groups.append({FileTime::from(start.startOfDay()), key}); };
    add(today, Today);
    add(today.addDays(-1), Yesterday);
    add(today.addDays(-7), Last7Days);
    add(today.addDays(-30), Last30Days);
    for (int month = today.month(); month > 0; --month)
        add(QDate(today.year(), month, 1), Months + month);
    for (int year = today.year() - 1; year >= firstYear; --year)
        add(QDate(year, 1, 1), Years + year);
}

int DateText::Grouper::key(FileTime date) const
{
    const auto group = std::find_if(m_groups.begin(), m_groups.end(), [date](const Group &group) { return date >= group.start; });
    // Dates before 1900 join the last group. Those after today are already caught by the first.
    return group == m_groups.end() ? m_groups.last().key : group->key;
}

QString DateText::Grouper::title(int key)
{
    switch (key) {
    case Today: return interfaceText(u"今日");
    case Yesterday: return interfaceText(u"昨日");
    case Last7Days: return interfaceText(u"過去7日間");
    case Last30Days: return interfaceText(u"過去30日間");
    }
    const QString language = AppIdentity::preferredLanguage();
    const bool isEnglish = language.startsWith(u"en");
    // Years go first, as their keys are above the months' too: 12025 is 2025, 105 is May.
    if (key >= Years)
        return QString::number(key - Years) + (isEnglish ? QString() : QStringLiteral("年"));
    if (isEnglish)
        return fromPattern(QDate(2000, key - Months, 1).startOfDay(), u"LLLL", language);
    return QString::number(key - Months) + QStringLiteral("月");
}

QString DateText::fromSkeleton(const QDateTime &date, QStringView skeleton, const QString &language)
{
    return fromPattern(date, bestPattern(skeleton.toString(), language), language);
}

// 14:05 in Japan is 05:05 GMT; with the offset of 32400 seconds added, the GMT formatter writes
// 14:05. An invalid date gives an empty text.
QString DateText::fromPattern(const QDateTime &date, QStringView pattern, const QString &language)
{
    if (!date.isValid())
        return {};
    // The date's own wall clock, told as if it were Greenwich's: ICU needn't know the time zone.
    const UDate wallClock = double(date.toMSecsSinceEpoch() + date.offsetFromUtc() * qint64(1000));
    const UDateFormat *format = formatter(pattern.toString(), language);
    return filled([&](UChar *buffer, int32_t size, UErrorCode *error) {
        return udat_format(format, wallClock, buffer, size, nullptr, error);
    });
}
