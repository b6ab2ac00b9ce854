#pragma once

#include <QImage>
#include <QString>

/// The beginning of a text file on a sheet of paper that fits into `box`. Null for a file that is no text.
QImage textPage(const QString &file, const QSize &box);
