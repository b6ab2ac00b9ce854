#include "core/workspace/MovedLinks.h"

#include "base/AskDrive.h"
#include "base/FileNames.h"
#include "base/FolderListing.h"
#include "base/PathCheck.h"
#include "base/Trim.h"
#include "core/markdown/LinkEdits.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/TitleLine.h"
#include "core/markdown/WikiLinks.h"
#include "core/notes/EmbeddedFile.h"
#include "core/notes/NoteMover.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/FormerTexts.h"

#include <QDir>
#include <QFileInfo>
#include <QMultiHash>

#include <algorithm>
#include <mutex>
#include <tuple>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using FileNames::folderOf;
using Form = Mention::Form;

namespace {

bool isPath(Form form) { return form == Form::Path || form == Form::Enclosed || form == Form::Attribute; }

/// The path in a link; nothing for web addresses and places in the note itself.
std::optional<QString> decoded(Form form, QStringView address)
{
    if (address.isEmpty() || address.startsWith(u'#') || LinkPath::hasScheme(address))
        return {};
    const QString path = LinkPath::decoded(address).value_or(address.toString());
    return form == Form::Attribute ? QString(path).replace(u"&amp;"_s, u"&"_s) : path;
}

/// As it stands in a link of this form.
QString encoded(Form form, QStringView written, QString path)
{
    if (form == Form::Enclosed || (form == Form::Attribute && written.contains(u' ')))
        path.replace(u"%20"_s, u" "_s).replace(u"%28"_s, u"("_s).replace(u"%29"_s, u")"_s);
    if (form == Form::Enclosed)
        path.replace(u'<', u"%3C"_s).replace(u'>', u"%3E"_s);
    if (form == Form::Attribute)
        path.replace(u'"', u"%22"_s).replace(u'\'', u"%27"_s);
    return path;
}

bool isEmpty(const QString &folder)
{
    const auto entries = listFolder(folder);
    return entries && entries->isEmpty();
}

bool hasNoteEnding(QStringView path) { return path.endsWith(".md"_L1, Qt::CaseInsensitive); }

/// How a link by name names its target: up to its heading, or all of it for a file whose name holds a "#".
QList<QStringView> namesIn(Form form, QStringView address)
{
    return {isPath(form) ? LinkPath::path(address) : address.first(address.indexOf(u'#') < 0 ? address.size() : address.indexOf(u'#')), address};
}

/// "[[note#heading|label]]" as a Markdown link, and "![[picture|label]]" as a picture.
QString markdownLink(QStringView link, const QString &path)
{
    const bool isEmbed = link.startsWith(u'!');
    const QStringView inside = link.sliced(isEmbed ? 3 : 2).chopped(2);
    const qsizetype bar = inside.indexOf(u'|');
    const QStringView address = inside.first(bar < 0 ? inside.size() : inside[std::max<qsizetype>(0, bar - 1)] == u'\\' ? bar - 1 : bar);
    const qsizetype mark = address.indexOf(u'#');
    const QString name = isEmbed ? QString() : WikiLinks::name(address.first(mark < 0 ? address.size() : mark));
    const QString label = bar < 0 ? name : inside.sliced(bar + 1).toString();
    return (isEmbed ? u"!["_s : u"["_s) + label + u"]("_s + path + (mark < 0 ? QString() : u'#' + LinkPath::encoded(address.sliced(mark + 1))) + u')';
}

/// Whether a name between "[[" and "]]" can be read as one.
bool canBeNamed(QStringView name)
{
    return std::ranges::none_of(name, [](QChar unit) { return u"|[]\n"_s.contains(unit); });
}

} // namespace

/// All notes by their names, then and now.
struct MovedLinks::Names {
    struct Note {
        QString now;
        QString then;
    };
    std::once_flag once;
    QMultiHash<QString, Note> byKey;
};

/// What else the drive has said.
struct MovedLinks::Found {
    DriveMemory::Answers<QStringList> places; ///< that are searched for a name, by the folder of the note
    DriveMemory::Answers<bool> foreign;
};

