#pragma once

#include <QStringList>

class QWidget;

/// Notes and folders in the user's hand.
namespace FileDrag {

/// Ends when they are dropped. `label` goes with the pointer.
void start(QWidget &source, const QStringList &files, const QString &label);

} // namespace FileDrag
