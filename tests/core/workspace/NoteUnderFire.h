#pragma once

#include "base/AppFolders.h"
#include "base/FileDates.h"
#include "base/TemporaryItem.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/NoteRewrite.h"
#include "tests/base/ChildProcess.h"
#include "tests/base/SystemCalls.h"
#include "tests/core/session/MemoryEditor.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QDirIterator>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QThread>

#include <array>
#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <mutex>
#include <random>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

/// One note, a user who types into it, and everything else that happens to files meanwhile, in random order.
///
/// Whoever writes adds a word of his own. Each word must stay on the disk or in the editor, unless somebody replaced the
/// very text that held it, or it was typed after the last save before a crash. That holds while nobody answers the question
/// of a conflict, too.
class NoteUnderFire {
public:
    explicit NoteUnderFire(quint64 seed) : m_random(seed), m_home(place())
    {
        std::signal(SIGXFSZ, SIG_IGN);
        static const QTemporaryDir state(place()); // of this process alone: others may run the same test
        [[maybe_unused]] static const bool isReady = [] { // once: threads may outlast a run
            qputenv("XDG_STATE_HOME", QFile::encodeName(state.path()));
            SystemCalls::before = beforeSystemCall;
            SystemCalls::elsewhere = QFile::encodeName(AppFolders::state()).toStdString();
            return true;
        }();
        QDir(AppFolders::state()).removeRecursively(); // what other runs have left
        m_isRacing = chance(4);
        QDir().mkpath(folder());
        m_file = folder() + u"/メモ.md"_s;
        writeFromOutside(u"[[0]] "_s + newWord());
        open();
    }
    ~NoteUnderFire() { setDiskFull(false); }

    /// What was lost; empty when all is well.
    QString run(int steps)
    {
        QString lost;
        for (int step = 0; step < steps && lost.isEmpty(); ++step) {
            act();
            lost = check();
        }
        if (lost.isEmpty())
            lost = settle();
        limitFiles(false); // a report is written into a file, too
        return lost;
    }
    QString history() const { return m_history.join(u'\n'); }

private:
    using Words = QSet<QString>;

    static QString place()
    {
        // In memory, where it can be had: a real disk takes its time for every save.
        return (QFileInfo(u"/dev/shm"_s).isWritable() ? u"/dev/shm"_s : QDir::tempPath()) + u"/vantu-XXXXXX"_s;
    }
    QString folder() const { return m_home.path() + u"/notes/folder"_s; }
    bool chance(int outOf) { return m_random() % quint64(outOf) == 0; }
    void note(const QString &what) { m_history.append(what); }

    QString newWord()
    {
        const QString word = u"<%1>"_s.arg(++m_lastWord);
        m_wanted.insert(word);
        return word;
    }
    static Words words(const QString &text)
    {
        static const QRegularExpression word(u"<\\d+>"_s); // whole ones: the file may be in the middle of being written over
        Words words;
        for (const QRegularExpressionMatch &match : word.globalMatch(text))
            words.insert(match.captured());
        return words;
    }
    static QString read(const QString &file)
    {
        QFile opened(file);
        return opened.open(QIODevice::ReadOnly) ? QString::fromUtf8(opened.readAll()) : QString();
    }
    QString editorText() const { return m_session ? m_editor->displayedText() + m_editor->pendingCell : QString(); }

    void act()
    {
        switch (m_random() % 29) {
        case 0: case 1: case 2: case 3: return type();
        case 4: return cut();
        case 5: return compose();
        case 6: case 7: case 8: case 9: return save();
        case 10: return finish();
        case 11: case 12: return changeFromOutside();
        case 13: return touch();
        case 14: return moveFromOutside();
        case 15: return moveByWorkspace();
        case 16: return chance(2) ? removeFromOutside() : loseFolder();
        case 17: return setDiskFull(!m_isFull);
        case 18: return chance(2) ? crash() : close();
        case 19: case 20: return look();
        case 21: case 22: return decide();
        case 23: return setDiskFull(false);
        case 24: return link();
        case 25: return putAway();
        case 26: return deleteCopy();
        case 27: case 28: return followLink();
        }
    }

