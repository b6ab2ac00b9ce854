#pragma once

#include <QSizeF>
#include <QString>

#include <atomic>
#include <functional>

/// The pictures of a note's page, as the program itself shows them: also of kinds that no browser knows, upright, with their
/// colours, and not finer than paper needs. For any thread.
namespace PagePictures {

/// What a page can show at once below a heading and above a name, in its own pixels.
constexpr QSizeF paper{665, 790};

/// The page with an address of `store` for each picture among the files. What can't be read is named in its place. Once
/// `isStopped`, the rest stays as it is.
QString replaced(const QString &page, const QString &folder, const QSizeF &room, const std::function<QString(const QByteArray &picture, const QString &type)> &store,
                 const std::atomic_bool *isStopped = nullptr);

/// The page with its pictures inside, so that it can be put anywhere.
QString embedded(const QString &page, const QString &folder, const std::atomic_bool *isStopped = nullptr);

} // namespace PagePictures
