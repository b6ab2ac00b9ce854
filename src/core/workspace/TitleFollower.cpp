#include "core/workspace/TitleFollower.h"

#include "base/FailingDrive.h"
#include "base/PatientMove.h"
#include "base/RefusedName.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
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
        for (const auto &session : std::exchange(m_putOff, {})) {
            if (session)
                follow(*session, false);
        }
    });
}

void TitleFollower::follow(DocumentSession &session, bool isDone)
{
    const QString file = session.file();
    if (!session.editedSinceOpen())
        return;
    const QString text = session.text();
    const auto name = FileNamer::desiredBaseName(text, NotePaths::baseName(file));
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
    const QFileInfo info(file);
    const QString ending = u'.' + (info.suffix().isEmpty() ? u"md"_s : info.suffix());
    const QString target = info.path() + u'/' + name + ending;
    // A file system that refuses some signs may have given it their replacements already.
    const QString portable = FileNamer::portable(name);
    const bool isPortable = portable != name && !FileNamer::desiredBaseName(u"# "_s + portable, info.completeBaseName());
    const QString otherTarget = portable == name || isPortable ? QString() : info.path() + u'/' + portable + ending;

    struct Renamed {
        FileResult<QString> place = FileError();
        std::shared_ptr<MoveRecord> record = {};
    };
    const auto rename = [file, target, otherTarget, root = m_library.root()] {
        Renamed renamed{.record = MoveRecord::begin(root)};
        const auto announce = [&renamed](const FileMover::Moved &move) { renamed.record->add(move); };
        const QDeadlineTimer patience(5s);
        renamed.place = movePatiently(file, target, NameTaken::Number, announce, patience);
        if (!renamed.place && mayRefuseName(renamed.place.error().code) && !otherTarget.isEmpty())
            renamed.place = movePatiently(file, otherTarget, NameTaken::Number, announce, patience);
        return renamed;
    };
    session.work(rename, [this, &session, file, isPortable, turn](const Renamed &renamed) {
        if (renamed.place) {
            session.didMove(*renamed.place);
            emit noteMoved(file, *renamed.place);
            m_links.follow({{file, *renamed.place}}, renamed.record);
        } else if (!isPortable) {
            qWarning().noquote() << u"ファイル名を変更できません: "_s + renamed.place.error().text();
            if (isDriveFailing(renamed.place.error().code))
                putOff(session);
        }
    });
}

void TitleFollower::putOff(DocumentSession &session)
{
    if (!isPutOff(session))
        m_putOff.append(&session);
    m_nextTry.start(5s);
}

bool TitleFollower::isPutOff(const DocumentSession &session) const
{
    return std::ranges::any_of(m_putOff, [&session](const auto &other) { return other == &session; });
}
