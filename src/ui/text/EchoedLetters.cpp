/*
 * Filters the events of the whole application and swallows a commit that repeats the text just
 * composed. A commit equal to the last preedit is let through and remembered; the same text coming
 * again within 500 ms, with no key press or new composing between, is dropped.
 */
#include "ui/text/EchoedLetters.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QInputMethodEvent>

namespace {

class Watch : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::KeyPress)
            m_kept.clear();
        if (event->type() != QEvent::InputMethod)
            return false;
        constexpr int delay = 500; // ms
        const auto *input = static_cast<const QInputMethodEvent *>(event);
        const QString composed = std::exchange(m_composed, input->preeditString());
        // An event with neither text leaves m_kept as it is, so the echo is still known after it.
        if (input->commitString().isEmpty() && m_composed.isEmpty())
            return false;
        // Taken out here, so that one echo is dropped and a third equal commit gets through.
        const QString kept = std::exchange(m_kept, {});
        if (!m_composed.isEmpty())
            return false;
        if (!kept.isEmpty() && kept == input->commitString() && !m_sinceKept.hasExpired(delay))
            return true;
        if (composed == input->commitString()) {
            m_kept = composed;
            m_sinceKept.start();
        }
        return false;
    }

private:
    QString m_composed; ///< as it was told last
    QString m_kept;     ///< just now, and nothing was written since
    QElapsedTimer m_sinceKept;
};

} // namespace

void EchoedLetters::keepOut()
{
    static QObject *watch = nullptr;
    if (watch)
        return;
    watch = new Watch(QCoreApplication::instance());
    QCoreApplication::instance()->installEventFilter(watch);
}
