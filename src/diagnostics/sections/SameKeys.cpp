#include "diagnostics/BothEditors.h"
#include "diagnostics/MarkedText.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"
#include "ui/commands/Commands.h"

#include <QCoreApplication>
#include <QRandomGenerator>

using namespace Qt::StringLiterals;

namespace {

/// Without quotes: only the newer editor knows the items of a list in them.
const QString sample = u"# 題\n本文です。**太字** と [[メモ]] と `コード`\n- りんご\n\t- みかん\n  - ぶどう\n\n1. 一\n2. 二\n\t1. 子\n3. 三\n- [ ] 一\n- [x] 二\n"
                       "\n## 見出し\n\n| a | b |\n| --- | --- |\n| 1 | 2 |\n\n---\n最後の行"_s;

/// Commands, and texts to type.
const QStringList keys = {
    u"moveLeft"_s, u"moveRight"_s, u"moveUp"_s, u"moveDown"_s, u"moveWordLeft"_s, u"moveToBeginningOfLine"_s, u"moveToEndOfLine"_s,
    u"moveRightAndModifySelection"_s, u"moveDownAndModifySelection"_s, u"insertNewline"_s, u"insertTab"_s, u"insertBacktab"_s,
    u"deleteBackward"_s, u"deleteForward"_s, u"deleteWordBackward"_s, u"undo"_s, u"redo"_s, u"mdBold"_s, u"mdHeading2"_s, u"mdBulletList"_s,
    u"mdTaskList"_s, u"mdMoveLineUp"_s, u"mdMoveLineDown"_s, u"「あ」"_s, u"「- 」"_s, u"「x 」"_s, u"「1. 」"_s,
};

/// What the note and its caret are after a key, and whether the key was taken at all.
QString press(EditorProbe &probe, const QString &key)
{
    bool isTaken = true;
    if (key.startsWith(u'「'))
        probe.type(key.sliced(1).chopped(1));
    else
        isTaken = Commands::send(CommandTable::named(key).value(), &probe.input());
    QCoreApplication::processEvents();
    return MarkedText::marked(probe.text(), probe.selection()) + (isTaken ? QString() : u"（効かない）"_s);
}

} // namespace

/// Whatever is pressed, both editors write the same.
void Sections::sameKeys()
{
    for (int walk = 1; walk <= 30; ++walk) {
        QRandomGenerator random{quint32(walk)};
        BothEditors note(sample);
        const TextRange start{random.bounded(int(sample.size())), 0};
        note.next.view().setSelectedRange(start);
        note.classic.view().setSelectedRange(start);
        QStringList pressed;
        QString now, other;
        while (pressed.size() < 60 && now == other) {
            const QString &key = keys[random.bounded(int(keys.size()))];
            if (key.endsWith(u"Selection") && note.next.editor().tables().cell())
                continue; // leaves the cell in the classic editor only
            pressed.append(key);
            now = press(note.classic, pressed.last());
            other = press(note.next, pressed.last());
        }
        SelfTest::report(u"どのキーを押しても、今のエディタと同じ本文になる（%1）"_s.arg(walk), now == other,
                         u"%1 から %2: 今 %3 / 新 %4"_s.arg(start.location).arg(pressed.join(u' '), now, other));
    }
}
