/*
 * Gives an empty outline: no title heading, no visible entries, and a request to reveal something
 * does nothing.
 */
#include "core/notes/NoteOutline.h"

NoteOutline::NoteOutline(bool hasTitleLine, QObject *parent) : QObject(parent), m_hasTitleLine(hasTitleLine) {}
NoteOutline::~NoteOutline() = default;
std::optional<qsizetype> NoteOutline::titleHeading() const { return {}; }
QList<OutlineEntry> NoteOutline::visible() const { return {}; }
void NoteOutline::reveal(const QString &) {}
