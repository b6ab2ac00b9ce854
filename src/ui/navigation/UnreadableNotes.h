#pragma once

#include "ui/theme/ThemedLabel.h"

class NoteLibrary;

/// Below the list of notes: how many files are missing in it because they can't be read. Says which when it is pointed at.
class UnreadableNotes : public ThemedLabel {
    Q_OBJECT
public:
    explicit UnreadableNotes(const NoteLibrary &library);

protected:
    void mousePressEvent(QMouseEvent *event) override;

private:
    void refresh();

    const NoteLibrary &m_library;
};
