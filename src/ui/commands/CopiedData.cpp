#include "ui/commands/CopiedData.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QMap>
#include <QMimeData>

#include <chrono>

using namespace std::chrono_literals;

const QMimeData *copiedData(QClipboard::Mode mode)
{
    static QMap<QClipboard::Mode, QDeadlineTimer> silence;
    QClipboard *clipboard = QGuiApplication::clipboard();
    [[maybe_unused]] static const auto heard = QObject::connect(clipboard, &QClipboard::changed, clipboard, [](QClipboard::Mode changed) {
        silence.remove(changed);
    });
    if (!silence.value(mode).hasExpired())
        return nullptr;
    QElapsedTimer timer;
    timer.start();
    const QMimeData *data = clipboard->mimeData(mode);
    if (data && !data->formats().isEmpty())
        return data;
    if (timer.hasExpired(1000))
        silence[mode] = QDeadlineTimer(10s);
    return nullptr;
}