MovedLinks::MovedLinks(const QString &root, const Journey &journey, const QList<NoteSummary> &notes, const NewTitle &title,
                       std::shared_ptr<FormerTexts> formerTexts, const DriveMemory &drive)
    : m_root(root)
    , m_journey(journey)
    , m_notes(notes)
    , m_title(title)
    , m_formerTexts(std::move(formerTexts))
    , m_concernOthers(m_formerTexts && m_formerTexts->hasEdits())
    , m_names(std::make_shared<Names>())
    , m_drive(drive)
    , m_found(std::make_shared<Found>())
{
    for (const QString &mirror : SystemFolders::mirrors(root).both()) {
        const auto comesFrom = [&mirror](const FileMover::Moved &item) { return NotePaths::isWithin(item.from, mirror); };
        if (!root.isEmpty() && (m_drive.isTaken(mirror) || std::ranges::any_of(journey.items(), comesFrom)))
            m_mirrors.append(mirror);
    }
    for (const auto &[from, to] : journey.items()) {
        const bool isFolder = QFileInfo(to).isDir();
        if (isFolder && isEmpty(to))
            continue; // nothing leads into it, and people have just made it
        m_concernFolders |= isFolder;
        m_keys.insert(FileNames::key(FileNames::fileName(from)));
        m_keys.insert(FileNames::key(FileNames::fileName(to)));
        m_keys.insert(FileNames::key(NotePaths::baseName(from)));
        m_keys.insert(FileNames::key(NotePaths::baseName(to)));
        // What is put away keeps its place, unless that was taken there.
        const bool isPutAway = std::ranges::any_of(m_mirrors, [&to = to](const QString &mirror) { return NotePaths::isWithin(to, mirror); });
        m_concernOthers |= !isPutAway || NoteMover::relativePath(from, root, m_mirrors) != NoteMover::relativePath(to, root, m_mirrors);
    }
}

bool MovedLinks::concern(const NoteSummary &note) const
{
    if (m_journey.then(note->path) != note->path)
        return true;
    if (!m_concernOthers)
        return false;
    if (m_concernFolders)
        return !note->linkKeys.isEmpty() || !note->attachmentNames.isEmpty();
    const auto isMeant = [this](const QString &key) { return m_keys.contains(key); };
    return std::ranges::any_of(note->linkKeys, isMeant) || std::ranges::any_of(note->attachmentNames, isMeant);
}

// What lies at a path, or lay there. The answer is always the place where it lies now.

std::optional<QString> MovedLinks::exactly(const QString &path, When when) const
{
    const QString place = when == When::Now ? path : m_journey.now(path);
    if (m_drive.isTaken(place) && (when == When::Now || m_journey.then(place) == path))
        return place;
    // What has come back into its place was meant all the time, whatever else showed there meanwhile.
    const QString before = when == When::Now ? path : m_journey.then(path);
    return before != path && home(before) == path && m_drive.isTaken(path) ? std::optional(path) : std::nullopt;
}

std::optional<QString> MovedLinks::at(const QString &path, When when) const
{
    if (const auto found = exactly(path, when))
        return found;
    if (when == When::Now)
        return m_drive.find(path);
    for (const QString &place : {m_journey.nowInAnyCase(path), path}) {
        if (const auto found = m_drive.find(place); found && FileNames::key(m_journey.then(*found)) == FileNames::key(path))
            return found;
    }
    return {};
}

/// The place that something in the archive or the trash will have again.
QString MovedLinks::home(const QString &path) const
{
    const auto relative = NoteMover::relativePath(path, m_root, m_mirrors);
    return relative ? m_root + u'/' + *relative : path;
}

/// What has this place in the folder, but lies in the archive or the trash.
std::optional<QString> MovedLinks::putAway(const QString &path, When when) const
{
    const auto relative = m_mirrors.isEmpty() ? std::nullopt : NoteMover::relativePath(path, m_root, m_mirrors);
    if (!relative)
        return {};
    QStringList places;
    for (const QString &mirror : m_mirrors)
        places.append(mirror + u'/' + *relative);
    if (when == When::Then)
        places.append(m_root + u'/' + *relative); // it has come back; from now on, that can be said
    for (const QString &place : std::as_const(places)) {
        if (const auto found = place == path ? std::nullopt : exactly(place, when))
            return found;
    }
    return {};
}

