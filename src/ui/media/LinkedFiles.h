#pragma once

#include <QHash>
#include <QObject>

#include <memory>
#include <optional>

/// Finds the files that links and embeds in notes name.
///
/// Nobody waits for a search: one that takes long goes on in the background, and `found` tells of it. For the main thread.
class LinkedFiles : public QObject {
    Q_OBJECT
public:
    static LinkedFiles &shared();
    explicit LinkedFiles(QObject *parent = nullptr);

    enum class Kind { Link, Embed };
    struct File {
        QString path; ///< Also where a missing one should be; empty when nobody can tell.
        bool exists = false; ///< or may, while the drive refuses to say
        friend bool operator==(const File &, const File &) = default;
    };
    /// Nothing while it is looked for. `folder`: of the note.
    std::optional<File> find(const QString &target, Kind kind, const QString &folder);
    /// For a note that opens: what is asked for from now on counts as its own.
    int noteOpened() { return ++m_notes; }
    /// Files may have come meanwhile. What only notes before this one asked for is looked for when it is asked for again.
    void lookAgain(int sinceNote = 0);

signals:
    /// The answer for this target is another one now.
    void found(const QString &target);

private:
    struct Question {
        QString target;
        Kind kind = Kind::Link;
        QString folder;
        friend bool operator==(const Question &, const Question &) = default;
        friend size_t qHash(const Question &question, size_t seed = 0)
        {
            return qHashMulti(seed, question.target, int(question.kind), question.folder);
        }
    };
    struct Known {
        File file;
        int note = 0; ///< the latest that had opened when somebody asked
        bool isOld = false; ///< files may have come since
    };
    struct Search;
    static bool mayChange(const Question &question, const File &file);
    static QString placeOf(const Question &question);
    static QString search(const Question &question);
    std::shared_ptr<Search> start(const Question &question);
    void take(const Question &question, const File &file);
    void tellLater(const QString &target);

    QHash<Question, Known> m_known;
    int m_notes = 0;
    QHash<Question, std::shared_ptr<Search>> m_running;
};
