/*
 * Turns written lists of commands and keys into lookups in both directions. The first call builds
 * the one table: the motions enter twice, plain and selecting, and the other rows follow in their
 * order. Each key is filed under its command's name and, by scope, under its number. Nothing
 * changes the table afterwards; the public functions read keys and scope by name, or find the name
 * for a key event.
 */
#include "ui/commands/CommandKeys.h"

#include <QHash>
#include <QKeyEvent>

using namespace Qt::StringLiterals;

namespace {

// One command as written below. The keys are alternatives, not the steps of a chord, and an empty
// text is a command without a key, which all() still lists.
struct Row {
    KeyScope scope;
    const char *command;
    const char *keys; ///< parted by blanks
};

// Each motion has a selecting twin, whose keys are the same with Shift.
constexpr struct { const char *command, *keys; } motions[] = {
    {"moveLeft", "Left"},
    {"moveRight", "Right"},
    {"moveUp", "Up"},
    {"moveDown", "Down"},
    {"moveBackward", ""},
    {"moveForward", ""},
    {"moveWordLeft", "Ctrl+Left"},
    {"moveWordRight", "Ctrl+Right"},
    {"moveWordBackward", ""},
    {"moveWordForward", ""},
    {"moveToBeginningOfLine", "Home"},
    {"moveToEndOfLine", "End"},
    {"moveToLeftEndOfLine", ""},
    {"moveToRightEndOfLine", ""},
    {"moveToBeginningOfParagraph", ""},
    {"moveToEndOfParagraph", ""},
    {"moveParagraphBackward", "Ctrl+Up"},
    {"moveParagraphForward", "Ctrl+Down"},
    {"moveToBeginningOfDocument", "Ctrl+Home"},
    {"moveToEndOfDocument", "Ctrl+End"},
    {"pageUp", "PgUp"},
    {"pageDown", "PgDown"},
};

// Order matters: all() returns these names as they stand here, after the motions, and text() shows
// the first key of a row. A key may be used once in a scope, but again in another: Alt+Shift+Left
// adds a column in Cell and folds in Menu. A name may stand only once in the whole table, the
// motions and their twins included.
constexpr Row rows[] = {
    {KeyScope::Text, "deleteBackward", "Backspace Shift+Backspace"},
    {KeyScope::Text, "deleteForward", "Delete"},
    {KeyScope::Text, "deleteWordBackward", "Ctrl+Backspace"},
    {KeyScope::Text, "deleteWordForward", "Ctrl+Delete"},
    {KeyScope::Text, "deleteToBeginningOfLine", "Ctrl+Shift+Backspace"},
    {KeyScope::Text, "deleteToEndOfLine", "Ctrl+Shift+Delete"},
    {KeyScope::Text, "deleteToBeginningOfParagraph", ""},
    {KeyScope::Text, "deleteToEndOfParagraph", ""},
    {KeyScope::Text, "delete", ""},
    {KeyScope::Text, "transpose", ""},
    {KeyScope::Text, "insertNewline", "Return Enter"},
    {KeyScope::Text, "insertLineBreak", "Shift+Return Shift+Enter Ctrl+Return Ctrl+Enter"},
    {KeyScope::Text, "insertNewlineIgnoringFieldEditor", "Alt+Return Alt+Enter"},
    {KeyScope::Text, "insertTab", "Tab"},
    {KeyScope::Text, "insertBacktab", "Shift+Tab"},
    {KeyScope::Text, "cancelOperation", "Esc"},
    {KeyScope::Text, "undo", "Ctrl+Z"},
    {KeyScope::Text, "redo", "Ctrl+Shift+Z Ctrl+Y"},
    {KeyScope::Text, "cut", "Ctrl+X Shift+Delete"},
    {KeyScope::Text, "copy", "Ctrl+C Ctrl+Ins"},
    {KeyScope::Text, "paste", "Ctrl+V Shift+Ins"},
    {KeyScope::Text, "pasteAsPlainText", "Ctrl+Shift+V"},
    {KeyScope::Text, "selectAll", "Ctrl+A"},

    {KeyScope::Cell, "mdTableAddRowAbove", "Alt+Shift+Up"},
    {KeyScope::Cell, "mdTableAddRowBelow", "Alt+Shift+Down"},
    {KeyScope::Cell, "mdTableAddColumnLeft", "Alt+Shift+Left"},
    {KeyScope::Cell, "mdTableAddColumnRight", "Alt+Shift+Right"},
    {KeyScope::Cell, "mdTableDeleteRow", ""},
    {KeyScope::Cell, "mdTableDeleteColumn", ""},
    {KeyScope::Cell, "mdTableAlignLeft", ""},
    {KeyScope::Cell, "mdTableAlignCenter", ""},
    {KeyScope::Cell, "mdTableAlignRight", ""},

    {KeyScope::Menu, "newNote", "Ctrl+N"},
    {KeyScope::Menu, "newFolder", "Ctrl+Shift+N"},
    {KeyScope::Menu, "quickOpen", "Ctrl+O"},
    {KeyScope::Menu, "openFolder", "Ctrl+Shift+O"},
    {KeyScope::Menu, "closeWindow", "Ctrl+W"},
    {KeyScope::Menu, "save", "Ctrl+S"},
    {KeyScope::Menu, "togglePin", "Ctrl+Shift+P"},
    {KeyScope::Menu, "archive", "Ctrl+Shift+A"},
    {KeyScope::Menu, "moveToTrash", "Alt+Del"},
    {KeyScope::Menu, "trashSelection", "Ctrl+Backspace Ctrl+Del"},
    {KeyScope::Menu, "exportPDF", "Ctrl+Shift+E"},
    {KeyScope::Menu, "print", "Ctrl+P"},
    {KeyScope::Menu, "showSettings", "Ctrl+,"},
    {KeyScope::Menu, "quit", "Ctrl+Q"},
    {KeyScope::Menu, "find", "Ctrl+F"},
    {KeyScope::Menu, "findNext", "Ctrl+G"},
    {KeyScope::Menu, "findPrevious", "Ctrl+Shift+G"},
    {KeyScope::Menu, "findAndReplace", "Ctrl+H"},
    {KeyScope::Menu, "searchNotes", "Ctrl+Shift+F"},
    {KeyScope::Menu, "toggleSidebar", "Ctrl+Alt+S"},
    {KeyScope::Menu, "toggleOutline", "Ctrl+Alt+0"},
    {KeyScope::Menu, "showEditorOnly", "Ctrl+Alt+1"},
    {KeyScope::Menu, "showListAndEditor", "Ctrl+Alt+2"},
    {KeyScope::Menu, "showAllColumns", "Ctrl+Alt+3"},
    {KeyScope::Menu, "goBack", "Ctrl+["},
    {KeyScope::Menu, "goForward", "Ctrl+]"},

    {KeyScope::Menu, "mdHeading1", "Ctrl+1"},
    {KeyScope::Menu, "mdHeading2", "Ctrl+2"},
    {KeyScope::Menu, "mdHeading3", "Ctrl+3"},
    {KeyScope::Menu, "mdHeading4", "Ctrl+4"},
    {KeyScope::Menu, "mdBodyText", "Ctrl+0"},
    {KeyScope::Menu, "mdBold", "Ctrl+B"},
    {KeyScope::Menu, "mdItalic", "Ctrl+I"},
    {KeyScope::Menu, "mdStrikethrough", "Ctrl+Shift+X"},
    {KeyScope::Menu, "mdHighlight", "Ctrl+Shift+H"},
    {KeyScope::Menu, "mdInlineCode", "Ctrl+Shift+K"},
    {KeyScope::Menu, "mdLink", "Ctrl+K"},
    {KeyScope::Menu, "mdWikiLink", "Ctrl+Alt+K"},
    {KeyScope::Menu, "mdBulletList", "Ctrl+L"},
    {KeyScope::Menu, "mdNumberedList", "Ctrl+Alt+N"},
    {KeyScope::Menu, "mdTaskList", "Ctrl+Shift+L"},
    {KeyScope::Menu, "mdToggleTaskCheck", "Ctrl+Alt+U"},
    {KeyScope::Menu, "mdMoveLineUp", "Alt+Up"},
    {KeyScope::Menu, "mdMoveLineDown", "Alt+Down"},
    {KeyScope::Menu, "mdQuote", "Ctrl+'"},
    {KeyScope::Menu, "mdCallout", ""},
    {KeyScope::Menu, "mdCalloutNote", ""},
    {KeyScope::Menu, "mdCalloutTip", ""},
    {KeyScope::Menu, "mdCalloutImportant", ""},
    {KeyScope::Menu, "mdCalloutWarning", ""},
    {KeyScope::Menu, "mdCalloutCaution", ""},
    {KeyScope::Menu, "mdCodeBlock", "Ctrl+Alt+C"},
    {KeyScope::Menu, "mdHorizontalRule", "Ctrl+Alt+-"},
    {KeyScope::Menu, "mdInsertTable", "Ctrl+Shift+T"},
    {KeyScope::Menu, "mdInsertFootnote", ""},
    {KeyScope::Menu, "mdAttachFile", "Ctrl+Alt+A"},
    {KeyScope::Menu, "toggleFoldAtCaret", "Alt+Shift+Left"},
    {KeyScope::Menu, "foldAll", ""},
    {KeyScope::Menu, "unfoldAll", "Alt+Shift+Right"},
};

// As it is by default, this is also the answer for an unknown name: no keys, and the scope Menu. A
// caller that must tell such a name from a real one can't do so by its scope.
struct Entry {
    KeyScope scope = KeyScope::Menu;
    QList<QKeySequence> keys;
};

class Table {
public:
    Table()
    {
        for (const auto &motion : motions) {
            const QString name = QString::fromLatin1(motion.command), keys = QString::fromLatin1(motion.keys);
            add(KeyScope::Text, name, keys);
            // "moveWordLeft" on Ctrl+Left gives "moveWordLeftAndModifySelection" on
            // Shift+Ctrl+Left. Shift is put before the whole text once, so a motion can have only
            // one key: a second would be filed without Shift, where the plain motion already has
            // it. An empty text stays empty, as "Shift+" alone is no key.
            add(KeyScope::Text, name + u"AndModifySelection"_s, keys.isEmpty() ? keys : u"Shift+"_s + keys);
        }
        for (const Row &row : rows)
            add(row.scope, QString::fromLatin1(row.command), QString::fromLatin1(row.keys));
    }

