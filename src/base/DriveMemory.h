#pragma once

#include "base/RightOfWay.h"

#include <QHash>
#include <QStringList>

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <shared_mutex>

/// What a drive has said, for work that asks it thousands of questions and is soon done: a slow one would answer ten in a second.
/// It is never asked again, and folders are listed once. Copies share what they know, and any thread may ask.
class DriveMemory {
public:
    /// The same, but the drive isn't asked any more: for the main thread, which keeps it for itself.
    DriveMemory silent() const;
    /// One that knows nothing and asks nothing: whatever is looked for is there.
    static DriveMemory trusting();
    /// Whether a silent one was asked for something that it doesn't know. Its answer was "no".
    bool hasMissed() const { return m_hasMissed; }
    /// Whether the drive failed to answer, or was away.
    bool wasRefused() const { return m_shared->wasRefused; }

    /// As in `FileNames`.
    bool isTaken(const QString &path) const;
    std::optional<QString> find(const QString &path) const;

    template <typename Answer> using Answers = std::map<QString, Answer>;
    /// For other questions: what `look` finds out is kept in `answers`, and nothing if it can't say now.
    template <typename Answer, typename Look> Answer get(Answers<Answer> &answers, const QString &question, Look look) const
    {
        {
            const std::shared_lock lock(m_shared->mutex);
            if (const auto known = answers.find(question); known != answers.end())
                return known->second;
        }
        if (m_isSilent) {
            m_hasMissed = true;
            return {};
        }
        giveWay();
        const std::optional<Answer> answer = look(); // a slow drive takes its time
        if (!answer)
            m_shared->wasRefused = true;
        const std::lock_guard lock(m_shared->mutex);
        return answer ? answers.emplace(question, *answer).first->second : Answer();
    }

private:
    struct Folder {
        bool isListed = false;
        QHash<QString, QStringList> names = {}; ///< by what they are without regard to case and composition
    };
    struct Shared {
        std::shared_mutex mutex; ///< Many threads ask at once, mostly for what is known.
        Answers<Folder> folders;
        Answers<bool> taken;
        std::set<QString> met; ///< folders in which something was looked for
        std::atomic_bool wasRefused = false;
    };
    static std::optional<Folder> look(const QString &folder);
    Folder list(const QString &folder) const;
    bool isWorthListing(const QString &folder) const;

    std::shared_ptr<Shared> m_shared = std::make_shared<Shared>();
    bool m_isSilent = false, m_isTrusting = false;
    mutable bool m_hasMissed = false;
};
