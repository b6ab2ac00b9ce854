#pragma once

#include <QString>

#include <variant>

/// Why something could not be done with a file.
struct FileError {
    /// A folder was to go into itself, a file to be read is no text, a link leads out of the workspace where it must not, nobody
    /// knows for sure how a text is written, or another program has changed a file since; every other code is one of errno's.
    static constexpr int IntoItself = -1;
    static constexpr int NotText = -2;
    static constexpr int LeadsOutside = -3;
    static constexpr int UnknownEncoding = -4;
    static constexpr int ChangedSince = -5;

    int code = 0;
    QString file;

    /// One sentence for the user, without the file's name.
    QString text() const;
};

/// What a file operation gives: its value, or the reason why there is none.
template <typename Value>
class [[nodiscard]] FileResult {
public:
    FileResult(Value value) : m_outcome(std::move(value)) {}
    FileResult(FileError error) : m_outcome(std::move(error)) {}

    explicit operator bool() const { return std::holds_alternative<Value>(m_outcome); }
    Value &operator*() & { return std::get<Value>(m_outcome); }
    const Value &operator*() const & { return std::get<Value>(m_outcome); }
    Value &&operator*() && { return std::get<Value>(std::move(m_outcome)); }
    const Value *operator->() const { return &std::get<Value>(m_outcome); }
    const FileError &error() const { return std::get<FileError>(m_outcome); }

private:
    std::variant<Value, FileError> m_outcome;
};
