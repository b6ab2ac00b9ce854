/*
 * Keeps at most one preview window and reuses it for each request. show() makes it on demand,
 * hands it the file and brings it forward; follow() only changes the file of a window that is
 * already open. A QPointer holds the window, so after its destruction the next show() makes a new
 * one.
 */
#include "ui/attachments/AttachmentPreview.h"

#include "core/markdown/FileExtensions.h"
#include "core/notes/OCRStore.h"
#include "ui/attachments/PreviewWindow.h"
#include "ui/desktop/WaylandDesktop.h"

#include <QApplication>
#include <QFileInfo>
#include <QPointer>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace {

QPointer<PreviewWindow> &window()
{
    static QPointer<PreviewWindow> window;
    return window;
}

/// In the middle of the window that asks for it.
void place(QWidget &preview)
{
    // The center() of an 800 × 600 frame is (399, 299), so around a middle of (1000, 700) the
    // preview starts at (601, 401). Without an active window it isn't moved.
    const QWidget *asking = QApplication::activeWindow();
    if (asking && !preview.isMaximized())
        preview.move(asking->frameGeometry().center() - QRect({}, preview.frameSize()).center());
}

/// So that it never stands behind that window, where it would seem to be closed.
void keepOver(const QWidget *asking, QWidget &preview)
{
    // Until this call windowHandle() may be null, and it is dereferenced below.
    preview.winId(); // it has a window of the desktop's then
    if (asking && asking != &preview)
        preview.windowHandle()->setTransientParent(asking->window()->windowHandle());
}

PreviewWindow &madeWindow()
{
    if (!window()) {
        window() = new PreviewWindow([](const QString &file, const QStringList &terms, QObject *context, const auto &then) {
            OCRStore::shared().findHits(file, terms, context, then);
        });
        place(*window());
        // No parent is given that would delete the window, and it must go while the application
        // still exists.
        QObject::connect(qApp, &QCoreApplication::aboutToQuit, window(), [] { delete window(); });
    }
    return *window();
}

} // namespace

bool AttachmentPreview::opensHere(const QString &file)
{
    const QString extension = QFileInfo(file).suffix().toLower();
    return extension == "pdf"_L1 || imageExtensions().contains(extension);
}

void AttachmentPreview::show(const QString &file, const QStringList &searchTerms, const QStringList &among)
{
    PreviewWindow &preview = madeWindow();
    preview.showFile(file, searchTerms, among);
    // Before activateWindow(), while the active window is still the one that asks.
    keepOver(QApplication::activeWindow(), preview);
    preview.setWindowState(preview.windowState() & ~Qt::WindowMinimized);
    preview.show();
    preview.raise();
    WaylandDesktop::askToComeForward();
    preview.activateWindow();
}

void AttachmentPreview::follow(const QString &file)
{
    // The search terms and the neighbours are handed back as they were; only the file changes.
    if (isOpen() && window()->file() != file)
        window()->showFile(file, window()->searchTerms(), window()->among());
}

bool AttachmentPreview::isOpen() { return window() && window()->isVisible(); }

void AttachmentPreview::close()
{
    if (window())
        window()->close();
}
