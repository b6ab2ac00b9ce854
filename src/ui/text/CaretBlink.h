#pragma once

#include <QTimer>

#include <functional>

/// The caret blinks as the desktop says.
class CaretBlink {
public:
    /// `changed` is called each time the caret shows or vanishes by itself.
    explicit CaretBlink(std::function<void()> changed);

    bool isShown() const { return m_isShown; }
    /// Shows it; if there is one, it blinks on from here.
    void restart(bool hasCaret);

private:
    QTimer m_timer;
    bool m_isShown = true;
};
