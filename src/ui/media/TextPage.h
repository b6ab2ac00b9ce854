#pragma once

#include <QImage>
#include <QString>

/// The beginning of a text file on a sheet of paper that fits into `box`. Null for a file that is no text, and for a few lines
/// that aren't to be read.
QImage textPage(const QString &file, const QSize &box, bool isToBeRead);
