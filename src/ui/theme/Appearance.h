#pragma once

#include <QObject>

#include <atomic>

/// What a colour depends on when it is painted.
struct Look {
    bool dark = false;
    bool moreContrast = false;

    friend bool operator==(Look, Look) = default;
};

/// How the program looks at the moment; everything that paints asks here, and repaints after `changed`.
class Appearance : public QObject {
    Q_OBJECT

public:
    static Appearance &shared();

    /// Safe from every thread.
    Look look() const { return m_look.load(std::memory_order_relaxed); }

    /// Follows the stored choice and the desktop from now on. Call it once, when the application object stands.
    void start();
    /// Shows another look than the user's choice, as snapshots and tests need it.
    void force(Look look);

signals:
    /// `look()` is another one now; windows and widgets repaint by themselves.
    void changed();

private:
    Appearance() = default;
    void update();
    void setLook(Look look);

    std::atomic<Look> m_look{Look{}};
    Look m_desktop;
    bool m_forced = false;
};
