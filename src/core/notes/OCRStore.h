#pragma once

#include "base/FileMover.h"
#include "base/SerialQueue.h"
#include "core/notes/AttachmentFile.h"
#include "core/notes/HitBox.h"
#include "core/notes/ReadFiles.h"
#include "core/notes/RecognisedTexts.h"
#include "core/notes/WordReader.h"

#include <QHash>
#include <QObject>
#include <QPointer>
#include <QTimer>

#include <functional>
#include <memory>

/// Knows the words in the pictures and PDFs of the workspace. Each version of a file is read once, in a program of its own, one
/// after the other with pauses between them; the next run goes on where this one ended.
///
/// For the main thread. Nobody waits for it.
class OCRStore : public QObject {
    Q_OBJECT
public:
    static OCRStore &shared();
    /// `program` reads the files, and the file `memory` keeps what it has read.
    OCRStore(const QString &program, const QString &memory, QObject *parent = nullptr);
    ~OCRStore() override;

    /// All files that belong to the workspace's notes, whenever there are others.
    void update(const QList<AttachmentFile> &files);
    /// Before that: some of them have other names now.
    void filesMoved(const QList<FileMover::Moved> &items);
    /// How many pictures and PDFs there are, and how many of them have been read.
    int total() const { return m_total; }
    int done() const { return m_total - int(m_unread.size()); }

    /// What searches ask. Empty while the user doesn't want words in pictures to be found.
    const RecognisedTexts &texts() const { return m_texts; }

    using Found = std::function<void(const QList<HitBox> &)>;
    /// Where folded terms stand in a file, in reading order. `then` gets it soon, or when the file has been read, before all
    /// others; never after `context` is gone.
    void findHits(const QString &file, const QStringList &terms, QObject *context, Found then);
    /// Only those on a PDF's first page, which stands for it in notes and lists.
    void findCoverHits(const QString &file, const QStringList &terms, QObject *context, Found then);

signals:
    /// More files have been read, or the answers of `texts()` are others for another reason.
    void progressed();

private:
    struct File {
        QString path;
        ReadFiles::Version version = 0;
    };
    struct Question {
        File file;
        QStringList terms;
        QPointer<QObject> context;
        Found then;
    };
    /// What is known of a list of files.
    struct Overview {
        RecognisedTexts texts;
        QHash<QString, ReadFiles::Version> known; ///< those whose text is in `texts`, if they have any
        QList<File> unread;
    };

    void lookThrough();
    void lookUp(Overview &overview, const QStringList &files);
    void readNext();
    void read(const File &file);
    void finished(const WordReader::Result &result);
    void settle(const File &file, const RecognisedTexts::Text &text, const QList<RecognisedLine> &lines);
    void tellProgress();

    QStringList m_files; ///< the latest first
    int m_looks = 0;
    int m_total = 0;
    RecognisedTexts m_texts;
    QHash<QString, ReadFiles::Version> m_known;
    QList<File> m_unread;
    QSet<ReadFiles::Version> m_failed; ///< until the next run
    QSet<ReadFiles::Version> m_killed; ///< whose reader was: they are tried once more
    QList<Question> m_questions;

    File m_reading;
    bool m_isSettling = false; ///< it has been read, and the queue makes out what that says
    WordReader m_reader;
    QTimer m_pause;
    QTimer m_news;

    const QString m_memoryFile;
    std::unique_ptr<ReadFiles> m_memory; ///< only the queue's
    SerialQueue m_queue{QStringLiteral("OCRStore")};
};
