/*
 * Renames a note's file after its title once the session's text has been edited. A rename waits
 * for its turn at the link rewriter, runs as work of the session, and then tells the session, the
 * listeners and the links, in this order. When the drive fails, the session is put on a list that
 * one shared timer runs through again.
 */
#include "core/workspace/TitleFollower.h"

#include "base/FailingDrive.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/ItemRenaming.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/NoteLibrary.h"

#include <QFileInfo>

#include <algorithm>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

TitleFollower::TitleFollower(const NoteLibrary &library, LinkRewriter &links)
    : m_library(library)
    , m_links(links)
{
    m_nextTry.setSingleShot(true);
    connect(&m_nextTry, &QTimer::timeout, this, [this] {
        // The list is emptied first, since follow() may put a session off again, which would
        // change the list under the loop.
        for (const auto &session : std::exchange(m_putOff, {})) {
            if (session)
                follow(*session, false);
        }
    });
}

void TitleFollower::follow(DocumentSession &session, bool isDone)
{
    const QString file = session.file();
    if (!session.editedSinceOpen() || session.isNew()) // once a failing drive has made its file, that gets its name
        return;
    const QString text = session.text();
    const auto name = FileNamer::desiredBaseName(text, NotePaths::baseName(file));
    // A file whose name doesn't come from its title keeps it. Only once the name already fits a
    // title that isn't empty will later calls rename it.
    if (!session.followsTitle()) {
        const auto heading = FileNamer::shownTitle(text);
        session.setFollowsTitle(!name && heading && !heading->title.isEmpty());
        return;
    }
    if (!name || (!isDone && session.isEditingTitle()))
        return;
    m_links.whenReady([this, &session, known = QPointer(&session), file, name = *name](const LinkRewriter::Turn &turn) {
        // Meanwhile it may have been closed, or moved by somebody else.
        if (known && session.file() == file)
            renameTo(session, name, turn);
    });
}

void TitleFollower::renameTo(DocumentSession &session, const QString &name, const LinkRewriter::Turn &turn)
{
    const QString file = session.file();
    const QString suffix = QFileInfo(file).suffix();
    const QString fileName = name + u'.' + (suffix.isEmpty() ? u"md"_s : suffix);

    struct Renamed {
        FileResult<QString> place = FileError();
        std::shared_ptr<MoveRecord> record = {};
    };
    // Captures copies only, so the work touches neither the session nor this object.
    const auto rename = [file, fileName, root = m_library.root()] {
        Renamed renamed{.record = MoveRecord::begin(root)};
        const auto announce = [&renamed](const QList<FileMover::Moved> &moves) { renamed.record->add(moves); };
        renamed.place = renameItem(file, fileName, NameTaken::Number, announce);
        if (renamed.place)
            FileMover::synchronise({{file, *renamed.place}});
        return renamed;
    };
    // Holding `turn` keeps this copy of it alive until the links have been told.
    session.work(rename, [this, &session, file, turn](const Renamed &renamed) {
        if (renamed.place) {
            session.didMove(*renamed.place);
            emit noteMoved(file, *renamed.place);
            m_links.follow({{file, *renamed.place}}, renamed.record);
        } else {
            qWarning().noquote() << u"ファイル名を変更できません: "_s + renamed.place.error().text();
            // Other errors aren't tried again until somebody calls follow().
            if (isDriveFailing(renamed.place.error().code))
                putOff(session);
        }
    });
}

void TitleFollower::putOff(DocumentSession &session)
{
    if (!isPutOff(session))
        m_putOff.append(&session);
    // This restarts a running timer: after failures at 0 and 3 seconds, both are tried at 8.
    m_nextTry.start(5s);
}

bool TitleFollower::isPutOff(const DocumentSession &session) const
{
    // Closed sessions have become null here and match none.
    return std::ranges::any_of(m_putOff, [&session](const auto &other) { return other == &session; });
}
