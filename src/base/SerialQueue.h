#pragma once

#include <QCoreApplication>
#include <QPointer>
#include <QString>

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <type_traits>

/// Work in the background, one piece after the other, on a thread of its own.
///
/// When the application object goes, every queue finishes as if it were destroyed; what is asked of it later is not done,
/// except by `sync`, in the caller's thread.
class SerialQueue {
public:
    /// A piece of work that can still be called off.
    class Work {
    public:
        Work() = default;
        /// The work won't start any more. One that runs already runs to its end.
        void cancel();

    private:
        friend class SerialQueue;
        struct State;
        explicit Work(std::shared_ptr<State> state) : m_state(std::move(state)) {}
        std::shared_ptr<State> m_state;
    };

    /// The name shows in debuggers and `top`.
    explicit SerialQueue(const QString &name);
    /// Finishes the work that is due, drops delayed work, and joins the thread.
    ~SerialQueue();
    Q_DISABLE_COPY_MOVE(SerialQueue)

    Work async(std::function<void()> work) { return after(std::chrono::milliseconds(0), std::move(work)); }
    /// The delay is the least time to wait; then the work takes its turn.
    Work after(std::chrono::milliseconds delay, std::function<void()> work);

    /// `then` gets the result of `work` on the main thread, while `context` (an object of that thread) lives.
    template <typename Function, typename Then>
    Work async(Function work, QObject *context, Then then)
    {
        return async([work = std::move(work), context = QPointer<QObject>(context), then = std::move(then)]() mutable {
            if constexpr (std::is_void_v<std::invoke_result_t<Function>>) {
                work();
                onMainThread(std::move(context), std::move(then));
            } else {
                auto result = std::make_shared<std::invoke_result_t<Function>>(work());
                onMainThread(std::move(context), [then = std::move(then), result]() mutable { then(std::move(*result)); });
            }
        });
    }

    /// Runs `work` in its turn and answers its result; the caller waits. Called from the queue's own work it runs at once.
    template <typename Function>
    auto sync(Function work) -> std::invoke_result_t<Function>
    {
        using Result = std::invoke_result_t<Function>;
        if constexpr (std::is_void_v<Result>) {
            runAndWait(work);
        } else {
            std::optional<Result> result;
            runAndWait([&] { result.emplace(work()); });
            return std::move(*result);
        }
    }
    /// Waits until everything that is due now is done.
    void wait() { runAndWait([] {}); }

    /// Calls `work` on the main thread, in a later turn of its event loop, if `context` still lives then.
    static void onMainThread(QPointer<QObject> context, std::function<void()> work);

private:
    struct Shared;
    struct Register;
    void end();
    void runAndWait(const std::function<void()> &work);
    std::unique_ptr<Shared> m_shared;
};
