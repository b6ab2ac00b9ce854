#pragma once

#include "core/notes/AttachmentFile.h"
#include "core/notes/HitBox.h"
#include "core/notes/RecognisedTexts.h"

#include <QObject>

#include <functional>

/// Knows the words in the pictures and PDFs of the workspace. For the main thread; nobody waits for it.
class OCRStore : public QObject {
    Q_OBJECT
public:
    static OCRStore &shared();
    explicit OCRStore(QObject *parent = nullptr);
    ~OCRStore() override;

    /// All files that belong to the workspace's notes, whenever there are others. New and changed ones are read one by one in the
    /// background.
    void update(const QList<AttachmentFile> &files);
    /// How many pictures and PDFs there are, and how many of them have been read.
    int total() const { return m_total; }
    int done() const { return m_done; }

    /// What searches ask. Empty while the user doesn't want words in pictures to be found.
    const RecognisedTexts &texts() const { return m_texts; }

    using Found = std::function<void(const QList<HitBox> &)>;
    /// Where folded terms stand in a file, in reading order. `then` gets them at once when the file has been read already, else
    /// when it has; never after `context` is gone.
    void findHits(const QString &file, const QStringList &terms, QObject *context, Found then);
    /// Only those on a PDF's first page, which stands for it in notes and lists.
    void findCoverHits(const QString &file, const QStringList &terms, QObject *context, Found then);

signals:
    /// More files have been read, or the answers of `texts()` are others for another reason.
    void progressed();

private:
    RecognisedTexts m_texts;
    int m_total = 0;
    int m_done = 0;
};