    // The user.
    void open()
    {
        if (m_session)
            return;
        if (QFileInfo::exists(m_file)) {
            auto opened = DocumentSession::open(m_file, chance(2), MemoryEditor::factory(m_editor));
            if (!opened)
                return;
            note(u"open"_s);
            m_session = *std::move(opened);
            m_promised = words(editorText());
        } else if (chance(2)) {
            note(u"a new note"_s);
            m_session = DocumentSession::create(m_file, u"[[0]] "_s + newWord(), MemoryEditor::factory(m_editor));
            m_promised.clear();
            QObject::connect(m_session.get(), &DocumentSession::created, [this] { m_file = m_session->file(); });
            m_session->setNew(); // else nobody has written it
        } else {
            return;
        }
        QObject::connect(m_session.get(), &DocumentSession::saved, [this] {
            if (!m_session->isDirty())
                m_promised = words(m_editor->committedMarkdownText());
        });
        if (chance(2)) {
            m_session->setSearch({m_home.path() + u"/notes"_s, [session = m_session.get()](const QString &file) {
                session->follow(file);
                return true;
            }});
        }
    }
    void type()
    {
        open();
        if (!m_session)
            return;
        if (chance(4))
            m_editor->pendingCell += u'|' + newWord();
        else
            m_editor->typeAtEnd(u' ' + newWord());
        note(u"type -> "_s + editorText());
    }
    void cut()
    {
        if (!m_session)
            return;
        const QString text = m_editor->committedMarkdownText();
        const QString rest = text.first(text.lastIndexOf(u'<') < 0 ? text.size() : text.lastIndexOf(u'<'));
        m_wanted -= words(text) - words(rest);
        m_editor->setText(rest);
        note(u"cut -> "_s + rest);
    }
    void compose()
    {
        if (!m_session)
            return;
        if (m_editor->composition.isEmpty())
            m_editor->composition = newWord();
        else
            m_editor->typeAtEnd(std::exchange(m_editor->composition, {}));
        note(u"compose -> "_s + editorText());
    }
    void save()
    {
        if (!m_session)
            return;
        note(u"save"_s);
        if (m_isRacing) {
            m_session->saveNow();
            return;
        }
        Words saved;
        underFire([&] {
            std::unique_lock typing(m_turn); // the save has begun, and waits
            m_session->saveNow();
            saved = words(m_editor->committedMarkdownText());
            if (chance(4))
                type();
            typing.unlock();
            m_session->finishWork();
        });
        if (!m_isFull && m_session->conflict())
            m_promised = saved; // kept elsewhere
    }
    void finish()
    {
        QCoreApplication::processEvents();
        if (m_session)
            m_session->finishWork();
    }
    void decide()
    {
        if (!m_session || !m_session->conflict())
            return;
        const Words there = words(read(m_session->file()));
        const Words here = words(editorText());
        const bool takesDisk = chance(2);
        note(takesDisk ? u"take the file's text"_s : u"overwrite"_s);
        if (takesDisk) {
            if (!QFileInfo::exists(m_session->file()))
                return;
            m_wanted -= here - there;
            m_session->resolveConflictUsingDisk();
            m_session->finishWork();
        } else {
            const auto theirs = m_session->theirs(); // no other version may go
            m_wanted -= words(QString::fromUtf8(theirs.value_or(QByteArray()))) - words(m_editor->committedMarkdownText());
            m_session->overwrite(theirs);
            if (!m_isRacing)
                m_session->finishWork();
        }
        m_file = m_session->file();
    }
    void close()
    {
        if (!m_session)
            return;
        if (!m_editor->composition.isEmpty())
            m_editor->typeAtEnd(std::exchange(m_editor->composition, {}));
        bool isSafe = false;
        underFire([&] { isSafe = m_session->isPutAway() ? m_session->preserveUnsaved() : m_session->saveOrPreserve(); });
        note(u"close: %1"_s.arg(isSafe));
        if (isSafe)
            m_session.reset();
    }

    /// He throws away the copy that a conflict has left, but not what he still has before him.
    void deleteCopy()
    {
        QDirIterator copies(m_home.path(), {u"*（この*.md"_s}, QDir::Files, QDirIterator::Subdirectories);
        if (!copies.hasNext())
            return;
        const QString copy = copies.next();
        m_wanted -= words(read(copy)) - words(editorText());
        QFile::remove(copy);
        note(u"a copy is deleted"_s);
    }

