#include "ui/app/Application.h"

#include "base/AppSettings.h"
#include "base/DateText.h"
#include "base/InterfaceText.h"
#include "base/LocalFile.h"
#include "base/ProgramFiles.h"
#include "base/RescueCopy.h"
#include "base/Settings.h"
#include "base/SingleInstance.h"
#include "core/markdown/WikiLinks.h"
#include "core/notes/NotePaths.h"
#include "core/notes/OCRStore.h"
#include "core/notes/SearchText.h"
#include "core/session/DocumentSession.h"
#include "ui/app/AppMenus.h"
#include "ui/app/DiskSilence.h"
#include "ui/app/NoteExporter.h"
#include "ui/app/Pauses.h"
#include "ui/app/ProcessEnd.h"
#include "ui/app/TerminationSignals.h"
#include "ui/app/WindowQuestions.h"
#include "ui/attachments/AttachmentPreview.h"
#include "ui/commands/DoubleClicks.h"
#include "ui/commands/FieldMenus.h"
#include "ui/desktop/DesktopOpener.h"
#include "ui/desktop/OtherPrograms.h"
#include "ui/editor-classic/ClassicManner.h"
#include "ui/media/LinkedFiles.h"
#include "ui/media/SeenFiles.h"
#include "ui/note-editor/EditorController.h"
#include "ui/note-editor/MarkdownEditor.h"
#include "ui/text/TextSurface.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/Palette.h"
#include "ui/theme/SymbolIcon.h"
#include "ui/writing/EditorStyle.h"

#include <QApplication>
#include <QDeadlineTimer>
#include <QDir>
#include <QLibraryInfo>
#include <QLocale>
#include <QProcess>
#include <QSemaphore>
#include <QSessionManager>
#include <QThread>
#include <QTimer>
#include <QTranslator>

#include <algorithm>
#include <list>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// A sheet of notes on the program's colour.
QIcon programIcon()
{
    QIcon icon;
    for (int size : {16, 24, 32, 48, 64, 128}) {
        QPixmap pixmap(size, size);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        painter.setRenderHint(QPainter::Antialiasing);
        const QRectF rect(0, 0, size, size);
        ControlPainting::box(painter, rect, size / 5.0, Palette::link.in({}));
        SymbolIcon::paint(painter, rect.adjusted(size / 8.0, size / 8.0, -size / 8.0, -size / 8.0), u"vantu.sidebar.allnotes"_s, Qt::white);
        icon.addPixmap(pixmap);
    }
    return icon;
}

/// What the first opened note needs (faces, the commonest characters, patterns, the words of dates) is loaded while the notes
/// are read, piece by piece, so that it never holds anybody up.
void prepareForNotes(QObject *context)
{
    QTimer::singleShot(0, context, [] { EditorStyle style(EditorTheme::current()); });
    for (const QString &text : {u"# メモ Note"_s, u"The quick brown fox jumps over a lazy dog"_s, u"のはをにがでとしたいるなもから"_s})
        QTimer::singleShot(0, context, [text] { MarkdownEditor(EditorStyle(EditorTheme::current())).replaceWholeText(text); });
    QTimer::singleShot(0, context, [] { DateText::withTime(QDateTime::currentDateTime()); });
}

void openAddress(const QUrl &address)
{
    if (localFile(address) || OtherPrograms::isHarmless(address))
        return OtherPrograms::open(address);
    QString whole; // with a place to break the line after each letter
    for (const QChar letter : address.toString(QUrl::FullyEncoded))
        whole += QString(letter) + QChar(0x200B);
    WindowQuestions(QApplication::activeWindow()).ask({.message = interfaceText(u"このリンクをほかのアプリで開きますか？"),
                                                       .detail = whole,
                                                       .buttons = {interfaceText(u"開く"), interfaceText(u"キャンセル")}},
                                                      [address](int answer) {
        if (answer == 0)
            OtherPrograms::open(address);
    });
}

/// What a start names. It begins with the program's name, and relative paths count from `folder`.
QStringList filesIn(const QStringList &arguments, const QString &folder)
{
    QStringList files;
    bool areAllFiles = false; // behind "--"
    for (const QString &argument : arguments.mid(1)) {
        if (areAllFiles || !argument.startsWith(u'-'))
            files.append(QDir::cleanPath(localFile(QUrl(argument)).value_or(QDir(folder).absoluteFilePath(argument))));
        areAllFiles |= argument == "--"_L1;
    }
    return files;
}