std::optional<QString> MovedLinks::fileAt(const QString &path, When when) const
{
    const QString file = QDir::cleanPath(path);
    if (const auto found = at(file, when))
        return found;
    // A link may leave out the ending of a note.
    if (const auto found = hasNoteEnding(file) ? std::nullopt : exactly(file + u".md"_s, when))
        return found;
    return putAway(file, when);
}

std::optional<QString> MovedLinks::fileNamed(QStringView name, const QString &note, When when) const
{
    const QString wanted = Trim::spacesAndTabs(name).toString();
    if (wanted.isEmpty() || !wanted.contains(u'.') || NotePaths::isNote(wanted))
        return {};
    const QString folder = folderOf(note);
    const QStringList places = wanted.startsWith("../"_L1)
        ? QStringList{folder}
        : m_drive.get(m_found->places, folder, [&] { return EmbeddedFile::places(wanted, folder); });
    for (const auto look : {&MovedLinks::exactly, &MovedLinks::at, &MovedLinks::putAway}) {
        for (const QString &place : places) {
            if (const auto file = (this->*look)(QDir::cleanPath(place + u'/' + wanted), when))
                return file;
        }
    }
    return {};
}

const MovedLinks::Names &MovedLinks::names() const
{
    std::call_once(m_names->once, [this] { readNames(); });
    return *m_names;
}

void MovedLinks::readNames() const
{
    QSet<QString> known;
    const auto add = [this, &known](const QString &now) {
        if (known.contains(now))
            return;
        const QString then = m_journey.then(now);
        if (then != now)
            known.insert(now);
        const QString key = FileNames::key(NotePaths::baseName(now)), formerKey = then == now ? key : FileNames::key(NotePaths::baseName(then));
        m_names->byKey.insert(key, {now, then});
        if (formerKey != key)
            m_names->byKey.insert(formerKey, {now, then});
    };
    // The list may not know yet what has moved.
    for (const NoteSummary &note : m_notes)
        add(m_journey.then(note->path) == note->path ? m_journey.now(note->path) : note->path);
    for (const FileMover::Moved &item : m_journey.items()) {
        if (NotePaths::isNote(item.to) && QFileInfo(item.to).isFile())
            add(item.to);
    }
}

/// How far a note is from what a link by name says, once both are back in their places.
NoteNames::Distance MovedLinks::distance(QStringView link, const QString &place, const QString &linkingNote) const
{
    return NoteNames::distance(link, NotePaths::relative(home(place), m_root), folderOf(home(place)) == folderOf(home(linkingNote)));
}

/// What a link by name means is decided as when it is clicked, but with everything in its place that lies in the archive. What lay
/// in the trash and stays there is only meant by links that name its folder, or mean no other note.
std::optional<QString> MovedLinks::noteNamed(QStringView name, const QString &note, When when, Trash trash) const
{
    const QString key = WikiLinks::key(name);
    if (key.isEmpty() || name.contains(u'#'))
        return {};
    const QString folder = SystemFolders::path(m_root, SystemFolders::trash);
    const auto isLast = [&](const Names::Note &found) {
        if (NotePaths::isWithin(note, folder))
            return false; // they may come back together
        const bool hasMoved = found.now != found.then && (when == When::Now || !NotePaths::isWithin(found.then, folder));
        return trash != Trash::InPlace && NotePaths::isWithin(found.now, folder) && (trash == Trash::Last || !hasMoved);
    };
    const auto isAway = [this](const QString &path) { return home(path) != path; };
    std::optional<std::pair<std::tuple<bool, bool, NoteNames::Distance, bool, bool>, QString>> nearest;
    const auto notes = names().byKey.equal_range(key);
    for (auto found = notes.first; found != notes.second; ++found) {
        const bool isBack = home(found->then) == found->now; // then it was meant all the time, too
        const QString &place = when == When::Now || isBack ? found->now : found->then;
        if (FileNames::key(NotePaths::baseName(place)) != key)
            continue;
        const NoteNames::Distance distance = this->distance(name, place, note);
        // Two may belong in one place, one of them trashed before the other was archived.
        const std::tuple order{distance.isElsewhere, isLast(*found), distance, isAway(place) != isAway(note), NotePaths::isWithin(place, folder)};
        const std::pair candidate{order, found->now};
        if (!nearest || candidate < *nearest)
            nearest = candidate;
    }
    return nearest ? std::optional(nearest->second) : std::nullopt;
}

