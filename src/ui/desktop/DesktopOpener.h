#pragma once

#include <functional>

class QString;
class QUrl;

/// Gives files, folders and addresses to the program that the desktop has for them.
namespace DesktopOpener {

/// Tells when there is none, or when it refuses.
void open(const QUrl &target);
/// Says that something can't be opened, and why.
void tellFailure(const QUrl &target, const QString &reason);
void tellMissing(const QString &file);
/// Whoever has windows says it there.
void setTeller(std::function<void(const QString &message, const QString &reason)> teller);

} // namespace DesktopOpener
