#pragma once

#include <QByteArray>
#include <QMarginsF>
#include <QObject>
#include <QPageRanges>
#include <QSizeF>

#include <functional>
#include <optional>

/// Web pages on paper.
namespace PdfLayout {

struct Paper {
    QSizeF size{595, 842}; ///< in points, as all here; A4 unless somebody wants another
    QMarginsF margins{48, 48, 48, 48};
    QPageRanges pages;     ///< empty for all
};

/// Gives `done` the PDF of a page that belongs into `folder`, or nothing when it can't be laid out. Never when `context` has gone by then, which ends the work.
void start(const QString &page, const QString &folder, const Paper &paper, QObject *context, const std::function<void(const std::optional<QByteArray> &pdf)> &done);
/// Waits for all that was begun with this context or one below it. For when the program ends.
void finish(const QObject &context);

} // namespace PdfLayout