std::optional<QString> MovedLinks::target(Form form, QStringView address, const QString &note, When when) const
{
    if (isPath(form)) {
        const auto path = decoded(form, address);
        return path ? fileAt(path->startsWith(u'/') ? *path : folderOf(note) + u'/' + *path, when) : std::nullopt;
    }
    if (const auto file = fileNamed(address, note, when))
        return file;
    return form == Form::Value ? fileAt(m_root + u'/' + address.toString(), when) : noteNamed(address, note, when);
}

// What a link says to lead there.

/// The place to name: that which something put away will have again, unless both lie there together.
QString MovedLinks::place(const QString &target, const QString &note) const
{
    for (const QString &mirror : m_mirrors) {
        if (!NotePaths::isWithin(target, mirror) || NotePaths::isWithin(note, mirror))
            continue;
        return m_drive.isTaken(home(target)) ? target : home(target);
    }
    return target;
}

QString MovedLinks::path(Form form, QStringView written, const QString &target, const QString &note, bool isUsual) const
{
    QString file = place(target, note);
    if (hasNoteEnding(file) && !NotePaths::isNote(decoded(form, written).value_or(QString())))
        file.chop(3); // as somebody wrote it
    if (written.startsWith(u'/'))
        return encoded(form, written, u'/' + LinkPath::relative(u"/"_s, file));
    // The way to the folder stays as somebody wrote it.
    const QStringView folder = written.first(written.lastIndexOf(u'/') + 1);
    const QString way = decoded(form, folder).value_or(QString());
    if (!isUsual && !folder.isEmpty() && QDir::cleanPath(folderOf(note) + u'/' + way) == folderOf(file))
        return folder.toString() + encoded(form, written, LinkPath::encoded(FileNames::fileName(file)));
    return encoded(form, written, LinkPath::relative(folderOf(note), file));
}

/// For a file that is no note. Such a name can't say "not here": if need be, it becomes a path.
std::optional<QString> MovedLinks::fileName(Form form, QStringView written, const QString &target, const QString &note, bool isUsual) const
{
    const QString file = place(target, note);
    const QStringView wanted = Trim::spacesAndTabs(written);
    const QString folder = wanted.first(wanted.lastIndexOf(u'/') + 1).toString();
    const QString bare = FileNames::fileName(file), way = QDir(folderOf(note)).relativeFilePath(file);
    for (const QString &name : {isUsual ? way : folder + bare, bare, way, NotePaths::relative(file, m_root)}) {
        if (canBeNamed(name) && this->target(form, name, note, When::Now) == target)
            return name;
    }
    return {};
}

/// Nothing where no name leads there; if it `mayBePath`, also where none will any more once all has come back from the trash.
std::optional<QString> MovedLinks::noteName(QStringView written, const QString &target, const QString &fromNote, const QString &note, bool mayBePath) const
{
    const QStringView wanted = Trim::spacesAndTabs(written);
    const QString ending = hasNoteEnding(wanted) && hasNoteEnding(target) ? u".md"_s : QString();
    const QString name = NotePaths::baseName(target);
    if (!WikiLinks::canMean(name))
        return {};
    const QString folder = wanted.first(wanted.lastIndexOf(u'/') + 1).toString();
    QStringList folders = NotePaths::relative(home(target), m_root).split(u'/', Qt::SkipEmptyParts);
    folders.removeLast();
    // As many folders as somebody wrote, if they were right; else as few as it takes.
    const bool wasRight = !folder.isEmpty() && !distance(written, m_journey.then(target), fromNote).isElsewhere;
    QStringList ways;
    if (wasRight && folder.count(u'/') <= folders.size())
        ways.append(folders.last(folder.count(u'/')).join(u'/') + u'/');
    else if (!folder.isEmpty())
        ways.append(folder);
    for (qsizetype depth = 0; depth <= folders.size(); ++depth)
        ways.append(depth == 0 ? QString() : folders.last(depth).join(u'/') + u'/');
    ways.removeIf([](const QString &way) { return !WikiLinks::canMean(way); });
    const auto leads = [&](const QString &way, Trash trash) { return noteNamed(way + name, note, When::Now, trash) == target; };
    // It had better lead there as long as things lie in the trash, and when they have come back.
    for (const QString &way : std::as_const(ways)) {
        if (leads(way, Trash::Last) && leads(way, Trash::InPlace))
            return way + name + ending;
    }
    if (mayBePath)
        return {};
    const auto way = std::ranges::find_if(ways, [&](const QString &way) { return leads(way, Trash::LastUnlessMoved); });
    return way == ways.end() ? std::nullopt : std::optional(*way + name + ending);
}

