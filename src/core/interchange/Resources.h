#pragma once

#include <QByteArray>
#include <QString>

/// A file that the program brings along for its exchange with others.
QByteArray interchangeResource(const QString &name);
