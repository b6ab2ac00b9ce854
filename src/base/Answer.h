#pragma once

#include "base/SerialQueue.h"

#include <QSemaphore>

#include <exception>

/// What the main thread asks of a queue or of other threads, and gets soon or later.
///
/// Most answers take a fraction of a millisecond: waiting for those spares people a flicker. So whoever asks calls `isThere`,
/// and goes on without the answer if it takes longer.
class Answer {
public:
    Answer() = default;
    /// `start` gives its argument to the threads. `then` gets the result of `work` once, on the main thread, while `context`
    /// lives: in `isThere`, else in a later turn of the event loop.
    template <typename Start, typename Function, typename Then>
    Answer(Start start, Function work, QObject *context, Then then) : m_state(std::make_shared<State>())
    {
        const auto result = std::make_shared<std::optional<std::invoke_result_t<Function>>>();
        m_state->give = [result, then = std::move(then)]() mutable { then(std::move(**result)); };
        start([state = m_state, result, work = std::move(work), context = QPointer<QObject>(context)]() mutable {
            try {
                result->emplace(work());
            } catch (const std::exception &exception) {
                qCritical("%s", exception.what());
                result->emplace(); // nobody waits for ever
            }
            finish(std::move(state), std::move(context));
        });
    }

    /// Whether the answer is given, by now or before. Waits for it while the main thread has patience: all waits in one turn of
    /// its event loop together take no longer than half a frame.
    bool isThere() const { return isThere(std::chrono::milliseconds(0)); }
    /// For what people would rather wait for than go on without: so much longer.
    bool isThere(std::chrono::milliseconds longer) const;
    /// Somebody asked whether it is there, and went on without it.
    bool wasMissed() const { return m_state && m_state->wasMissed; }
    /// From now on, nearly everything is waited for: what a check sees mustn't hang on how busy the machine is.
    static void lengthenPatience();

private:
    struct State {
        std::function<void()> give; ///< none once it is given
        QSemaphore done;
        bool wasMissed = false;
    };
    static void finish(std::shared_ptr<State> state, QPointer<QObject> context);
    static void give(State &state);

    std::shared_ptr<State> m_state;
};
