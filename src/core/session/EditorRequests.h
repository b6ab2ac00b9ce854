#pragma once

#include <QString>
#include <QStringList>

#include <functional>

class QUrl;
struct FileError;

/// What the editor of a note asks of the program around it when somebody follows what is written there. Every session
/// has one; whoever opened the session fills it. A request that nobody filled can't be met: test it before the call.
struct EditorRequests {
    /// Without a heading, at its beginning.
    std::function<void(const QString &file, const QString &heading)> openNote;
    /// What stands in a wiki link before the shown text: a note's name, then perhaps "#" and a heading.
    std::function<void(const QString &link)> openWikiLink;
    /// A tag without "#", in any case.
    std::function<void(const QString &tag)> showTag;
    /// With a scheme: a web page, a mail, another program's address.
    std::function<void(const QUrl &address)> openAddress;
    /// Shows a file that is no note.
    std::function<void(const QString &file)> previewFile;
    /// Says something in a window of its own.
    std::function<void(const QString &message)> tell;
    /// Says that a file or a picture couldn't be put into the note.
    std::function<void(const FileError &error)> tellNotAttached;
};
