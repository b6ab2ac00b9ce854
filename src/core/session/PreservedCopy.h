#pragma once

#include <QByteArray>
#include <QString>

/// The text of a note that can't go into the note's own file now, kept in a file of its own.
///
/// Other programs see that file too: once one of them has written into it, it is theirs, and is neither changed nor removed.
class PreservedCopy {
public:
    enum class Place {
        BesideNote, ///< its folder is made again if it is gone
        Anywhere,   ///< beside the note if possible; else among the user's documents, or wherever there is room
    };

    /// Brings the copy up to date, or makes one. It goes with a note that was moved. False when there is no place for the text;
    /// an older copy stays then.
    bool keep(const QString &note, const QString &text, Place place);
    /// The note lies elsewhere now. When its folder was moved, the copy beside it has come along.
    void follow(const QString &note);
    /// The text isn't needed any more.
    void remove();

    /// Empty when there is none.
    const QString &file() const { return m_file; }
    /// Those that lie beside a note, whoever made them.
    static QStringList allOf(const QString &note);
    static bool isOf(const QString &note, const QString &file);

private:
    bool update(const QByteArray &bytes);

    QString m_file;
    QByteArray m_written;
};
