#include "base/FolderEvents.h"

class FolderEvents::Watch {};

FolderEvents::FolderEvents(const QString &, const QStringList &, QObject *parent)
    : QObject(parent)
{
}

FolderEvents::~FolderEvents() = default;
