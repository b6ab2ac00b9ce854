#pragma once

class NoteList;
class QMenu;

/// Fills a menu with the order of the present place and what is shown of its notes or files.
void fillListOptionsMenu(QMenu &menu, NoteList &list);
