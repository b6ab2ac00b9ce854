/*
 * Takes a picture of a note in the classic editor, after input that environment variables
 * describe. The colours are set before the editor is built. Then a table cell is written in, then
 * the text at the caret, and after an optional wait the layout is completed and the view grabbed.
 * Everything acts on one probe, so each step finds what the earlier ones left behind.
 */
#include "diagnostics/ClassicPicture.h"

#include "base/AppIdentity.h"
#include "diagnostics/EditorProbe.h"
#include "diagnostics/SelfTest.h"
#include "tools/NoteOperand.h"
#include "tools/PrintLine.h"
#include "ui/theme/Appearance.h"
#include "ui/theme/SuggestionPanel.h"

#include <QAbstractScrollArea>
#include <QCoreApplication>
#include <QDir>
#include <QEventLoop>
#include <QFileInfo>
#include <QKeyEvent>
#include <QPainter>
#include <QPixmap>
#include <QTimer>

using namespace Qt::StringLiterals;
using AppIdentity::environment;

namespace {

constexpr QSize viewSize(900, 1400);
// A longer note is cut off here, so that the picture stays of a bearable size.
constexpr int greatestHeight = 4000;

void complete(EditorProbe &probe)
{
    emit probe.input().textChanged(); // suggestions come where something was written
    QCoreApplication::processEvents();
    const auto *suggestions = probe.view().window()->findChild<SuggestionPanel *>();
    if (!suggestions || !suggestions->isVisible())
        return;
    // Sent as a key event to whatever has the input, as a keyboard would do it. Without a visible
    // panel this isn't reached, so no line break gets into the note by mistake.
    QKeyEvent event(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QCoreApplication::sendEvent(&probe.input(), &event);
}

// Takes the keys one after the other, split at the commas: "enter,abc,delete" breaks the line,
// types abc and deletes one character again. Empty parts are left out, and a comma itself can't be
// typed this way.
void press(EditorProbe &probe, const QString &keys)
{
    static const QHash<QString, QString> commands = {
        {u"enter"_s, u"insertNewline"_s}, {u"delete"_s, u"deleteBackward"_s}, {u"tab"_s, u"insertTab"_s}, {u"backtab"_s, u"insertBacktab"_s},
        {u"up"_s, u"moveUp"_s}, {u"down"_s, u"moveDown"_s}, {u"left"_s, u"moveLeft"_s}, {u"right"_s, u"moveRight"_s},
        {u"home"_s, u"moveToBeginningOfLine"_s},
    };
    for (const QString &key : keys.split(u',', Qt::SkipEmptyParts)) {
        if (key == u"complete") {
            complete(probe);
        } else if (commands.contains(key)) {
            probe.perform(commands[key]);
        } else {
            probe.type(key);
        }
        QCoreApplication::processEvents(); // suggestions come a moment later
    }
}

void writeInTable(EditorProbe &probe)
{
    const auto cell = environment(u"TABLE_CELL"_s);
    if (!cell)
        return;
    try {
        probe.clickCell(*cell);
    } catch (const SelfTest::Missing &) {
        // Without such a cell its text and keys are left out too, but the picture is still taken.
        return;
    }
    if (const auto text = environment(u"TABLE_TEXT"_s))
        probe.type(*text);
    press(probe, environment(u"TABLE_KEYS"_s).value_or(QString()));
}

void writeAtCaret(EditorProbe &probe)
{
    const auto place = environment(u"CARET"_s);
    if (!place)
        return;
    probe.view().takeInput(); // it may be in a table
    // The first occurrence counts, and the caret goes to the end of the line that holds it. When
    // the text isn't found, the caret stays where it was, and the keys are pressed there.
    if (const qsizetype found = probe.text().indexOf(*place); found >= 0)
        probe.view().setSelectedRange({probe.context().lines.lineAt(found).contentEnd(), 0});
    press(probe, environment(u"KEYS"_s).value_or(QString()));
    QString text;
    // QDebug puts a QString in quotes and escapes its line breaks, so the whole note is printed as
    // one line.
    QDebug(&text).nospace() << u"本文: "_s.toUtf8().constData() << probe.text();
    printLine(text + u" カーソル: %1"_s.arg(probe.selection().location));
}

void wait()
{
    bool isNumber = false;
    const double seconds = environment(u"SNAPSHOT_WAIT"_s).value_or(QString()).toDouble(&isNumber);
    if (!isNumber)
        return;
    // A running event loop instead of a sleep: timers and repaints go on meanwhile. "0.5" waits
    // 500 ms; without a number the function has already returned.
    QEventLoop loop;
    QTimer::singleShot(int(seconds * 1000), &loop, &QEventLoop::quit);
    loop.exec();
}

void printLayout(EditorProbe &probe)
{
    const auto part = environment(u"DEBUG_GLYPHS"_s);
    // Nothing is printed when no text is asked for, when it isn't in the note, or when the flow
    // has no line for that place.
    const qsizetype found = part ? probe.text().indexOf(*part) : -1;
    const auto line = found < 0 ? std::nullopt : probe.view().flow().lineFor(found);
    if (!line)
        return;
    const StyledParagraph &paragraph = (*line)->paragraph();
    const ParagraphStyle &style = paragraph.style;
    printLine(u"style firstLineHeadIndent=%1 headIndent=%2 tabStops=%3 defaultTab=%4"_s
                  .arg(style.firstLineIndent).arg(style.headIndent).arg(style.tabStops.size()).arg(style.tabInterval));
    const QRectF frame = line->frame();
    printLine(u"lineFrag=(%1, %2, %3, %4)"_s.arg(frame.x()).arg(frame.y()).arg(frame.width()).arg(frame.height()));
    // At most the first eight characters of the line; `place` counts within the line, so its start
    // is added to read from the note.
    for (qsizetype place = 0; place < std::min<qsizetype>(8, paragraph.text().size()); ++place) {
        const CharStyle &look = paragraph.styleAt(place);
        printLine(u"char %1 x=%2 hidden=%3 font=%4 %5"_s.arg(probe.text()[line->range.location + place]).arg((*line)->xOf({place}))
                      .arg(int(look.hidden)).arg(look.font.family()).arg(look.font.pixelSize()));
    }
}

void markCaret(EditorProbe &probe, QPixmap &picture)
{
    const QRectF caret = probe.view().caretRect();
    // At least 16 high, so that even a very low caret can be seen. The view's coordinates fit the
    // picture because it was grabbed from the view's corner.
    QPainter(&picture).fillRect(QRectF(caret.topLeft(), QSizeF(2, std::max(caret.height(), 16.0))), Qt::red);
    printLine(u"カーソルの位置: x=%1 y=%2"_s.arg(caret.x()).arg(caret.y()));
}

} // namespace

bool ClassicPicture::write(const QString &note, const QString &picture)
{
    const auto text = NoteOperand::open(note);
    if (!text)
        return false;
    Appearance::shared().force({.dark = environment(u"DARK"_s) == u"1"});
    const QDir folder = QFileInfo(note).absoluteDir();
    const qsizetype firstLine = text->indexOf(u'\n');
    // The caret starts on the second line: with "# A\nb" the break is at 3 and the caret at 4. A
    // note of a single line gets it at its end.
    EditorProbe probe(*text, {firstLine < 0 ? text->size() : firstLine + 1, 0}, SyntaxReveal::Mode::Hidden, folder.path(), true, classicManner);
    // `folder` is captured by reference; it is declared before the probe and so outlives it.
    probe.sources.noteNames = [&folder] { return folder.entryList({u"*.md"_s}, QDir::Files).replaceInStrings(u".md"_s, QString()); };
    probe.editor().editorScrollView()->resize(viewSize);

    writeInTable(probe);
    writeAtCaret(probe);
    wait();
    QCoreApplication::processEvents();
    // Keys and waiting may have changed the text, so the layout is completed once more before it
    // is printed and grabbed.
    probe.view().flow().ensureAll();
    printLayout(probe);
    QPixmap shown = probe.view().grab({0, 0, viewSize.width(), std::min(probe.view().height(), greatestHeight)});
    if (environment(u"CARET"_s))
        markCaret(probe, shown);
    return shown.save(picture, "PNG");
}