    // The program.
    /// Another folder is about to open.
    void putAway()
    {
        if (!m_session)
            return;
        note(u"put away"_s);
        underFire([&] {
            m_session->putAway([] {});
            if (!m_isRacing)
                m_session->finishWork();
        });
    }
    /// Another note got a new name.
    void followLink()
    {
        if (!m_session)
            return;
        const auto change = [name = u"[[%1]]"_s.arg(++m_lastName)](const QString &text) {
            static const QRegularExpression link(u"\\[\\[\\d+\\]\\]"_s);
            return text.contains(link) ? std::optional(QString(text).replace(link, name)) : std::nullopt;
        };
        note(u"the link follows"_s);
        if (!m_session->hasUnsavedProblem()) {
            NoteRewrite::openNote(*m_session, change, {}, [] {});
        } else {
            const auto inFile = [file = m_session->file(), change] {
                const auto written = NoteRewrite::closedNote(file, [&change](const QString &text, bool) { return change(text); });
                return written ? *written : std::nullopt;
            };
            m_session->work(inFile, [session = m_session.get(), change](const std::optional<NoteRewrite::Written> &written) {
                if (!written || !NoteRewrite::takeIn(*session, *written, change))
                    session->changeUnsaved(change);
                session->saveNow();
            });
        }
        if (!m_isRacing)
            m_session->finishWork();
    }
    void look()
    {
        if (!m_session)
            return;
        note(u"look"_s);
        underFire([&] {
            QCoreApplication::processEvents();
            m_session->reloadIfChangedOnDisk();
            if (!m_isRacing)
                m_session->finishWork();
        });
    }
    void moveByWorkspace()
    {
        if (!m_session)
            return;
        m_session->finishWork();
        if (m_session->file() != m_file || !QFileInfo::exists(m_file))
            return;
        const QString to = freeFile();
        note(u"the program moves the note to "_s + to);
        QFile::rename(m_file, to);
        m_file = to;
        m_session->didMove(to);
    }
    void crash()
    {
        if (!m_session)
            return;
        note(u"crash"_s);
        if (m_isRacing)
            m_session->saveNow();
        else
            killInTheMiddleOfASave();
        const Words typed = words(editorText());
        m_session.reset(); // a save that is under way may still take its text back
        m_wanted -= typed - m_promised - wordsOnDisk();
        startAnew();
    }
    /// The next start is another process, which brings no copy of this one up to date.
    void startAnew()
    {
        for (const QString &folder : folders())
            TemporaryItem::removeLeftovers(folder);
        const QDir state(AppFolders::state());
        for (const QString &copy : state.entryList({u"*-*"_s}, QDir::Files))
            QFile::rename(state.filePath(copy), state.filePath(u"left %1"_s.arg(++m_lastName)));
    }

