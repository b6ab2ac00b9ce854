#include "base/DateText.h"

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
        const QByteArray locale = language.toLatin1() + "@calendar=gregorian";
        format = {udat_open(UDAT_PATTERN, UDAT_PATTERN, locale.constData(), u"GMT", -1, units(pattern),
                            int32_t(pattern.size()), &status), udat_close};
        if (U_FAILURE(status))
            qFatal("Dates can't be written as %s: %s", qUtf8Printable(pattern), u_errorName(status));
    }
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

} // namespace

QString DateText::fromSkeleton(const QDateTime &date, QStringView skeleton, const QString &language)
{
    return fromPattern(date, bestPattern(skeleton.toString(), language), language);
}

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
