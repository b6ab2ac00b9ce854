#pragma once

#include "ui/text/TextSurface.h"

#include <QAccessibleWidget>

/// What a screen reader sees of a text surface: the text as it is written, caret and selection.
class AccessibleTextSurface : public QAccessibleWidget, public QAccessibleTextInterface, public QAccessibleEditableTextInterface {
public:
    /// Once a process, before any window: from then on every surface can be read, and what lies around it.
    static void install();
    // Tell a listening screen reader what happened.
    /// The surface becomes another one: its new text isn't told as a change of the old one, and `introduce` tells what it is now.
    static void forget(TextSurface &surface);
    static void introduce(TextSurface &surface, const QString &name);
    static void selectionMoved(TextSurface &surface);
    /// `announced` is the text as it was told last, and is brought up to date.
    static void textMoved(TextSurface &surface, QString &announced, const TextEdit &edit);

    explicit AccessibleTextSurface(TextSurface *surface);

    QAccessible::State state() const override;
    void *interface_cast(QAccessible::InterfaceType type) override;

    void selection(int index, int *start, int *end) const override;
    int selectionCount() const override;
    void addSelection(int start, int end) override;
    void removeSelection(int index) override;
    void setSelection(int index, int start, int end) override;
    int cursorPosition() const override;
    void setCursorPosition(int position) override;
    QString text(int start, int end) const override;
    QString textAtOffset(int offset, QAccessible::TextBoundaryType type, int *start, int *end) const override;
    QString textBeforeOffset(int offset, QAccessible::TextBoundaryType type, int *start, int *end) const override;
    QString textAfterOffset(int offset, QAccessible::TextBoundaryType type, int *start, int *end) const override;
    int characterCount() const override;
    QRect characterRect(int offset) const override;
    int offsetAtPoint(const QPoint &point) const override;
    void scrollToSubstring(int start, int end) override;
    QString attributes(int offset, int *start, int *end) const override;

    void deleteText(int start, int end) override;
    void insertText(int offset, const QString &text) override;
    void replaceText(int start, int end, const QString &text) override;

private:
    TextSurface &surface() const { return *static_cast<TextSurface *>(widget()); }
    TextRange range(int start, int end) const;
    QString part(TextRange range, int *start, int *end) const;
};
