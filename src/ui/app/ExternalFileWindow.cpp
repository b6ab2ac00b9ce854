#include "ui/app/ExternalFileWindow.h"

#include "base/AppSettings.h"
#include "ui/app/ColumnLayout.h"
#include "ui/app/ColumnSplitter.h"
#include "ui/app/NoteCommands.h"
#include "ui/app/NoteView.h"
#include "ui/app/StatusBar.h"
#include "ui/app/WindowInFront.h"
#include "ui/app/WindowParts.h"
#include "ui/app/WindowQuestions.h"
#include "ui/desktop/ScreenFit.h"
#include "ui/desktop/SteadySize.h"
#include "ui/desktop/WindowFrame.h"
#include "ui/format/FormatToolbar.h"
#include "ui/inspector/InspectorPanel.h"
#include "ui/media/LinkedFiles.h"
#include "ui/media/SeenFiles.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/HeaderButton.h"
#include "ui/theme/ThemedLabel.h"

#include <QCloseEvent>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QHBoxLayout>
#include <QScreen>
#include <QSocketNotifier>
#include <QTimer>

#include <algorithm>
#include <sys/inotify.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr QSize firstSize{760, 820}, leastSize{400, 300}, leastTile{360, 200};

} // namespace

ExternalFileWindow::ExternalFileWindow(std::unique_ptr<DocumentSession> session)
    : m_session(std::move(session)), m_columns(new ColumnSplitter), m_changes(::inotify_init1(IN_NONBLOCK | IN_CLOEXEC))
{
    setWindowTitle(QFileInfo(m_session->file()).fileName());
    setWindowFilePath(m_session->file());
    new ScreenFit(*this, leastSize, leastTile);

    auto *note = new NoteView;
    m_status = &note->status();
    note->setSession(m_session.get());
    auto *column = new QWidget;
    auto *layout = new QVBoxLayout(column);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(makeHeader());
    layout->addWidget(note, 1);
    m_columns->addWidget(column);
    m_columns->setStretchFactor(0, 1);
    setCentralWidget(m_columns);

    WindowFrame::restore(*this, AppSettings::fileWindowFrame, firstSize);
    new SteadySize(*this);
    showInspector();
    connect(&Settings::shared(), &Settings::changed, this, [this](const QString &key) {
        if (key == AppSettings::fileWindowShowsInspector.key)
            showInspector();
    });
    watch();
    new WindowParts(*this, [this, column] {
        QWidgetList parts = column->findChildren<QWidget *>(Qt::FindDirectChildrenOnly);
        parts.append(m_status);
        if (m_inspector)
            parts.append(m_inspector);
        return parts;
    });
}

ExternalFileWindow::~ExternalFileWindow()
{
    // The views go before the note that they show.
    delete takeCentralWidget();
}

void ExternalFileWindow::keepApartFrom(const QList<ExternalFileWindow *> &others)
{
    constexpr int step = 28;
    // Until a window is shown, nobody knows how wide its frame is: its place may be that of the frame, or of what is in it.
    const auto isTaken = [&others](QPoint place) {
        return std::ranges::any_of(others, [place](const ExternalFileWindow *other) { return other->pos() == place || other->geometry().topLeft() == place; });
    };
    // Never so low that its last line, with all warnings, is below the screen.
    const QRect screen = this->screen()->availableGeometry();
    const int right = screen.right() - width();
    const int bottom = std::max(screen.top(), screen.bottom() - height() - WindowFrame::titleBar);
    if (y() > bottom)
        move(x(), bottom);
    for (qsizetype tries = others.size(); tries > 0 && isTaken(pos()); --tries)
        move(x() + step > right ? screen.left() : x() + step, std::min(y() + step, bottom));
}

void ExternalFileWindow::bringForward()
{
    m_isClosing = false;
    bringToFront(*this);
    m_session->editor().focusEditor();
}

QWidget *ExternalFileWindow::makeHeader()
{
    auto *header = new QWidget;
    auto *layout = new QHBoxLayout(header);
    layout->setContentsMargins(16, 8, 12, 8);
    layout->addWidget(new ThemedLabel(QFileInfo(m_session->file()).dir().dirName(), Fonts::interface(12)), 1);
    auto *formats = new FormatToolbar;
    formats->setSession(m_session.get());
    layout->addWidget(formats);
    QToolButton *inspector = headerButton(Command::toggleOutline);
    connect(inspector, &QToolButton::clicked, this, [this] { performCommand(Command::toggleOutline); });
    layout->addWidget(inspector);
    return header;
}

