#pragma once

#include "core/markdown/FormatState.h"
#include "ui/commands/CommandTable.h"

#include <QWidget>

#include <functional>

class EditorView;
class QBoxLayout;

/// Rows of small buttons at the end of the format menu. Those in force are coloured.
class FormatButtons : public QWidget {
    Q_OBJECT
public:
    explicit FormatButtons(const EditorView &editor);

protected:
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent *event) override;

signals:
    /// `closes`: the menu has done its work.
    void chosen(Command command, bool closes);

private:
    class Button;
    struct Entry {
        Command command;
        bool closes = false;
        std::function<bool(const FormatState &)> isActive = [](const FormatState &) { return false; };
        QString title = CommandTable::title(command);
    };

    void addGroup(QBoxLayout &row, const QList<Entry> &entries);
    void refresh();
    /// Behind the last one when none has the keyboard.
    qsizetype focusedPlace() const;

    const EditorView &m_editor;
    QList<std::pair<Button *, std::function<bool(const FormatState &)>>> m_buttons;
};
