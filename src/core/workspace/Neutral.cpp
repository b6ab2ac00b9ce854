// Neutral answers until the open notes are built; each file that is written takes its part from here.
#include "core/workspace/Workspace.h"

OpenNotes::OpenNotes(QObject *parent) : QObject(parent) {}
OpenNotes::~OpenNotes() = default;
QString OpenNotes::activeTitle() const { return {}; }
QList<DocumentSession *> OpenNotes::all() const { return {}; }
void OpenNotes::open(const QString &, bool) {}
void OpenNotes::openFromQuickOpen(const QString &) {}
void OpenNotes::goBack() {}
void OpenNotes::goForward() {}
void OpenNotes::saveAll() {}
QList<DocumentSession *> OpenNotes::withUnsavedProblem() const { return {}; }
QStringList OpenNotes::saveOrPreserveAll() { return {}; }
void OpenNotes::closeAll() {}
void OpenNotes::followMovedFiles() {}
void OpenNotes::reloadChanged() {}
void OpenNotes::reloadChanged(const QSet<QString> &) {}

void Workspace::newNote() {}
void Workspace::newNote(const NoteSummary &) {}
void Workspace::newTemplate() {}
void Workspace::showTemplates() {}
