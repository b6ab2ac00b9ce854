#pragma once

#include <QObject>
#include <QString>

#include <optional>

class NoteEditorHandle;

/// The title of an open note: tells when the user is done with it, and finds one for a note that is still untitled.
class NoteTitle : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    /// `fileName` is the note's, without extension.
    void setNote(NoteEditorHandle &editor, const QString &fileName);
    /// Whether the caret or the selection stands on the title line.
    bool isBeingEdited() const;
    /// Gives a note that is still untitled the title that its first line suggests.
    void takeFromFirstLine();

    // From the session.
    void caretMoved();
    void textChanged();

signals:
    void committed();

private:
    bool isStillUntitled(const QString &text) const;
    void apply(const std::optional<QString> &title, int attempt);

    NoteEditorHandle *m_editor = nullptr;
    QString m_fileName;
    bool m_wasBeingEdited = false;
    bool m_wasSuggested = false; ///< once is enough: the user may not want a title
};
