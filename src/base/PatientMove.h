#pragma once

#include "base/FileMover.h"

#include <QDeadlineTimer>

/// `FileMover::move`, for drives that fail: most do what they are asked a moment later, or have done it already.
FileResult<QString> movePatiently(const QString &from, const QString &to, NameTaken taken, const FileMover::Announce &announce,
                                  const QDeadlineTimer &patience);
