#pragma once

class NoteList;
class QMenu;

/// Fills a menu with the order of the notes and what the list shows.
void fillListOptionsMenu(QMenu &menu, NoteList &list);
