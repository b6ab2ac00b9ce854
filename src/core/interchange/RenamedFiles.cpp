/*
 * Goes through the notes of a folder and rewrites the links whose targets were renamed. `follow`
 * reads each note and hands its text to `Links`, which finds the mentions outside code, works out
 * the new address by the form of each, and applies the changes together. The notes are read where
 * they are now, so relative links are resolved from the present folder of a note.
 */
#include "core/interchange/RenamedFiles.h"

#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/FileWriter.h"
#include "base/PortableName.h"
#include "core/markdown/LinkEdits.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/Mentions.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NotePaths.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

class Links {
public:
    Links(const QString &folder, const QHash<QString, QString> &names) : m_folder(folder), m_names(names) {}

    std::optional<QString> followed(const QString &text, const QString &note) const
    {
        QList<TextReplacement> edits;
        for (const Mention &mention : Mentions::outsideCode(text)) {
            const QString address = text.sliced(mention.address.location, mention.address.length);
            // Only addresses that change become edits. Their positions refer to the text as it
            // was, so it must stay untouched until all are applied.
            if (const QString now = this->now(mention.form, address, FileNames::folderOf(note)); now != address)
                edits.append({mention.address, now});
        }
        return LinkEdits::apply(edits, text);
    }

private:
    QString now(Mention::Form form, const QString &address, const QString &from) const
    {
        // An embed is compared by file name alone, without the folders, and gets the bare new
        // name.
        if (form == Mention::Form::Embed) {
            for (const auto &[path, name] : m_names.asKeyValueRange()) {
                if (FileNames::fileName(path) == address)
                    return name;
            }
        }
        if (form == Mention::Form::Name)
            return nameNow(address);
        if (form == Mention::Form::Embed || form == Mention::Form::Value || LinkPath::hasScheme(address))
            return address;
        // Whatever stands behind the tried part is appended again. If an address can't be decoded,
        // it is taken as written.
        for (const QStringView target : {LinkPath::path(address), QStringView(address)}) { // a "?" that nobody escaped
            const QString path = QDir::cleanPath(from + u'/' + LinkPath::decoded(target).value_or(target.toString()));
            if (const QString place = this->place(path); place != path)
                return LinkPath::relative(from, place) + address.sliced(target.size());
        }
        return address;
    }

    /// "[[Why?]]" for a note that is "Why-" now. Of two that differ in case only, either may be meant: that stays.
    QString nameNow(const QString &address) const
    {
        const QString written = address.section(u'#', 0, 0), name = FileNames::fileName(written);
        for (const auto &[path, now] : m_names.asKeyValueRange()) {
            const QString before = FileNames::fileName(path);
            // A name that is portable already was changed for another reason, such as a twin in
            // other case, and is left alone. "sub/Why?#Part" becomes "sub/" + "Why-" + "#Part".
            if (NotePaths::isNote(before) && portableName(before) != before && FileNames::key(NotePaths::baseName(before)) == FileNames::key(name))
                return written.chopped(name.size()) + NotePaths::baseName(now) + address.sliced(written.size());
        }
        return address;
    }

    /// Folders on the way may have got other names as well.
    QString place(const QString &path) const
    {
        // What is outside the folder comes back unchanged, which `now` takes as not renamed.
        if (!path.startsWith(m_folder + u'/'))
            return path;
        QString place;
        // Each name is looked up below the new names of the folders before it: for "A?/B?" first
        // "/A?", and if that is "A-" now, then "/A-/B?". The keys need this form, with a slash in
        // front.
        for (const QString &name : path.sliced(m_folder.size() + 1).split(u'/'))
            place += u'/' + m_names.value(place + u'/' + name, name);
        return m_folder + place;
    }

    const QString m_folder;
    const QHash<QString, QString> m_names;
};

} // namespace

void RenamedFiles::follow(const QString &folder, const QHash<QString, QString> &names)
{
    if (names.isEmpty())
        return;
    const Links links(folder, names);
    NoteFolderWalk::forEachNote(folder, {}, [&links](const QString &note) {
        const auto bytes = FileContents::read(note);
        const auto old = bytes ? NoteEncoding::read(*bytes) : std::nullopt;
        // Where the encoding is only a guess, writing the text back could garble it, so such a
        // note keeps its old links.
        const auto text = old && !old->encoding.isGuess ? links.followed(old->text, note) : std::nullopt;
        // The note keeps its encoding and its date of modification. A failure is only logged, and
        // the other notes still get their turn.
        if (text && !FileWriter::write(note, old->encoding.encode(*text, *bytes), {.modified = FileDates::modified(note)}, {}, FileWriter::Durable::Later))
            qWarning().noquote() << u"メモのリンクを更新できません: "_s + note;
    });
}
