#pragma once

#include "core/notes/RecognisedLine.h"

#include <QElapsedTimer>
#include <QObject>
#include <QProcess>
#include <QTimer>

/// Reads the words in one picture or PDF at a time, in a program of its own: a crash costs that file's words, nothing else, and
/// it ends at once when it is told to.
class WordReader : public QObject {
    Q_OBJECT
public:
    /// What the program ends with.
    enum ExitCode { read = 0, failed = 1, engineMissing = 3 };

    struct Result {
        QByteArray lines; ///< `RecognisedLines::packed`; empty when the file couldn't be read
        bool isEngineMissing = false; ///< says nothing about the file
        bool isKilled = false; ///< neither does this: the system was short of memory, perhaps for other programs
        std::chrono::milliseconds took{0};
    };

    explicit WordReader(const QString &program, QObject *parent = nullptr);
    ~WordReader() override;

    void start(const QString &file);
    /// Without a result.
    void stop();
    bool isReading() const { return m_isReading; }

signals:
    void finished(const WordReader::Result &result);

private:
    void end(Result result);

    const QString m_path;
    bool m_isReading = false;
    QElapsedTimer m_time;
    QTimer m_patience;
    QProcess *m_program = nullptr; ///< that reads now, or was the last to
};
