/*
 * Counts the files that the library couldn't read and names them in the tool tip. `refresh` builds
 * both from the library's errors by path, once at the start and after each change of the notes,
 * and hides the label when there are none.
 */
#include "ui/navigation/UnreadableNotes.h"

#include "base/FileError.h"
#include "base/InterfaceText.h"
#include "core/notes/NotePaths.h"
#include "core/workspace/NoteLibrary.h"

#include <QMouseEvent>
#include <QToolTip>

namespace {

constexpr qsizetype listed = 15;

} // namespace

UnreadableNotes::UnreadableNotes(const NoteLibrary &library)
    : ThemedLabel({}, Fonts::interface(11))
    , m_library(library)
{
    setContentsMargins(16, 5, 16, 7);
    connect(&library, &NoteLibrary::notesChanged, this, &UnreadableNotes::refresh);
    refresh();
}

void UnreadableNotes::refresh()
{
    QStringList files = m_library.unreadable().keys();
    setVisible(!files.isEmpty());
    if (files.isEmpty())
        return;
    // A path without an entry gives 0, so this is true only when the root itself failed; files are
    // not listed then.
    if (const int error = m_library.unreadable().value(m_library.root())) {
        setText(interfaceText(u"メモのフォルダを開けません"));
        setToolTip(FileError{error, m_library.root()}.text() + interfaceText(u"開けるようになると読み直します。"));
        return;
    }
    setText(interfaceText(u"読めないファイル %1件").arg(files.size()));
    // Sorted before the cut: of 20 files, the first 15 by path are named and "…" follows.
    files.sort();
    QStringList lines{interfaceText(u"開けないか、文字として読めないか、名前が UTF-8 ではありません。")};
    for (const QString &file : files.first(std::min(files.size(), listed))) {
        const int error = m_library.unreadable().value(file);
        lines.append(NotePaths::relative(file, m_library.root()) + (error != 0 ? u'：' + FileError{error, file}.text() : QString()));
    }
    if (files.size() > listed)
        lines.append(QStringLiteral("…"));
    // Escaping comes first, or the breaks would be shown as text.
    setToolTip(lines.join(u'\n').toHtmlEscaped().replace(u'\n', QStringLiteral("<br>")));
}

void UnreadableNotes::mousePressEvent(QMouseEvent *event) { QToolTip::showText(event->globalPosition().toPoint(), toolTip(), this); }