void ExternalFileWindow::showInspector()
{
    const bool isShown = AppSettings::fileWindowShowsInspector.value();
    if (isShown && !m_inspector) {
        m_inspector = new InspectorPanel(*m_session);
        m_inspector->setMinimumWidth(200);
        m_inspector->setMaximumWidth(ColumnLayout::inspector.most);
        m_columns->addWidget(m_inspector);
        m_columns->setSizes({width() - ColumnLayout::inspector.ideal, ColumnLayout::inspector.ideal});
    }
    if (m_inspector)
        m_inspector->setVisible(isShown);
}

/// Whoever writes a file anew puts another one in its place: only the folder hears of that. Its drive is asked but once, while it has
/// just opened the file.
void ExternalFileWindow::watch()
{
    const QByteArray folder = QFile::encodeName(QFileInfo(m_session->file()).path());
    if (::inotify_add_watch(*m_changes, folder.constData(), IN_CREATE | IN_DELETE | IN_MOVE | IN_MODIFY | IN_ATTRIB) < 0)
        return; // coming back to the window shows them, too
    auto *notifier = new QSocketNotifier(*m_changes, QSocketNotifier::Read, this);
    const auto look = [this, notifier] {
        char events[64 * 1024];
        while (::read(*m_changes, events, sizeof events) > 0) { }
        notifier->setEnabled(true);
        lookForChanges();
        // Pictures beside it.
        SeenFiles::shared().lookAgain();
        LinkedFiles::shared().lookAgain();
    };
    connect(notifier, &QSocketNotifier::activated, this, [notifier, look] {
        notifier->setEnabled(false); // somebody may write there all the time
        QTimer::singleShot(200ms, notifier, look);
    });
}

void ExternalFileWindow::lookForChanges()
{
    if (m_isClosing)
        return; // it would be waited for
    if (m_isLooking) {
        m_isAskedToLook = true;
        return;
    }
    m_isLooking = true;
    QElapsedTimer time;
    time.start();
    m_session->reloadIfChangedOnDisk();
    m_session->afterWork([this, time] {
        QTimer::singleShot(10 * time.elapsed(), this, [this] {
            m_isLooking = false;
            if (std::exchange(m_isAskedToLook, false))
                lookForChanges();
        });
    });
}

bool ExternalFileWindow::performCommand(Command command)
{
    if (command == Command::save) {
        m_session->saveNow();
        m_status->showConflict();
    } else if (command == Command::toggleOutline)
        AppSettings::fileWindowShowsInspector.set(!AppSettings::fileWindowShowsInspector.value());
    else if (const NoteCommands::Run run = NoteCommands::all().value(command))
        run(*m_session);
    else
        return false;
    return true;
}

std::optional<CommandState> ExternalFileWindow::commandState(Command command) const
{
    const bool isMine = command == Command::save || command == Command::toggleOutline || NoteCommands::all().contains(command);
    return isMine ? std::optional(CommandState()) : std::nullopt;
}

bool ExternalFileWindow::event(QEvent *event)
{
    if (event->type() == QEvent::WindowActivate)
        lookForChanges();
    return QMainWindow::event(event);
}

/// Nobody has to watch how a slow or silent drive is waited for, unless the text can be kept nowhere else.
void ExternalFileWindow::closeEvent(QCloseEvent *event)
{
    WindowFrame::store(*this, AppSettings::fileWindowFrame);
    if (QWidget *text = focusWidget())
        text->clearFocus(); // what is still being composed has been written, too
    m_isClosing = true;
    event->setAccepted(m_session->keepSafe());
    m_session->saveNow();
    // Where all that was typed is taken back, the file is looked at now, which whoever deletes the session would wait for.
    QMetaObject::invokeMethod(this, &ExternalFileWindow::putAway, Qt::QueuedConnection);
}

void ExternalFileWindow::putAway()
{
    m_session->putAway([this] {
        if (!m_isClosing)
            return;
        const bool isComplete = m_session->isPutAway() || !(m_session->isDirty() || m_session->editor().awaitsFiles());
        if (!isComplete) // files are still being copied, and their links come later
            QTimer::singleShot(100ms, this, &ExternalFileWindow::putAway);
        else if (m_session->preserveUnsaved())
            deleteLater();
        else
            askBeforeLosing();
    });
}

void ExternalFileWindow::askBeforeLosing()
{
    bringForward();
    const QString consequence = u"このまま閉じると、まだ保存していない内容が失われます。本文をコピーしてから閉じてください。"_s;
    if (WindowQuestions(this).mayLose({m_session->file()}, consequence, {u"キャンセル"_s, u"保存せずに閉じる"_s}))
        deleteLater();
}
