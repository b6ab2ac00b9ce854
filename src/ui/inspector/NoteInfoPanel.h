#pragma once

#include "base/SerialQueue.h"
#include "ui/inspector/FactPanel.h"

#include <QPointer>

#include <optional>

class DocumentSession;
class FactText;

/// How long an open note is, its dates, and the file that it lies in.
class NoteInfoPanel : public FactPanel {
    Q_OBJECT
public:
    explicit NoteInfoPanel(QWidget *parent = nullptr);

    /// `folder` is shown below the file's name; empty without.
    void setNote(DocumentSession *session, const QString &folder);

    /// For so many characters; nothing for an empty note.
    static std::optional<int> readingMinutes(qsizetype characters);

private:
    void addFile();
    void update();
    struct OnDisk;
    void tell(const OnDisk &file);

    QPointer<DocumentSession> m_session;
    Row m_characters, m_words, m_minutes, m_created, m_modified, m_size;
    FactText *m_file;
    FactText *m_folder;
    SerialQueue::Work m_look;
};
