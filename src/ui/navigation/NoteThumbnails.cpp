/*
 * Finds the file behind a note's first attachment and turns it into a thumbnail, without making
 * the caller wait. A row gets what is known so far, while a search is handed to askDrive; its
 * answer is stored per folder and attachment, and changed() then tells the rows to ask again. News
 * about pictures, their measurements and the setting arrives through the same signal.
 */
#include "ui/navigation/NoteThumbnails.h"

#include "base/AppSettings.h"
#include "base/AskDrive.h"
#include "core/notes/EmbeddedFile.h"
#include "core/notes/LinkedFile.h"
#include "core/notes/NoteSummary.h"
#include "ui/media/MediaFacts.h"
#include "ui/media/Pictures.h"
#include "ui/media/SeenFiles.h"

#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int mostFiles = 1000;
/// Files come and go; nobody tells of it here.
constexpr qint64 lookAgainAfter = 5000;

} // namespace

bool NoteThumbnails::areShown() { return AppSettings::showsAttachments.value(); }
void NoteThumbnails::setShown(bool shown) { AppSettings::showsAttachments.set(shown); }

NoteThumbnails::NoteThumbnails(QObject *parent) : QObject(parent)
{
    const auto changeFor = [this](const QString &file) {
        // An empty name counts as news for all files; otherwise a file that no stored entry refers
        // to is passed over.
        if (file.isEmpty() || std::ranges::find(m_files, file, &Found::file) != m_files.end())
            emit changed();
    };
    connect(&Pictures::shared(), &Pictures::loaded, this, changeFor);
    connect(&MediaFacts::shared(), &MediaFacts::measured, this, changeFor);
    connect(&Settings::shared(), &Settings::changed, this, [this](const QString &key) {
        if (key == AppSettings::showsAttachments.key)
            emit changed();
    });
}

std::optional<FileThumbnail> NoteThumbnails::thumbnail(const NoteSummary &note, int side)
{
    if (!note->attachment || !areShown())
        return {};
    const Found &found = find({QFileInfo(note->path).path(), *note->attachment});
    if (found.file)
        return FileThumbnail::of(*found.file, side);
    // Known to have no file: an icon. Not answered yet: an empty thumbnail, which unlike no
    // thumbnail keeps its place in the row.
    return found.isKnown ? FileThumbnail::icon(note->attachment->target) : FileThumbnail();
}

const NoteThumbnails::Found &NoteThumbnails::find(const Place &place)
{
    // Must come before the reference below is taken, which clearing would invalidate. An answer
    // still on its way makes its entry anew.
    if (m_files.size() > mostFiles)
        m_files.clear();
    Found &found = m_files[place];
    // A new entry has a timer that is already over, so it goes straight on to the search.
    if (!found.again.hasExpired())
        return found;
    found.again = QDeadlineTimer(QDeadlineTimer::Forever); // until it is answered
    const auto search = [place] {
        const auto &[folder, attachment] = place;
        const bool isEmbed = attachment.kind == AttachmentRef::Kind::Embed;
        const auto file = isEmbed ? EmbeddedFile::find(attachment.target, folder) : LinkedFile::find(attachment.target, folder);
        return std::pair(file, SeenFiles::look(file.value_or(QString())));
    };
    askDrive(search, this, [this, place](const auto &answer) {
        const auto &[path, seen] = answer;
        Found &found = m_files[place];
        found.again = QDeadlineTimer(lookAgainAfter);
        if (!seen && found.isKnown)
            return; // the drive refuses to say: what it said last holds
        const auto file = !seen || seen->version ? path : std::nullopt;
        // The first answer is news even without a file, because the empty thumbnail becomes an
        // icon. Later ones count only if the file differs, or rows would be repainted for nothing
        // after each look.
        const bool isNews = !found.isKnown || found.file != file;
        found.file = file;
        found.isKnown = true;
        if (isNews)
            emit changed();
    }, place.first);
    return found;
}
