#pragma once

#include "diagnostics/SelfTest.h"

#include <QList>

namespace SelfTest {

/// A step of a check: a command by its name ("insertNewline", "mdBold"), or typed text.
struct Step {
    Step(const char16_t *command) : text(QStringView(command).toString()) {}
    Step(const QString &command) : text(command) {}
    static Step typing(const QString &typed);

    QString text;
    bool isTyped = false;
};

/// A text, what is done to it, and how it must read then.
///
/// One "‸" in a text is the caret, two enclose the selection. Without one, the caret stands at the text's end, and the
/// expected text says nothing about it. The note's first heading is its title.
struct EditRow {
    QString name;
    QString text;
    QList<Step> steps;
    QString expected;
};
void edits(const QList<EditRow> &rows);

} // namespace SelfTest
