#pragma once

#include <QTemporaryDir>

/// Settings and caches of this process alone, so that no check ever sees or changes the user's. Make it before anything
/// reads them; it takes everything with it when it goes.
class PrivateHome {
public:
    PrivateHome();
    ~PrivateHome();
    Q_DISABLE_COPY_MOVE(PrivateHome)

private:
    QTemporaryDir m_folder;
};
