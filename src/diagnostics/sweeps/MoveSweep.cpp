/*
 * Renames, moves, puts away, restores and undoes at random in a copy of a folder of notes, and
 * checks after each step that no note is lost, no other text has changed and links still lead to
 * the same files. Each file and folder gets a number as an extended attribute before the workspace
 * opens, so that it is recognised under any path. `run` picks the acts; `check` waits for the
 * workspace, reads the folder again through `see` and holds each note against m_expected, which
 * `compare` then brings up to date. The seed decides all random choices.
 */
#include "base/FileNames.h"
#include "base/FolderCopy.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/FileNamer.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/Mentions.h"
#include "core/markdown/WikiLinks.h"
#include "core/notes/EmbeddedFile.h"
#include "core/notes/LinkedFile.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NoteMover.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/NoteNames.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/MemoryEditor.h"
#include "diagnostics/WaitFor.h"
#include "diagnostics/sweeps/Sweeps.h"
#include "tools/PrintLine.h"

#include <QDirIterator>
#include <QRandomGenerator>
#include <QTemporaryDir>

#include <algorithm>
#include <sys/xattr.h>

using namespace Qt::StringLiterals;
using Form = Mention::Form;

namespace {

/// Everything in the folder carries a number, by which it is known wherever it goes.
constexpr char numberName[] = "user.vantu.sweep";

// Adds the attribute or replaces it. On Linux, attributes of ordinary files set by ordinary users
// have to be named "user.". Without numbers nothing could be followed, so a failure ends the
// program.
void giveNumber(const QString &path, int number)
{
    const QByteArray value = QByteArray::number(number);
    if (::setxattr(QFile::encodeName(path).constData(), numberName, value.constData(), size_t(value.size()), 0) != 0)
        qFatal("The temporary folder keeps no attributes of files: %s", qPrintable(path));
}

// Gives 0 when there is no attribute or no such file, an empty path included; real numbers start
// at 1. One byte less than the array is read, so the value stays terminated.
int numberOf(const QString &path)
{
    char value[16] = {};
    return ::getxattr(QFile::encodeName(path).constData(), numberName, value, sizeof value - 1) > 0 ? QByteArray(value).toInt() : 0;
}

struct Link {
    Form form;
    QString address;
    TextRange whole, part;
    int opened; ///< by a click; 0 for nothing
    // `read` sets only the members up to `opened`, so a link that was just read has the same
    // target. `compare` lets the two differ while something is put away.
    int target = opened; ///< the same once everything is in its place again
    int other = 0; ///< a note of the same name that it may go over to then
};

struct Note {
    QString text;
    QList<Link> links;
    /// All but the addresses; of links that are written in another way now, all but the whole.
    QString rest(const Note &other, bool hasOtherTitle) const
    {
        // Goes from the last link to the first, so that the ranges of those still to come stay
        // right. Both notes must have the same number of links, which `compare` makes sure of.
        QString rest = text;
        for (qsizetype i = links.size() - 1; i >= 0; --i) {
            const TextRange range = links[i].form == other.links[i].form ? links[i].part : links[i].whole;
            rest.remove(range.location, range.length);
        }
        // The title is looked for after the addresses are gone, so its range fits the shortened
        // text.
        const auto title = hasOtherTitle ? FileNamer::shownTitle(rest) : std::nullopt;
        return title ? rest.remove(title->range.location, title->range.length) : rest;
    }
};

/// Says yes to everything.
class Agreeing : public NoQuestions {
public:
    int ask(const Question &) override { return 0; }
    // Answers before it returns, so an act doesn't stay waiting for a choice.
    void ask(const Question &, std::function<void(int)> then) override { then(0); }
};

class MoveSweep {
public:
    MoveSweep(const QString &folder, uint seed)
        : m_root(m_home.filePath(u"notes"_s))
        , m_random(seed)
    {
        // All acts happen in this copy inside the temporary folder, and the folder that was passed
        // in is only read.
        if (!FolderCopy::copy(folder, m_root))
            qFatal("The folder can't be copied.");
        m_workspace.openNotes().editorFactory = MemoryEditor::factory(m_editor);
    }

