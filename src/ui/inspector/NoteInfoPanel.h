#pragma once

#include <QPointer>
#include <QScrollArea>

#include <optional>

class DocumentSession;
class QLabel;
class QVBoxLayout;
class ThemedLabel;

/// How long an open note is, its dates, and the file that it lies in.
class NoteInfoPanel : public QScrollArea {
    Q_OBJECT
public:
    explicit NoteInfoPanel(QWidget *parent = nullptr);

    /// `folder` is shown below the file's name; empty without.
    void setNote(DocumentSession *session, const QString &folder);

    /// For so many characters; nothing for an empty note.
    static std::optional<int> readingMinutes(qsizetype characters);

private:
    /// A line with what it tells at its right end; hidden while there is nothing to tell.
    struct Row {
        QWidget *line;
        ThemedLabel *value;
        void tell(const QString &text) const;
    };
    static Row addRow(QVBoxLayout &group, const QString &label);
    void addFile(QVBoxLayout &group);
    void update();

    QPointer<DocumentSession> m_session;
    Row m_characters, m_words, m_minutes, m_created, m_modified, m_size;
    QLabel *m_file;
    QLabel *m_folder;
};
