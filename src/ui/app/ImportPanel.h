#pragma once

#include <QStringList>

class QWidget;

/// The files and folders that shall be imported; none when the panel is cancelled.
namespace ImportPanel {

QStringList choose(QWidget *window);

} // namespace ImportPanel
