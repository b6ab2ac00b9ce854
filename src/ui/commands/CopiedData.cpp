/*
 * Reads and writes the clipboard with care for owners that don't answer and for a desktop that
 * doesn't hand it over. A read that comes back empty after more than a second stops further reads
 * of that mode for ten seconds, or until its content changes. A write checks whether the clipboard
 * is ours, and if not, offers a copy once more after 100 ms.
 */
#include "ui/commands/CopiedData.h"

#include "ui/desktop/X11Clipboard.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QMap>
#include <QTimer>

#include <chrono>

using namespace std::chrono_literals;

namespace {

std::unique_ptr<QMimeData> copyOf(const QMimeData &data)
{
    auto copy = std::make_unique<QMimeData>();
    for (const QString &format : data.formats())
        copy->setData(format, data.data(format));
    // An image may be there as an object besides the formats in bytes, so it is taken over
    // separately.
    if (data.hasImage())
        copy->setImageData(data.imageData());
    return copy;
}

} // namespace

const QMimeData *copiedData(QClipboard::Mode mode)
{
    static QMap<QClipboard::Mode, QDeadlineTimer> silence;
    QClipboard *clipboard = QGuiApplication::clipboard();
    [[maybe_unused]] static const auto heard = QObject::connect(clipboard, &QClipboard::changed, clipboard, [](QClipboard::Mode changed) {
        silence.remove(changed);
    });
    // A mode without an entry gives a default timer, which has already expired, so it is asked.
    if (!silence.value(mode).hasExpired())
        return nullptr;
    QElapsedTimer timer;
    timer.start();
    const QMimeData *data = clipboard->mimeData(mode);
    if (data && !data->formats().isEmpty())
        return data;
    // Empty after 5 ms is just an empty clipboard, and the next call asks again; empty after 3000
    // ms starts the silence.
    if (timer.hasExpired(1000))
        silence[mode] = QDeadlineTimer(10s);
    return nullptr;
}

void copyData(std::unique_ptr<QMimeData> data, QObject *context, const std::function<void()> &taken)
{
    const QMimeData *const offered = data.get();
    QGuiApplication::clipboard()->setMimeData(data.release());
    if (X11Clipboard::isOurs()) {
        if (taken)
            taken();
        return;
    }
    X11Clipboard::correctTime();
    // Once `context` is destroyed the timer doesn't fire: there is neither a second try nor a call
    // of `taken`.
    QTimer::singleShot(100ms, context ? context : qGuiApp, [again = std::shared_ptr(copyOf(*offered)), taken] {
        QGuiApplication::clipboard()->setMimeData(copyOf(*again).release());
        if (!X11Clipboard::isOurs())
            qWarning("The X server doesn't give the clipboard to this program");
        else if (taken)
            taken();
    });
}

void copyText(const QString &text, QObject *context, const std::function<void()> &taken)
{
    auto data = std::make_unique<QMimeData>();
    data->setText(text);
    copyData(std::move(data), context, taken);
}