    int run()
    {
        // Comes before the workspace opens, so what is made from then on has no number and `see`
        // leaves it out.
        look([this](const QString &path) { giveNumber(path, ++m_count); });
        m_workspace.openFolder(m_root);
        finish();
        see();
        m_expected = m_notes;
        int links = 0;
        for (const Note &note : std::as_const(m_notes))
            links += int(note.links.size());
        printLine(u"メモ %1 件・リンク %2 個"_s.arg(m_notes.size()).arg(links));

        QList<std::pair<int, Act>> acts;
        // Every tenth item gets each of the four acts once. With 35 items and a start at 4, these
        // are 4, 14, 24 and 34, which makes 16 acts, shuffled afterwards.
        for (int number = 1 + int(m_random.bounded(10)); number <= m_count; number += 10) {
            for (const Act act : {&MoveSweep::rename, &MoveSweep::move, &MoveSweep::putAway, &MoveSweep::restore})
                acts.append({number, act});
        }
        std::shuffle(acts.begin(), acts.end(), m_random);
        for (const auto &[number, act] : std::as_const(acts)) {
            // The path is looked up only now, since earlier acts may have moved the item.
            const QString path = m_paths.value(number);
            if (path.isEmpty() || path == m_root)
                continue;
            // About a third of the notes are open when something happens to them, so that both
            // open and closed notes are covered.
            if (m_random.bounded(3) == 0 && NotePaths::isNote(path))
                m_workspace.openNotes().open(path);
            const QMap<int, QString> paths = m_paths;
            const QMap<int, Note> before = m_expected;
            (this->*act)(path);
            check();
            // Only an act that changed a path is undone. After one that did nothing, undoing would
            // reach back to an earlier act, and `before` wouldn't be what to expect.
            if (m_workspace.undoManager().canUndo() && m_random.bounded(3) == 0 && m_paths != paths) {
                m_did = u"取り消す: "_s + m_did;
                m_workspace.undoManager().undo();
                m_expected = before;
                m_isUndone = true;
                check();
            }
        }
        // At the end whatever is still put away comes back, because `compare` puts off judging a
        // link while its note or its target is away. An item that came back along with its folder
        // is skipped, as `check` has refreshed the paths.
        for (int number = 1; number <= m_count; ++number) {
            if (!isPutAway(m_paths.value(number)))
                continue;
            restore(m_paths.value(number));
            check();
        }
        printLine(u"%1 回動かして、合わなかった所 %2 件"_s.arg(m_steps).arg(m_faults));
        return m_faults;
    }

private:
    using Act = void (MoveSweep::*)(const QString &path);

    bool isPutAway(const QString &path) const { return SystemFolders::isPutAway(path, m_root); }
    QString shown(int number) const { return NotePaths::relative(m_paths.value(number), m_root); }
    // The list must not be empty. The result refers into it, so one taken from a temporary list
    // has to be used within the same expression, as in `rename`.
    template <typename Value> const Value &any(const QList<Value> &values) { return values[m_random.bounded(int(values.size()))]; }

    // What people do.

    void rename(const QString &path)
    {
        const QString old = QFileInfo(path).isDir() ? FileNames::fileName(path) : NotePaths::baseName(path);
        // Some get the name of another one, or one that sticks change.
        const QStringList names{old + u" 改"_s, u"("_s + old + u") 100% & more"_s, u"C# "_s + old, NotePaths::baseName(any(m_paths.values())),
                                old.isUpper() ? old.toLower() : old.toUpper(), u"\""_s + old + u"\"?"_s, old + u" Inc."_s};
        const QString name = any(names);
        m_did = u"%1 の名前を %2 に"_s.arg(NotePaths::relative(path, m_root), name);
        // Read before the renaming, after which nothing is left at this path. It lets `compare`
        // overlook the title of this one note until the end of the next check.
        m_renamed = numberOf(path);
        m_workspace.files().rename(path, name);
    }
    void move(const QString &path)
    {
        // The folder that is moved, those inside it and the one it already stands in can be drawn
        // too; the checks are the same for them.
        QStringList folders{m_root};
        for (const QString &folder : std::as_const(m_paths)) {
            if (QFileInfo(folder).isDir() && !isPutAway(folder))
                folders.append(folder);
        }
        const QString folder = any(folders);
        m_did = u"%1 を %2 へ"_s.arg(NotePaths::relative(path, m_root), NotePaths::relative(folder, m_root));
        m_workspace.files().move({path}, folder);
    }
    void putAway(const QString &path)
    {
        // Half of the time the item is archived, even if it is put away already. Only what is
        // still in its place goes to the trash.
        const bool isArchived = m_random.bounded(2);
        m_did = (isArchived ? u"アーカイブ: "_s : u"削除: "_s) + NotePaths::relative(path, m_root);
        if (isArchived)
            m_workspace.files().archive({path});
        else if (!isPutAway(path))
            m_workspace.files().trash(path);
    }
    void restore(const QString &path)
    {
        // Most items are in their place when their turn comes. Then nothing happens, and m_did
        // still names the act before.
        if (!isPutAway(path))
            return;
        m_did = u"戻す: "_s + NotePaths::relative(path, m_root);
        m_workspace.files().restore({path});
    }