/// Whether a link leads out of the workspace to a place where nothing has moved. Nobody asks that drive, which may be silent.
bool MovedLinks::leadsElsewhere(Form form, QStringView address, const QString &note) const
{
    const auto path = isPath(form) ? decoded(form, address) : std::nullopt;
    if (!path || !(path->startsWith(u'/') || path->startsWith(".."_L1) || path->contains("/.."_L1)))
        return false; // most lead into the note's own folder
    const QString place = FileNames::key(QDir::cleanPath(path->startsWith(u'/') ? *path : folderOf(note) + u'/' + *path));
    const auto touches = [&place](const QString &item) {
        const QString key = FileNames::key(item);
        return NotePaths::isWithin(place, key) || NotePaths::isWithin(key, place);
    };
    return !NotePaths::isWithin(place, FileNames::key(m_root))
        && std::ranges::none_of(m_journey.items(), [&touches](const FileMover::Moved &item) { return touches(item.from) || touches(item.to); });
}

std::optional<TextReplacement> MovedLinks::edit(const Mention &mention, QStringView text, const QString &fromNote, const QString &toNote,
                                                Follow follow) const
{
    const QStringView address = text.sliced(mention.address.location, mention.address.length);
    // A name may hold a "#" that nobody escaped.
    for (const QStringView written : namesIn(mention.form, address)) {
        if ((written.startsWith(u'/') || folderOf(fromNote) == folderOf(toNote)) && leadsElsewhere(mention.form, written, fromNote))
            return {}; // it says the same from here
        const auto was = target(mention.form, written, fromNote, When::Then);
        if (!was)
            continue;
        const auto is = target(mention.form, written, toNote, When::Now);
        // What the program would write is written so again; other ways stay as long as they lead there.
        const bool isNote = !isPath(mention.form) && NotePaths::isNote(*was);
        const QString before = m_journey.then(*was);
        const bool isUsual = isPath(mention.form) ? written == encoded(mention.form, written, LinkPath::relative(folderOf(fromNote), before))
                                                  : !isNote && written.startsWith(u"../") && written == QDir(folderOf(fromNote)).relativeFilePath(before);
        const bool hasNewName = FileNames::fileName(*was) != FileNames::fileName(before);
        // What lies in the trash may come back, and be nearer from here.
        const auto isOnly = [&](const QString &note, When when) { return noteNamed(written, note, when, Trash::InPlace) == was; };
        const bool willMeanAnother = isNote && isOnly(fromNote, When::Then) && !isOnly(toNote, When::Now);
        const bool hasOldFolder = isNote && written.contains(u'/') && !distance(written, m_journey.then(*was), fromNote).isElsewhere
            && distance(written, home(*was), toNote).isElsewhere;
        if (follow == Follow::DeadLinks ? is.has_value() : is == was && !hasNewName && !hasOldFolder && !isUsual && !willMeanAnother)
            return {};
        const TextRange range{mention.address.location, written.size()};
        if (isPath(mention.form))
            return TextReplacement{range, path(mention.form, written, *was, toNote, isUsual)};
        const bool mayBePath = (isNote ? mention.form == Form::Name : mention.form == Form::Name || mention.form == Form::Embed)
            && mention.address.location >= TitleLine::frontMatterEnd(text);
        const auto name = isNote ? noteName(written, *was, fromNote, toNote, mayBePath) : fileName(mention.form, written, *was, toNote, isUsual);
        if (name)
            return TextReplacement{range, *name};
        if (!mayBePath)
            return {};
        const QStringView whole = text.sliced(mention.range.location, mention.range.length);
        return TextReplacement{mention.range, markdownLink(whole, LinkPath::relative(folderOf(toNote), place(*was, toNote)))};
    }
    return {};
}