    QStringList names;
    QHash<QString, Entry> entries;
    // The index is the number of the KeyScope, so another scope needs a larger array here.
    QHash<int, QString> commands[3]; ///< by scope and key

private:
    void add(KeyScope scope, const QString &name, const QString &keys)
    {
        Entry entry{scope, {}};
        // Skipping empty parts lets an empty text give no keys; otherwise it would give one empty
        // part, which the check below refuses.
        for (const QString &text : keys.split(u' ', Qt::SkipEmptyParts)) {
            const QKeySequence key = QKeySequence::fromString(text, QKeySequence::PortableText);
            // Checks for unreadable and doubled keys, in debug builds only. In a release build a
            // doubled key would go to the later command without a word, because insert() replaces,
            // while keys() would still name it for both.
            Q_ASSERT(!key.isEmpty() && !commands[int(scope)].contains(key[0].toCombined()));
            entry.keys.append(key);
            // toCombined() packs the key and its modifiers into one number. command() has to build
            // its number in the same way, or nothing is found.
            commands[int(scope)].insert(key[0].toCombined(), name);
        }
        // A doubled name would lose its first keys and scope in `entries`, yet stand twice in
        // `names`.
        Q_ASSERT(!entries.contains(name));
        entries.insert(name, entry);
        names.append(name);
    }
};

// Built at the first call and kept until the program ends, so the callers can read from the
// reference without copying the table.
const Table &table()
{
    static const Table table;
    return table;
}

} // namespace