    // What has to hold then.

    void finish()
    {
        for (int i = 0; i < 2; ++i) { // a title may rename its file afterwards
            m_workspace.files().finish();
            m_workspace.openNotes().links().finish();
            m_workspace.openNotes().finishWork();
            QCoreApplication::processEvents();
        }
        QSet<QString> notes;
        look([&notes](const QString &path) {
            if (NotePaths::isNote(path))
                notes.insert(path);
        });
        // The list in the workspace may lag behind the disk, so this waits until both hold the
        // same notes. Equal numbers and each known path being found on disk together mean that
        // none is missing or left over.
        const auto isKnown = [&] {
            const auto &known = m_workspace.library().notes();
            return known.size() == notes.size() && std::ranges::all_of(known, [&](const NoteSummary &note) { return notes.contains(note->path); });
        };
        if (!waitFor(isKnown))
            printLine(u"NG   %1: 一覧が合わない"_s.arg(m_did));
    }

    // The parameter `see` is the callback, not the method of that name. Paths are gathered in full
    // before the first call.
    void look(const std::function<void(const QString &path)> &see) const
    {
        QStringList paths;
        for (QDirIterator items(m_root, QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDirIterator::Subdirectories); items.hasNext();) {
            if (const QString path = items.next(); !path.contains(u"/.vantu"_s))
                paths.append(path);
        }
        paths.sort(); // so that a seed means the same again
        std::ranges::for_each(paths, see);
    }

    void see()
    {
        // The paths of the last check are kept, as `mayGoOver` has to know what has moved since.
        m_formerPaths = std::exchange(m_paths, {});
        m_notes.clear();
        m_named.clear();
        QHash<int, QString> texts;
        look([&](const QString &path) {
            const int number = numberOf(path);
            if (number == 0)
                return; // a folder that was made meanwhile
            m_paths.insert(number, path);
            const auto note = NotePaths::isNote(path) && QFileInfo(path).isFile() ? NoteFile::read(path) : std::nullopt;
            if (!note)
                return;
            texts.insert(number, note->text);
            m_named[FileNames::key(NotePaths::baseName(path))].append(NoteSummary::make(path, {}, {}, {}, m_root));
        });
        // Links are read only after the walk through the folder. `leadsTo` looks names up in
        // m_named, and a link to a note that comes later in the order would seem to lead nowhere
        // before that is complete.
        for (auto text = texts.begin(); text != texts.end(); ++text)
            m_notes.insert(text.key(), read(*text, m_paths.value(text.key())));
    }

    Note read(const QString &text, const QString &path) const
    {
        Note note{text, {}};
        for (const Mention &mention : Mentions::outsideCode(text)) {
            const QString address = text.sliced(mention.address.location, mention.address.length);
            // A link that leads nowhere, or to something without a number, gets 0. The address is
            // kept as text besides its range, since `compare` needs it after the note has changed.
            note.links.append({mention.form, address, mention.range, mention.address, numberOf(leadsTo(mention.form, address, path).value_or(QString()))});
        }
        return note;
    }

    std::optional<QString> leadsTo(Form form, QString address, const QString &note) const
    {
        const QString folder = FileNames::folderOf(note);
        // A bare heading, such as "#Week", is in the note itself.
        if (address.startsWith(u'#'))
            return note;
        if (form == Form::Name || form == Form::Embed || form == Form::Value) {
            if (isCollectedMedia(address) || form == Form::Value)
                return EmbeddedFile::find(address, folder);
            // Only the part before the heading names the note: "Plan#Week" is looked up as "Plan".
            // Of several notes with that name, the choice also depends on the one the link stands
            // in.
            const QString name = address.section(u'#', 0, 0);
            const NoteSummary *const target = NoteNames::target(name, m_named.value(WikiLinks::key(name)), note);
            return target ? std::optional((*target)->path) : std::nullopt;
        }
        // An address with a scheme, such as a web page, belongs to no file here and counts as
        // leading nowhere.
        if (LinkPath::hasScheme(address))
            return {};
        // In an attribute an ampersand is written as an entity: "a&amp;b.png" means the file
        // "a&b.png".
        if (form == Form::Attribute)
            address.replace(u"&amp;"_s, u"&"_s);
        return LinkedFile::find(address, folder);
    }

    void fault(int number, const QString &what)
    {
        ++m_faults;
        printLine(u"NG   %1: %2: %3"_s.arg(m_did, shown(number), what));
    }