/// Dialogs and menus of Qt's own speak the interface's language too, and so do names of file types, dates and numbers.
void installTranslation()
{
    QLocale::setDefault(QLocale::Japanese);
    auto *translator = new QTranslator(qApp);
    if (translator->load(u"qtbase_ja"_s, QLibraryInfo::path(QLibraryInfo::TranslationsPath)))
        QApplication::installTranslator(translator);
    else
        qWarning("The translation of Qt's own texts is missing (qt6-translations-l10n)");
}

} // namespace

Application::Application(SingleInstance &instance)
    : m_instance(instance)
    , m_window(restoredWorkspace())
    , m_files(m_workspace.openNotes().editorFactory, [](const NoteEditorSetup &setup) { return std::make_unique<EditorController>(setup, plainManner); })
    , m_commands(m_window, m_workspace, [this] { quit(); })
{
    QApplication::setQuitOnLastWindowClosed(false);
    QApplication::setWindowIcon(programIcon());
    QGuiApplication::setDesktopFileName(u"vantu"_s);
    installTranslation();
    DoubleClicks::ignore(this);
    FieldMenus::replace(this);
    fillFileRequests();
    DesktopOpener::setTeller([](const QString &message, const QString &reason) {
        WindowQuestions(QApplication::activeWindow()).ask({.message = message, .detail = reason, .buttons = {interfaceText(u"OK")}}, [](int) {});
    });
    m_files.fillMenus = [this](QMenuBar &bar) { AppMenus::fillForFile(bar, m_workspace, [this] { m_window.bringForward(); }); };
    m_workspace.openNotes().mayOpen = [this](const QString &file) { return m_files.leave(file); };
    m_questions.setWindow(&m_window);
    Commands::setApplicationTarget(&m_commands);

    m_workspace.showLeaving = [] {
        QApplication::setOverrideCursor(Qt::BusyCursor);
        return std::shared_ptr<void>(nullptr, [](void *) { QApplication::restoreOverrideCursor(); });
    };
    m_workspace.beforeLeaving = [this](const QString &next) -> std::shared_ptr<void> {
        if (!keepSafe())
            return {};
        const QString root = m_workspace.root();
        const auto stay = [this, root](DiskSilence *silence) {
            delete silence;
            if (m_workspace.root() == root)
                AppSettings::workspaceFolder.set(root);
        };
        AppSettings::workspaceFolder.set(next); // a new start waits for no silent one
        Settings::shared().flush();
        const auto startAgain = [this, places = QStringList(next) + m_files.files()] {
            keepLastWords();
            QProcess::startDetached(QCoreApplication::applicationFilePath(), places);
        };
        const auto isHurried = [] { return true; }; // people wait for the other folder
        return {new DiskSilence(QStringList(root), startAgain, isHurried), stay};
    };
    connect(&m_window, &MainWindow::closed, this, [this] {
        m_workspace.openNotes().titleFromFirstLines();
        m_workspace.openNotes().saveAll();
        m_files.saveAll();
    });
    instance.makesRoom = [self = QPointer(this)] { return self && self->makeRoom(); };
    connect(&instance, &SingleInstance::startedAgain, this, [this](const QStringList &arguments, const QString &folder) {
        const QStringList files = filesIn(arguments, folder);
        if (files.isEmpty())
            m_window.bringForward();
        openFiles(files);
    });
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this, wasLeft = false](Qt::ApplicationState state) mutable {
        const bool isActive = state == Qt::ApplicationActive;
        if (isActive == !wasLeft)
            return;
        wasLeft = !isActive;
        if (isActive) {
            m_workspace.becameActive();
        } else { // others find the notes as they are, and by their names
            m_workspace.openNotes().saveAll();
            m_files.saveAll();
        }
    });
    connect(new Pauses(this), &Pauses::ended, this, [this] {
        m_workspace.becameActive();
        m_files.lookForChanges();
    });
    const Attachments &attachments = m_workspace.attachments();
    const auto readWords = [&attachments] { OCRStore::shared().update(attachments.files()); };
    connect(&attachments, &Attachments::filesMoved, &OCRStore::shared(), &OCRStore::filesMoved);
    connect(&attachments, &Attachments::changed, this, readWords);
    connect(&attachments, &Attachments::changed, &SeenFiles::shared(), &SeenFiles::lookAgain);
    connect(&attachments, &Attachments::changed, &LinkedFiles::shared(), [] { LinkedFiles::shared().lookAgain(); });
    readWords(); // a question at the start may have kept us until they were known
    connect(&ProgramFiles::shared(), &ProgramFiles::replaced, this, &Application::askToStartAgain, Qt::QueuedConnection);
    // Nobody can answer now: what can't be saved gets a copy, and that is all that can be done.
    connect(qApp, &QGuiApplication::commitDataRequest, this, [this](QSessionManager &) { saveWithoutAsking(); }, Qt::DirectConnection);
    connect(new TerminationSignals(this), &TerminationSignals::received, this, [this] { end(saveWithoutAsking()); });
}

