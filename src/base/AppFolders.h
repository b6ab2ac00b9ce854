#pragma once

#include <QString>

/// Where the program keeps what belongs to the user and not to a workspace.
///
/// All follow the environment as it stands when they are first asked for; later changes have no effect.
namespace AppFolders {

/// `$XDG_CONFIG_HOME/vantu`, or `~/.config/vantu`. Not created here.
QString config();
/// `$XDG_CACHE_HOME/vantu`, or `~/.cache/vantu`. Not created here.
QString cache();
/// `$XDG_STATE_HOME/vantu`, or `~/.local/state/vantu`: texts that aren't safely in their files. Not created here.
QString state();
/// Makes them, and lets nobody else in: they hold the words of notes that may be private.
void prepare();

} // namespace AppFolders
