#pragma once

#include <QObject>
#include <QWidget>

#include <functional>

/// F6 leads from one part of a window to the next, Shift+F6 back: each time to where the keyboard was there before.
class WindowParts : public QObject {
public:
    /// The parts in their order. Where one lies within another, it comes behind it.
    WindowParts(QWidget &window, std::function<QWidgetList()> parts);

private:
    void step(int direction) const;

    const std::function<QWidgetList()> m_parts;
};
