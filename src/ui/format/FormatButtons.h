#pragma once

#include "core/markdown/FormatState.h"

#include <QWidget>

#include <functional>

class EditorView;
class QBoxLayout;
class TextSurface;

/// A formatting command as a button shows it.
struct FormatItem {
    QString title;
    QString symbol; ///< empty: "[[ ]]"
    QString command;

    /// The title with the command's keys.
    QString help() const;
    /// The text gets the keyboard, then the command.
    static void send(const QString &command, TextSurface &surface);
};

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
    void chosen(const QString &command, bool closes);

private:
    class Button;
    struct Entry {
        FormatItem item;
        bool closes = false;
        std::function<bool(const FormatState &)> isActive = [](const FormatState &) { return false; };
    };

    void addGroup(QBoxLayout &row, const QList<Entry> &entries);
    void refresh();
    /// Behind the last one when none has the keyboard.
    qsizetype focusedPlace() const;

    const EditorView &m_editor;
    QList<std::pair<Button *, std::function<bool(const FormatState &)>>> m_buttons;
};
