#pragma once

#include <QString>

/// Where the program keeps what belongs to the user and not to a workspace.
///
/// Both follow the environment as it stands when they are first asked for; later changes have no effect.
namespace AppFolders {

/// `$XDG_CONFIG_HOME/vantu`, or `~/.config/vantu`. Not created here.
QString config();
/// `$XDG_CACHE_HOME/vantu`, or `~/.cache/vantu`. Not created here.
QString cache();

} // namespace AppFolders