QList<QKeySequence> CommandKeys::keys(const QString &command) { return table().entries.value(command).keys; }

QString CommandKeys::text(const QString &command)
{
    const QList<QKeySequence> all = keys(command);
    return all.isEmpty() ? QString() : all.front().toString(QKeySequence::PortableText);
}

QString CommandKeys::command(const QKeyEvent &event, KeyScope scope)
{
    int key = event.key();
    // Shift is still among the event's modifiers, so after the change of key this matches the row
    // with "Shift+Tab".
    if (key == Qt::Key_Backtab) // what Shift+Tab arrives as
        key = Qt::Key_Tab;
    // No row names these two modifiers, and the number must match exactly. Enter on the number
    // pad, for one, would miss "Enter" if its modifier stayed.
    const Qt::KeyboardModifiers modifiers = event.modifiers() & ~(Qt::KeypadModifier | Qt::GroupSwitchModifier);
    // Without a match the hash gives an empty string. Only the given scope is searched:
    // Ctrl+Backspace is "deleteWordBackward" in Text and "trashSelection" in Menu, so the caller
    // decides which scope is asked first.
    return table().commands[int(scope)].value(QKeyCombination(modifiers, Qt::Key(key)).toCombined());
}

QStringList CommandKeys::all() { return table().names; }
KeyScope CommandKeys::scope(const QString &command) { return table().entries.value(command).scope; }
