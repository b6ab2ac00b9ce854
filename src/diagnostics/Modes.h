#pragma once

#include <QStringList>

/// The modes in which the program checks itself.
namespace Diagnostics {

/// Enters them and all other modes of the command line.
void enterModes();
/// Whether a check is asked for. It must never see or change the user's settings: see `PrivateHome`.
bool isRequested(const QStringList &arguments);

} // namespace Diagnostics