    QStringList folders() const
    {
        QStringList found;
        QDirIterator all(m_home.path(), QDir::Dirs | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
        while (all.hasNext())
            found.append(all.next());
        return found;
    }

    /// Another process begins the save that the session would begin, and doesn't live to end it.
    void killInTheMiddleOfASave()
    {
        const NoteSave save{.file = m_session->file(),
                            .text = m_editor->committedMarkdownText(),
                            .knownTexts = {m_session->known().text}};
        const pid_t process = ChildProcess::start([&save] { save.run(); });
        ::usleep(useconds_t(m_random() % 500));
        ::kill(process, SIGKILL);
        ::waitpid(process, nullptr, 0);
    }

    // Others.
    /// While the session works, others act between its system calls, and its drive may fail.
    void underFire(const std::function<void()> &work)
    {
        m_isFailing = chance(6);
        if (m_isFailing)
            failOtherwise();
        if (!m_isRacing) {
            m_callsBetween = chance(2) ? 4 : 12;
            underFireNow = this;
        }
        work();
        underFireNow = nullptr;
        m_isFailing = false;
        SystemCalls::failing = SystemCalls::Nothing;
        SystemCalls::error = EIO;
        SystemCalls::obeys = false;
    }
    /// For a moment it may be well again, too.
    void failOtherwise()
    {
        SystemCalls::error = std::array{EIO, EROFS, ENODEV, ESTALE}[m_random() % 4];
        SystemCalls::obeys = chance(2);
        SystemCalls::failing = std::array{SystemCalls::Nothing, SystemCalls::Renames, SystemCalls::Names, SystemCalls::Everything}[m_random() % 4];
        note(u"the drive: %1 %2%3"_s.arg(SystemCalls::failing.load()).arg(SystemCalls::error.load()).arg(SystemCalls::obeys ? u", and obeys"_s : QString()));
    }
    /// Only in the threads for which `underFire` waits: others would go on after it.
    static void beforeSystemCall()
    {
        NoteUnderFire *const note = underFireNow;
        const QThread *const thread = QThread::currentThread();
        if (note && (thread == note->m_thread || thread->objectName() == "Vantu.save"_L1))
            note->strike();
    }
    void strike()
    {
        const std::lock_guard turn(m_turn);
        const auto failing = SystemCalls::failing.exchange(SystemCalls::Nothing); // others have had no error yet
        if (chance(m_callsBetween))
            actFromOutside();
        if (chance(12) && m_lostByKill.isEmpty())
            m_lostByKill = lostByKill();
        SystemCalls::failing = failing;
        if (m_isFailing && chance(6))
            failOtherwise();
    }
    void actFromOutside()
    {
        note(u"meanwhile:"_s);
        switch (m_random() % 8) {
        case 0: case 1: case 2: return changeFromOutside();
        case 3: return touch();
        case 4: return moveFromOutside();
        case 5: return chance(2) ? removeFromOutside() : loseFolder();
        case 6: return link();
        case 7: return chance(4) ? limitFiles(true) : void();
        }
    }

    QString freeFile() { return m_home.path() + u"/notes/%1メモ %2.md"_s.arg(chance(2) ? u"folder/"_s : QString()).arg(++m_lastName); }

    /// Replaces the file with a text, and forgets the words that only the replaced one had: as a sync program does it, which
    /// brings a version that was made from that one.
    void writeFromOutside(const QString &text)
    {
        const QString made = m_home.path() + u"/made"_s;
        QFile file(made);
        if (!file.open(QIODevice::WriteOnly))
            return;
        file.write(text.toUtf8());
        file.close();
        FileDates::setModified(made, dateFromOutside());
        const QByteArray from = QFile::encodeName(made);
        const QByteArray to = QFile::encodeName(m_file);
        // A save may make the file, or take its place, at any moment.
        for (;;) {
            if (::renameat2(AT_FDCWD, from.constData(), AT_FDCWD, to.constData(), RENAME_EXCHANGE) == 0) {
                m_wanted -= words(read(made)) - words(text);
                QFile::remove(made);
                break;
            }
            if (::renameat2(AT_FDCWD, from.constData(), AT_FDCWD, to.constData(), RENAME_NOREPLACE) == 0)
                break;
        }
        note(u"from outside -> "_s + text);
    }
    void changeFromOutside()
    {
        if (m_isFull || !QFileInfo::exists(QFileInfo(m_file).path()))
            return;
        const QString text = chance(2) ? read(m_file) : m_oldVersion;
        m_oldVersion = read(m_file);
        const QString word = newWord();
        const qsizetype last = text.lastIndexOf(u'<');
        // Often as long as before: then the size doesn't tell either.
        const QString changed = last >= 0 && chance(3) ? text.first(last) + word : text + u'\n' + word;
        if (m_isRacing || chance(2))
            writeFromOutside(changed);
        else
            writeInPlace(changed);
    }
    /// Dates of their own, none but the old one, and whole seconds.
    FileTime dateFromOutside()
    {
        const FileTime own{m_tick += 1'000'000'000};
        const FileTime old = FileDates::modified(m_file).value_or(own);
        constexpr qint64 second = 1'000'000'000;
        switch (m_random() % 3) {
        case 0: return own;
        case 1: return old;
        default: return {old.nanoseconds / second * second};
        }
    }
    void writeInPlace(const QString &text)
    {
        const FileTime date = dateFromOutside();
        m_wanted -= words(read(m_file)) - words(text);
        QFile file(m_file);
        if (file.open(QIODevice::WriteOnly))
            file.write(text.toUtf8());
        file.close();
        FileDates::setModified(m_file, date);
        note(u"in place from outside -> "_s + text);
    }
    void touch()
    {
        note(u"touch"_s);
        if (QFileInfo::exists(m_file))
            FileDates::setModified(m_file, {m_tick += 1'000'000'000});
    }
    /// A second name for the file, which a save must leave to it.
    void link()
    {
        const QString name = m_home.path() + u"/linked %1"_s.arg(++m_lastName);
        if (::link(QFile::encodeName(m_file).constData(), QFile::encodeName(name).constData()) == 0)
            note(u"linked"_s);
    }
    void moveFromOutside()
    {
        const QString to = freeFile();
        if (QDir().exists(QFileInfo(to).path()) && QFile::rename(m_file, to)) {
            note(u"moved from outside to "_s + to);
            m_file = to;
        }
    }
    void removeFromOutside()
    {
        const QString bin = m_home.path() + u"/removed"_s;
        if (!QFile::rename(m_file, bin))
            return;
        note(u"removed from outside"_s);
        m_wanted -= words(read(bin));
        QFile::remove(bin);
    }
    void loseFolder()
    {
        const QString away = m_home.path() + u"/away %1"_s.arg(++m_lastName);
        const bool isLost = QDir().rename(folder(), away);
        note(isLost ? u"the folder is lost"_s : u"the folder is back"_s);
        if (isLost)
            m_away = away;
        else if (!m_away.isEmpty() && !QFileInfo::exists(folder()))
            QDir().rename(std::exchange(m_away, {}), folder());
    }
    void setDiskFull(bool full)
    {
        if (m_isFull == full)
            return;
        if (m_session)
            m_session->finishWork();
        limitFiles(full);
    }
    void limitFiles(bool full)
    {
        note(full ? u"the disk is full"_s : u"the disk has room"_s);
        rlimit limit;
        ::getrlimit(RLIMIT_FSIZE, &limit);
        limit.rlim_cur = full ? 0 : limit.rlim_max;
        ::setrlimit(RLIMIT_FSIZE, &limit);
        m_isFull = full;
    }

    /// What there would be no trace of, were the program killed now.
    QString lostByKill()
    {
        const Words lost = m_wanted - (words(editorText()) - m_promised) - wordsOnDisk(QDir::Hidden);
        if (!lost.isEmpty())
            note(u"a kill loses it"_s);
        return QStringList(lost.values()).join(u' ');
    }
    QString check()
    {
        if (!m_lostByKill.isEmpty())
            return u"lost by a kill: "_s + m_lostByKill;
        QString lost = missingWords();
        if (!lost.isEmpty()) {
            // A save that meets a new version in the last moment holds it in its hands until it has put it back.
            if (m_session)
                m_session->finishWork();
            awaitHidden();
            lost = missingWords();
        }
        return lost.isEmpty() ? QString() : u"lost: "_s + lost;
    }
    /// What couldn't be put back while the drive failed has a name again soon after that; in a folder that was moved since, as soon as
    /// the program lists it.
    void awaitHidden() const
    {
        for (const QString &folder : folders())
            TemporaryItem::removeLeftoversOnce(folder);
        const QDeadlineTimer patience(std::chrono::seconds(20));
        while (!missingWords().isEmpty() && missingWords(QDir::Hidden).isEmpty() && !patience.hasExpired())
            QThread::msleep(50);
    }
    QString missingWords(QDir::Filters hidden = {}) const
    {
        return QStringList((m_wanted - words(editorText()) - wordsOnDisk(hidden)).values()).join(u' ');
    }
    Words wordsOnDisk(QDir::Filters hidden = {}) const
    {
        Words there;
        QDirIterator files(m_home.path(), {u"*.md"_s, u".~vantu-*"_s}, QDir::Files | hidden, QDirIterator::Subdirectories);
        while (files.hasNext())
            there += words(read(files.next()));
        QDirIterator rescued(AppFolders::state(), QDir::Files);
        while (rescued.hasNext())
            there += words(read(rescued.next()));
        return there;
    }
    /// When all is quiet again, a note is saved or in conflict.
    QString settle()
    {
        setDiskFull(false);
        if (m_session) {
            if (!m_editor->composition.isEmpty()) // until then, another version waits
                m_editor->typeAtEnd(std::exchange(m_editor->composition, {}));
            m_session->finishWork();
            m_session->saveNow();
            m_session->finishWork();
            const bool isHomeless = m_session->isNew() && !QFileInfo::exists(QFileInfo(m_session->file()).path());
            const bool isSettled = m_session->conflict() || isHomeless || (!m_session->isDirty() && !m_session->saveFailed());
            if (!isSettled)
                return u"never saved"_s;
        }
        const QString lost = check();
        if (!lost.isEmpty() || !m_session)
            return lost;
        note(u"killed at the end"_s);
        m_wanted -= words(m_editor->composition);
        m_session.reset();
        return check();
    }

    static inline std::atomic<NoteUnderFire *> underFireNow = nullptr;
    int m_callsBetween = 0; ///< two acts of others, then
    const QThread *const m_thread = QThread::currentThread();

    std::mt19937_64 m_random;
    std::recursive_mutex m_turn; ///< of the user and of a save that is under fire
    QTemporaryDir m_home;
    QString m_file; ///< where the note lies, as far as the outside knows
    QString m_away;
    QString m_oldVersion;
    std::unique_ptr<DocumentSession> m_session;
    MemoryEditor *m_editor = nullptr;
    Words m_wanted;
    Words m_promised; ///< in the editor when it was last saved
    QString m_lostByKill;
    bool m_isFailing = false; ///< the drive, in one way after the other
    bool m_isRacing = false; ///< saves go on while other things happen
    bool m_isFull = false;
    int m_lastWord = 0;
    int m_lastName = 0;
    qint64 m_tick = 1'700'000'000'000'000'000; ///< each version from outside has a date of its own
    QStringList m_history;
};
