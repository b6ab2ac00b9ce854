/*
 * Repeats a move until it succeeds, fails in a way that waiting won't mend, or patience runs out.
 */
#include "base/PatientMove.h"

#include "base/FailingDrive.h"

#include <QThread>

#include <cerrno>

FileResult<QString> movePatiently(const QString &from, const QString &to, NameTaken taken, const FileMover::Announce &announce,
                                  const QDeadlineTimer &patience)
{
    for (QString tried;;) {
        QString target = tried;
        const auto place = FileMover::move(from, to, taken, [&](const QList<FileMover::Moved> &moves) {
            target = moves.last().to;
            announce(moves);
        });
        // With the source gone and the previous attempt's target taken, that attempt counts as
        // done despite its error.
        if (!place && place.error().code == ENOENT && !tried.isEmpty() && FileNames::isTaken(tried))
            return tried;
        if (place || !mayAnswerSoon(place.error().code) || patience.hasExpired())
            return place;
        tried = target;
        QThread::msleep(100);
    }
}
