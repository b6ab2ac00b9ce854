/*
 * Fills a folder that shows no entries with three Markdown notes and a picture, in the edition
 * that fits the preferred language. `seed` picks the edition, has `placeName` word where the
 * folder is, puts those words into the texts and creates the files. Its answer depends on the
 * first note alone: a failure with the others or the picture doesn't show in it.
 */
#include "core/interchange/WelcomeNotes.h"

#include "base/AppIdentity.h"
#include "base/FileWriter.h"
#include "base/FolderListing.h"
#include "base/FolderMaking.h"
#include "core/interchange/Resources.h"

#include <QDir>
#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The notes in one language.
struct Edition {
    QString folder; ///< of the resources
    // Without their ending. `seed` pairs them by index with its own list of resource names, so
    // both need the same order and length; the first is the note to open.
    QStringList names;
    QString picture;
    // Where the workspace is; "%1" is its name.
    QString inCloud;
    QString inDocuments;
    QString elsewhere;
};

const Edition &edition(const QString &code)
{
    static const Edition japanese{u"ja"_s, {u"ようこそ"_s, u"書き方の見本"_s, u"つなぐ・片づける"_s}, u"ようこそ.jpg"_s,
                                  u"iCloud Driveの「%1」フォルダ"_s, u"書類の「%1」フォルダ"_s, u"「%1」フォルダ"_s};
    static const Edition english{u"en"_s, {u"Welcome"_s, u"Writing Guide"_s, u"Links & Organization"_s}, u"welcome.jpg"_s,
                                 u"the folder “%1” in iCloud Drive"_s, u"the folder “%1” in Documents"_s, u"the folder “%1”"_s};
    static const Edition simplified{u"zh-Hans"_s, {u"欢迎使用"_s, u"写作示例"_s, u"链接与整理"_s}, u"欢迎使用.jpg"_s,
                                    u"iCloud 云盘中的“%1”文件夹"_s, u"文稿中的“%1”文件夹"_s, u"“%1”文件夹"_s};
    static const Edition traditional{u"zh-Hant"_s, {u"歡迎使用"_s, u"書寫範例"_s, u"連結與整理"_s}, u"歡迎使用.jpg"_s,
                                     u"iCloud Drive 中的「%1」檔案夾"_s, u"文件中的「%1」檔案夾"_s, u"「%1」檔案夾"_s};
    const QString language = code.toLower();
    if (language.startsWith(u"ja"))
        return japanese;
    // Must come before the plain "zh" test, which would answer simplified. "zh-TW" turns into
    // "zh-tw", misses both prefixes and is caught by its region.
    if (language.startsWith(u"zh-hant") || language.startsWith(u"zh_hant") || language.contains(u"tw") || language.contains(u"hk"))
        return traditional;
    // A code without an edition, or an empty one, gets English.
    return language.startsWith(u"zh") ? simplified : english;
}

/// Nothing is told of a folder that can't be read: it may be full.
bool isKnownToBeEmpty(const QString &folder)
{
    const auto entries = listFolder(folder);
    // Hidden entries such as ".DS_Store" don't count, and a folder without entries passes too.
    return entries && std::ranges::all_of(*entries, [](const FolderEntry &entry) { return entry.name.startsWith(u'.'); });
}

} // namespace

std::optional<QString> WelcomeNotes::seed(const QString &folder, const QString &documents)
{
    if (!isKnownToBeEmpty(folder))
        return {};
    const QString language = AppIdentity::preferredLanguage();
    const Edition &notes = edition(language);
    const QString place = placeName(folder, documents, language);
    const FileTime now = FileTime::now();
    const QString files[] = {u"welcome"_s, u"writing"_s, u"organizing"_s};
    // Overwritten in each pass; as the loop ends at index 0, the first note's result is what
    // remains.
    bool isWritten = false; // the first note, in the end
    // It is the newest one: so it stands at the top of the list.
    for (qsizetype i = notes.names.size() - 1; i >= 0; --i) {
        QString text = QString::fromUtf8(interchangeResource(u"welcome/"_s + notes.folder + u'/' + files[i] + u".md"_s));
        text.replace(u"{{メモのフォルダ}}"_s, place);
        // With three notes, the last is dated three seconds back and the first one second back, so
        // their order by date is certain.
        const FileTime date{now.nanoseconds - (i + 1) * 1'000'000'000};
        isWritten = bool(FileWriter::create(folder + u'/' + notes.names[i] + u".md"_s, text.toUtf8(), NameTaken::Fail, {.modified = date}));
    }
    // The note shows the picture from there, whatever folder the settings name.
    const QString attachments = folder + u"/_Attachments"_s;
    // Zero means that the folder is there. Without it the picture is left out, and the notes stand
    // all the same.
    if (makeFolder(attachments) == 0)
        std::ignore = FileWriter::create(attachments + u'/' + notes.picture, interchangeResource(u"welcome/welcome.jpg"_s));
    return isWritten ? std::optional(folder + u'/' + notes.names.first() + u".md"_s) : std::nullopt;
}

QString WelcomeNotes::placeName(const QString &folder, const QString &documents, const QString &language)
{
    const Edition &notes = edition(language);
    // Cleaning drops a slash at the end, with which `fileName()` would be empty.
    const QFileInfo info(QDir::cleanPath(folder));
    if (info.filePath().contains(u"/Mobile Documents/"))
        return notes.inCloud.arg(info.fileName() == u"Documents" ? u"Vantu"_s : info.fileName());
    // Compares the direct parent: "/a/Documents/Notes" counts as in "/a/Documents", while
    // "/a/Documents/x/Notes" gets the words for elsewhere.
    return (info.path() == QDir::cleanPath(documents) ? notes.inDocuments : notes.elsewhere).arg(info.fileName());
}
