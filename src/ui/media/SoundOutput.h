#pragma once

#include <QString>

#include <functional>
#include <memory>

/// What makes a recording heard. `SoundPlayer` is for whoever shows one.
class SoundOutput {
public:
    /// `ended` is called after the last sound, and when the file can't be played.
    static std::unique_ptr<SoundOutput> open(const QString &file, const std::function<void()> &ended);
    virtual ~SoundOutput() = default;

    virtual void play() = 0;
    virtual void pause() = 0;
    virtual double seconds() const = 0; ///< played so far
};