Application::~Application()
{
    ProcessEnd::meetWith({});
    Commands::setApplicationTarget(nullptr);
}

Workspace &Application::restoredWorkspace()
{
    OpenNotes &notes = m_workspace.openNotes();
    notes.editorFactory = [](const NoteEditorSetup &setup) { return std::make_unique<EditorController>(setup, chosenManner); };
    notes.requests.openAddress = openAddress;
    notes.requests.previewFile = [&list = m_workspace.list()](const QString &file) {
        if (!AttachmentPreview::opensHere(file)) {
            OtherPrograms::open(file);
            return;
        }
        const QStringList terms = SearchText::parse(list.searchText()).include;
        const bool isFound = OCRStore::shared().texts().matches(QFileInfo(file).fileName(), terms);
        AttachmentPreview::show(file, isFound ? terms : QStringList());
    };
    notes.requests.tell = [](const QString &message) {
        WindowQuestions(QApplication::activeWindow()).ask({.message = message, .buttons = {interfaceText(u"OK")}}, [](int) {});
    };
    notes.requests.tellNotAttached = [this](const FileError &error) { m_questions.tell(u"取り込めませんでした"_s, error); };
    m_workspace.restore();
    return m_workspace;
}

/// What is opened from a file's window may show in the main one, which then comes forward.
void Application::fillFileRequests()
{
    const EditorRequests &notes = m_workspace.openNotes().requests;
    EditorRequests &asked = m_files.requests;
    asked = notes;
    asked.openNote = [this](const QString &file, const QString &heading) { openFile(file, heading); };
    asked.openWikiLink = [this](const QString &link) {
        if (m_workspace.openLinkedNote(link))
            return m_window.bringForward();
        WindowQuestions(QApplication::activeWindow())
            .ask({.message = interfaceText(u"「%1」というメモは見つかりません").arg(WikiLinks::parts(link).target), .buttons = {interfaceText(u"OK")}}, [](int) {});
    };
    asked.showTag = [this, &notes](const QString &tag) {
        notes.showTag(tag);
        m_window.bringForward();
    };
}

int Application::run(const QStringList &arguments)
{
    const auto tellOfRescued = [this] { m_rescued.bringBack(m_workspace); };
    const auto begin = [this, files = filesIn(arguments, QDir::currentPath()), tellOfRescued] {
        openFiles(files);
        tellOfRescued();
    };
    if (m_workspace.isRestoring()) // until then nobody knows which files belong to the folder
        connect(&m_workspace, &Workspace::restored, this, begin, Qt::SingleShotConnection);
    else
        begin();
    m_window.bringForward();
    prepareForNotes(this);
    connect(&m_files, &ExternalFiles::closed, this, tellOfRescued);
    connect(&m_workspace, &Workspace::rootChanged, this, tellOfRescued);
    connect(&m_workspace.files(), &FileOperations::stayed, this, tellOfRescued);
    ProcessEnd::meetWith([this] { rescueAll(); });
    return QApplication::exec();
}

/// One after the other: the first may be the folder that the next ones are in.
void Application::openFiles(QStringList files)
{
    if (files.isEmpty())
        return;
    const QString file = files.takeFirst();
    openFile(file, {}, [this, files] { openFiles(files); });
}

