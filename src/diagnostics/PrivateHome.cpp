/*
 * Points the process's home and XDG folders into a temporary one, and writes the settings out
 * before that is removed.
 */
#include "diagnostics/PrivateHome.h"

#include "base/Settings.h"

PrivateHome::PrivateHome()
{
    if (!m_folder.isValid())
        qFatal("No temporary folder for the settings of this run: %s", qPrintable(m_folder.errorString()));
    // Each variable gets its own subfolder, "home" for HOME. This holds for the whole process and
    // isn't taken back.
    for (const char *variable : {"HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME"})
        qputenv(variable, m_folder.filePath(QString::fromLatin1(variable).toLower()).toUtf8());
}

PrivateHome::~PrivateHome()
{
    Settings::shared().flush(); // written any later, they would bring the folder back
}
