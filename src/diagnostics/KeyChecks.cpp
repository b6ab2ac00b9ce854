#include "diagnostics/KeyChecks.h"

#include "diagnostics/EditorProbe.h"
#include "diagnostics/MarkedText.h"
#include "diagnostics/SelfTest.h"
#include "ui/text/TextSurface.h"

#include <QHash>
#include <QRegularExpression>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

QString commandOf(const QString &key)
{
    static const QHash<QString, QString> commands = {
        {u"←"_s, u"moveLeft"_s}, {u"→"_s, u"moveRight"_s}, {u"↑"_s, u"moveUp"_s}, {u"↓"_s, u"moveDown"_s},
        {u"⇧←"_s, u"moveLeftAndModifySelection"_s}, {u"⇧→"_s, u"moveRightAndModifySelection"_s},
        {u"⌥←"_s, u"moveWordLeft"_s}, {u"⌥→"_s, u"moveWordRight"_s},
        {u"⌫"_s, u"deleteBackward"_s}, {u"⌦"_s, u"deleteForward"_s},
        {u"⌥⌫"_s, u"deleteWordBackward"_s}, {u"⌘⌫"_s, u"deleteToBeginningOfLine"_s},
        {u"⌘A"_s, u"selectAll"_s}, {u"改行"_s, u"insertNewline"_s}, {u"⇥"_s, u"insertTab"_s}, {u"⇧⇥"_s, u"insertBacktab"_s},
    };
    return commands.value(key, key);
}

void press(EditorProbe &probe, const QString &key)
{
    static const QRegularExpression withText(u"^(.*)[「(](.*)[」)]$"_s, QRegularExpression::DotMatchesEverythingOption);
    const QRegularExpressionMatch match = withText.match(key);
    const QString kind = match.captured(1), text = match.captured(2);
    if (key == u"全部たたむ")
        probe.editor().foldAll();
    else if (key == u"全部広げる")
        probe.editor().unfoldAll();
    else if (!match.hasMatch())
        probe.perform(commandOf(key));
    else if (kind == u"たたむ")
        probe.toggleFold(text);
    else if (kind == u"貼る")
        probe.paste(text);
    else if (kind == u"変換")
        probe.view().setMarkedText(text, {text.size(), 0});
    else
        probe.type(text);
}

QString shown(const EditorProbe &probe)
{
    QMap<qsizetype, QString> marks;
    const TextRange selection = probe.selection();
    marks[selection.location] += u'‸';
    if (!selection.isEmpty())
        marks[selection.end()] += u'‸';
    for (const TextRange hidden : probe.foldedText()) {
        marks[hidden.location] += u'⟦';
        marks[hidden.end()].prepend(u'⟧');
    }
    QString text = probe.text();
    for (auto mark = marks.end(); mark != marks.begin();) {
        --mark;
        text.insert(mark.key(), mark.value());
    }
    return text;
}

/// The first line that stands elsewhere than in the same note opened anew.
QString misplacedLine(EditorProbe &probe, SyntaxReveal::Mode symbols)
{
    if (probe.editor().isComposingText() || !probe.foldedText().isEmpty())
        return {};
    EditorProbe reopened(probe.text(), probe.selection(), symbols);
    const QMap<qsizetype, qreal> tops = probe.lineTops(), expected = reopened.lineTops();
    for (auto line = expected.begin(); line != expected.end(); ++line) {
        if (std::abs(tops.value(line.key(), -1000) - line.value()) >= 0.5)
            return u" 位置 %1: 書いたあと %2 / 開き直し %3"_s.arg(line.key()).arg(tops.value(line.key(), -1000)).arg(line.value());
    }
    return {};
}

} // namespace

void SelfTest::keys(const QList<KeyRow> &rows)
{
    for (const KeyRow &row : rows) {
        const MarkedText before = MarkedText::from(row.text);
        EditorProbe probe(before.text, before.selection.value_or(TextRange{before.text.size(), 0}), row.symbols);
        static const QRegularExpression key(uR"(\S*「[^」]*」|\S*\([^)]*\)|\S+)"_s);
        for (auto keys = key.globalMatch(row.keys); keys.hasNext();)
            press(probe, keys.next().captured());
        same(row.name, shown(probe) + misplacedLine(probe, row.symbols), row.expected);
    }
}