void Application::openFile(const QString &file, const QString &heading, const std::function<void()> &then)
{
    m_workspace.show(file, heading, [this, file, heading, then](bool isHere) {
        if (isHere)
            m_window.bringForward();
        else
            QTimer::singleShot(0, &m_files, [this, file, heading] { m_files.show(file, heading); });
        if (then)
            then();
    });
}

bool Application::keepSafe()
{
    if (auto *text = qobject_cast<TextSurface *>(QGuiApplication::focusObject()))
        text->unmarkText(); // what is still being composed has been written, too
    m_workspace.openNotes().titleFromFirstLines();
    m_window.storeLayout();
    Settings::shared().flush();
    m_workspace.keepSafe();
    return m_workspace.openNotes().keepSafe() & m_files.keepSafe();
}

/// For another thread that is about to end the program: people may be writing on.
void Application::keepLastWords()
{
    const auto isKept = std::make_shared<QSemaphore>();
    QMetaObject::invokeMethod(this, [this, isKept] {
        keepSafe();
        isKept->release();
    }, Qt::QueuedConnection);
    if (isKept->tryAcquire(1, 500)) // else the window stands still, and nobody writes
        RescueCopy::letGo();
}

QStringList Application::saveEverything(bool isSafe)
{
    // A disk that has fallen silent may be given up then, the sooner if somebody has started the program again.
    std::optional<DiskSilence> silence;
    if (isSafe)
        silence.emplace(disks(), std::function<void()>(), [this] { return m_instance.isAwaited(); });
    const QStringList lost = m_workspace.saveOrPreserveAll() + m_files.saveOrPreserveAll();
    Settings::shared().flush();
    return lost;
}

QStringList Application::disks() const { return m_files.files() << m_workspace.root(); }

int Application::saveWithoutAsking()
{
    if (saveEverything(keepSafe()).isEmpty())
        return 0;
    rescueAll();
    return 1;
}

void Application::rescueAll()
{
    // A full disk may have room again in a moment.
    for (const QDeadlineTimer patience(5s); !(m_workspace.openNotes().rescueAll() & m_files.rescueAll()) && !patience.hasExpired();)
        QThread::msleep(200);
}

void Application::quit()
{
    const bool isSafe = keepSafe();
    QWidgetList hidden;
    if (isSafe) { // nobody has to watch how a slow or silent disk is waited for
        for (QWidget *window : QApplication::topLevelWidgets()) {
            if (window->isVisible())
                hidden.append(window);
            window->hide();
        }
        QGuiApplication::sync();
    }
    const QStringList lost = saveEverything(isSafe);
    if (lost.isEmpty())
        return end();
    for (QWidget *window : hidden)
        window->show();
    if (m_questions.mayLose(lost, u"このまま終了すると、まだ保存していない内容が失われます。"_s, {u"終了しない"_s, u"保存せずに終了"_s}))
        end();
}

/// The program was updated, and lives on without a window: whoever opens it again gets the new one.
bool Application::makeRoom()
{
    const bool isInUse = std::ranges::any_of(QApplication::topLevelWidgets(), &QWidget::isVisible) || !m_workspace.imports().title().isEmpty();
    if (isInUse || !ProgramFiles::areReplaced() || !keepSafe() || !saveEverything(true).isEmpty())
        return false;
    end();
    return true;
}

/// Not `QApplication::quit`, which would close every window first, and each would ask.
void Application::end(int status)
{
    static auto &silences = *new std::list<DiskSilence>; // as long as there is anything left of the program
    silences.emplace_back(disks());
    NoteExporter::finish();
    QApplication::exit(status);
}

void Application::askToStartAgain()
{
    const QList<DocumentSession *> notes = m_workspace.openNotes().all();
    if (std::ranges::any_of(notes, &DocumentSession::isDirty)) {
        QTimer::singleShot(2s, this, &Application::askToStartAgain);
        return;
    }
    m_questions.ask({.message = interfaceText(u"Vantu が更新されました"),
                     .detail = interfaceText(u"終了して、もう一度開いてください。それまでは、PDF や動画などを表示できないことがあります。"),
                     .buttons = {interfaceText(u"OK")},
                     .isWarning = false},
                    [](int) {});
}
