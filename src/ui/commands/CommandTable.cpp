/*
 * Answers what is asked about a command from one constant array. Its rows and the values of
 * `Command` come from the same list, so a command's value is the index of its row. Titles, names
 * and key sequences are made afresh on each call. Only the way back, from a pressed key to its
 * command, is kept in hashes, one for each scope, all built when a key is first looked up.
 */
#include "ui/commands/CommandTable.h"

#include "base/InterfaceText.h"

#include <QHash>
#include <QKeyEvent>

using namespace Qt::StringLiterals;

namespace {

struct Row {
    const char *name;
    KeyScope scope;
    // Portable key texts with spaces between them, so "Ctrl+G F3" would mean two sequences, not
    // one of two steps.
    const char *keys;
    QStringView title, symbol;
};

constexpr Row rows[] = {
#define COMMAND(name, scope, ...) {#name, KeyScope::scope, __VA_ARGS__},
#include "ui/commands/CommandTable.def"
};

const Row &row(Command command) { return rows[std::size_t(command)]; }

using Keys = QHash<int, Command>;

Keys keysOf(KeyScope scope)
{
    Keys keys;
    for (const Command command : CommandTable::all()) {
        if (CommandTable::scope(command) != scope)
            continue;
        for (const QKeySequence &key : CommandTable::keys(command)) {
            // Only the first step of a sequence counts. Within a scope it must belong to one
            // command, as a second insert would replace the first; different scopes may share a
            // key.
            Q_ASSERT(!key.isEmpty() && !keys.contains(key[0].toCombined()));
            keys.insert(key[0].toCombined(), command);
        }
    }
    return keys;
}

const Keys &keysIn(KeyScope scope)
{
    // In the order of `KeyScope`, whose values are the indices here.
    static const Keys keys[] = {keysOf(KeyScope::Text), keysOf(KeyScope::Cell), keysOf(KeyScope::Menu)};
    return keys[std::size_t(scope)];
}

} // namespace

QList<Command> CommandTable::all()
{
    QList<Command> commands;
    for (std::size_t place = 0; place < std::size(rows); ++place)
        commands.append(Command(place));
    return commands;
}

KeyScope CommandTable::scope(Command command) { return row(command).scope; }
QString CommandTable::name(Command command) { return QString::fromLatin1(row(command).name); }

std::optional<Command> CommandTable::named(QStringView name)
{
    const auto found = std::ranges::find_if(rows, [name](const Row &row) { return name == QLatin1StringView(row.name); });
    return found == std::end(rows) ? std::nullopt : std::optional(Command(found - rows));
}

QString CommandTable::title(Command command) { return interfaceText(row(command).title); }
QString CommandTable::symbol(Command command) { return row(command).symbol.toString(); }

QList<QKeySequence> CommandTable::keys(Command command)
{
    QList<QKeySequence> keys;
    for (const QString &key : QString::fromLatin1(row(command).keys).split(u' ', Qt::SkipEmptyParts))
        keys.append(QKeySequence::fromString(key, QKeySequence::PortableText));
    return keys;
}

QString CommandTable::keyText(Command command)
{
    const QList<QKeySequence> all = keys(command);
    return all.isEmpty() ? QString() : all.front().toString(QKeySequence::PortableText);
}

QString CommandTable::help(Command command, const QString &text)
{
    const QString shown = text.isEmpty() ? title(command) : text, keys = keyText(command);
    return keys.isEmpty() ? shown : shown + u'（' + keys + u'）';
}

std::optional<Command> CommandTable::ofKey(const QKeyEvent &event, KeyScope scope)
{
    int key = event.key();
    if (key == Qt::Key_Backtab) // what Shift+Tab arrives as
        key = Qt::Key_Tab;
    // The table has no such modifiers: without this, Ctrl+5 from the keypad would miss an entry
    // for Ctrl+5. Shift stays, so Backtab is found as Shift+Tab.
    const Qt::KeyboardModifiers modifiers = event.modifiers() & ~(Qt::KeypadModifier | Qt::GroupSwitchModifier);
    const auto found = keysIn(scope).constFind(QKeyCombination(modifiers, Qt::Key(key)).toCombined());
    return found == keysIn(scope).cend() ? std::nullopt : std::optional(*found);
}
