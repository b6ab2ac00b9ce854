#pragma once

#include <QStringList>

/// The one window that shows attachments, whoever asks: a note, the gallery, a list.
namespace AttachmentPreview {

/// Whether the file opens here when somebody follows a link to it: pictures and PDFs do. Films, recordings and documents belong
/// to the desktop's programs for them.
bool opensHere(const QString &file);

/// Shows any file and brings the window forward. `among`: those that the left and right arrow keys lead to.
void show(const QString &file, const QStringList &searchTerms = {}, const QStringList &among = {});
/// Another file, if the window is open. The keyboard stays where it is.
void follow(const QString &file);
bool isOpen();
void close();

} // namespace AttachmentPreview