    void check()
    {
        finish();
        see();
        ++m_steps;
        for (int number = 1; number <= m_count; ++number) {
            if (!m_paths.contains(number) && m_expected.contains(number))
                fault(number, u"なくなった"_s);
        }
        for (auto note = m_notes.begin(); note != m_notes.end(); ++note)
            compare(note.key(), *note);
        // Both hold for one check only. Left set, they would loosen or tighten the comparison
        // after the next act.
        m_renamed = 0;
        m_isUndone = false;
    }

    /// A note in the trash gives way to others of its name: once any of them moves, or the note with the link, that may stay with the
    /// one that it opens meanwhile. And two may belong in one place.
    bool mayGoOver(int number, const Link &before, const Link &now) const
    {
        const QString target = m_paths.value(before.target);
        // Exceptions are made only for a link that opens something while its real target is put
        // away.
        if (now.opened == 0 || !isPutAway(target))
            return false;
        // What the link opens now stands in the very place that the target's path is mirrored to.
        if (NoteMover::mirrored(target, m_root, m_root, SystemFolders::mirrors(m_root).both()) == m_paths.value(now.opened))
            return true;
        const auto hasMoved = [this](int item) { return m_paths.value(item) != m_formerPaths.value(item); };
        const bool isInTrash = NotePaths::isWithin(target, SystemFolders::path(m_root, SystemFolders::trash));
        return isInTrash && now.opened == before.opened && (hasMoved(number) || hasMoved(now.opened) || hasMoved(before.target));
    }

    void compare(int number, const Note &note)
    {
        Note &expected = m_expected[number];
        const bool hasOtherTitle = number == m_renamed;
        const bool hasSameLinks = note.links.size() == expected.links.size();
        // After undoing, texts must match to the letter. Otherwise the addresses are left out, and
        // the title too if the note was renamed. A different number of links gives two null
        // strings, which would be equal, so `isNull` is asked as well.
        const QString now = m_isUndone ? note.text : hasSameLinks ? note.rest(expected, hasOtherTitle) : QString();
        const QString before = m_isUndone ? expected.text : hasSameLinks ? expected.rest(note, hasOtherTitle) : QString();
        if (now != before || now.isNull()) {
            const qsizetype at = std::ranges::mismatch(now, before).in1 - now.begin();
            fault(number, u"変わるはずのない文字が変わった: 「%1」→「%2」"_s.arg(before.mid(at, 20), now.mid(at, 20)));
            // The note as it is becomes the new measure, links included, so that one fault isn't
            // told again after each later step.
            expected = note;
            return;
        }
        for (qsizetype i = 0; i < note.links.size(); ++i) {
            const Link &now = note.links[i];
            Link &before = expected.links[i];
            // Once a link may go over to another note, that note stays allowed until a later one
            // replaces it.
            const int other = mayGoOver(number, before, now) ? now.opened : before.other;
            const bool isAway = isPutAway(m_paths.value(number)) || isPutAway(m_paths.value(before.target));
            // While the note or the target is away, the old target stays owed. If a link leads to
            // 7 and 7 is archived, it may open nothing and still keeps 7. Once 7 is back, opening
            // 9 is a fault, unless 9 was noted as `other`.
            const int target = isAway ? before.target : now.target;
            // A link that led nowhere has to keep its address unchanged. It may come to open
            // something, and if its note is in place it is held to that from then on.
            if (before.target == 0 ? now.address != before.address : target != before.target && target != other)
                fault(number, u"「%1」は「%2」を指していたが、「%3」は「%4」を指す"_s.arg(before.address, shown(before.target), now.address, shown(now.target)));
            before = now;
            before.target = target;
            before.other = other;
        }
        expected.text = note.text;
    }

    // Declared first and so destroyed last: the temporary folder is removed only after the
    // workspace that uses it is gone. m_root is built from it, and m_user has to exist before
    // m_workspace.
    const QTemporaryDir m_home;
    const QString m_root;
    QRandomGenerator m_random;
    Agreeing m_user;
    Workspace m_workspace{m_user};
    MemoryEditor *m_editor = nullptr;
    int m_count = 0;
    QMap<int, QString> m_paths, m_formerPaths;
    QMap<int, Note> m_notes;
    QMap<int, Note> m_expected;
    QHash<QString, QList<NoteSummary>> m_named;
    QString m_did;
    int m_renamed = 0; ///< the note whose title may have changed
    bool m_isUndone = false; ///< then every note says exactly what it said before
    int m_steps = 0;
    int m_faults = 0;
};

} // namespace

int Sweeps::move(const QString &folder, uint seed) { return MoveSweep(QDir(folder).absolutePath(), seed).run(); }
