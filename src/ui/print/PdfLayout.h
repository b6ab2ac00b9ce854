#pragma once

#include <QByteArray>
#include <QObject>

#include <functional>
#include <optional>

/// Web pages on A4 paper.
namespace PdfLayout {

/// Gives `done` the PDF, or nothing when the page can't be laid out; after a minute at the latest. Never when `context` has
/// gone by then.
void start(const QString &page, QObject *context, const std::function<void(const std::optional<QByteArray> &pdf)> &done);
/// Waits for all that was begun with this context. For when the program ends.
void finish(const QObject &context);

} // namespace PdfLayout