std::optional<QString> MovedLinks::followed(const QString &text, const QString &note, Follow follow) const
{
    const QString before = m_journey.then(note);
    QList<TextReplacement> edits;
    if (!isForeign(note))
        edits = m_formerTexts && follow == Follow::AllLinks ? undoableEdits(text, before, note) : this->edits(text, before, note, follow);
    const auto moved = LinkEdits::apply(edits, text);
    const auto titled = before == note ? std::nullopt : m_title.in(moved.value_or(text), NotePaths::baseName(before));
    return titled ? titled : moved;
}

MovedLinks::Remembered MovedLinks::remembered(const QString &text, const QString &note, Follow follow) const
{
    MovedLinks links = *this;
    links.m_drive = m_drive.silent();
    const auto followed = links.followed(text, note, follow);
    return {!links.m_drive.hasMissed(), followed};
}

bool MovedLinks::isForeign(const QString &note) const
{
    return m_drive.get(m_found->foreign, note, [&] { return QFileInfo(note).isSymLink() && !PathCheck::isInside(note, m_root); });
}

bool MovedLinks::leave(const QString &text, const QString &note) const
{
    return isForeign(note) && brought(text, m_journey.then(note), note);
}

QStringList MovedLinks::files(const QString &text, const QString &note) const
{
    QStringList files;
    for (const Mention &mention : Mentions::all(text)) {
        for (const QStringView written : namesIn(mention.form, QStringView(text).sliced(mention.address.location, mention.address.length))) {
            if (leadsElsewhere(mention.form, written, note))
                continue;
            if (const auto file = target(mention.form, written, note, When::Now); file && QFileInfo(*file).isFile() && !NotePaths::isNote(*file))
                files.append(*file);
        }
    }
    return files;
}

std::optional<QString> MovedLinks::brought(const QString &text, const QString &fromNote, const QString &toNote, Follow follow) const
{
    return LinkEdits::apply(edits(text, fromNote, toNote, follow), text);
}

QStringList MovedLinks::broughtAtOnce(const QString &root, const QList<NoteSummary> &notes, const QStringList &texts, const QString &fromNote,
                                      const QString &toNote)
{
    const auto bring = [texts](const MovedLinks &links, const QString &from, const QString &to) {
        QStringList brought;
        for (const QString &text : texts)
            brought.append(links.brought(text, from, to).value_or(text));
        return brought;
    };
    const auto brought = std::make_shared<QStringList>();
    const auto bringExactly = [=] { return bring(MovedLinks(root, {}, notes), fromNote, toNote); };
    if (askDrive(bringExactly, qApp, [brought](const QStringList &texts) { *brought = texts; }).isThere(100ms))
        return *brought;
    const MovedLinks links(root, {}, notes, {}, {}, DriveMemory::trusting());
    return bring(links, links.home(fromNote), links.home(toNote));
}

QList<TextReplacement> MovedLinks::edits(const QString &text, const QString &fromNote, const QString &toNote, Follow follow) const
{
    QList<TextReplacement> edits;
    for (const Mention &mention : Mentions::outsideCode(text)) {
        if (const auto edit = this->edit(mention, text, fromNote, toNote, follow); edit && edit->text != text.sliced(edit->range.location, edit->range.length))
            edits.append(*edit);
    }
    return edits;
}

QList<TextReplacement> MovedLinks::undoableEdits(const QString &text, const QString &fromNote, const QString &toNote) const
{
    const auto back = m_formerTexts->editsBack(fromNote, text);
    const QList<TextReplacement> edits = back ? *back : this->edits(text, fromNote, toNote, Follow::AllLinks);
    if (!m_drive.hasMissed())
        m_formerTexts->remember(toNote, text, edits);
    return edits;
}
