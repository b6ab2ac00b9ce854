/*
 * Prints what the window shows as single lines that begin with "LIVE" and the moment's name. The
 * three reports pass a describing function to tell, which looks up the active note when the report
 * runs and prints a fixed message if there is none. Places are converted to window coordinates
 * before they are printed, so that lines from both editors can be compared.
 */
#include "diagnostics/LiveReport.h"

#include "core/session/DocumentSession.h"
#include "tools/PrintLine.h"
#include "ui/app/Application.h"
#include "ui/app/EditorHeader.h"
#include "ui/editor-classic/ClassicManner.h"
#include "ui/writing/EditorView.h"
#include "ui/navigation/NoteListView.h"
#include "ui/text/TextSurface.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QFileInfo>
#include <QScrollBar>
#include <QSplitter>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// `describe` has the open note to tell of.
template<typename Describe>
void tell(Application &application, const QString &moment, const Describe &describe)
{
    // The description is made and printed before this returns, which is why the callers' lambdas
    // may capture by reference.
    const DocumentSession *note = application.workspace().openNotes().active();
    printLine(u"LIVE "_s + moment + u": "_s + (note ? describe(*note) : u"エディタが見つからない"_s));
}

QString editorName() { return chosenManner() == classicManner() ? u"今のエディタ"_s : u"新しいエディタ"_s; }

// Without entries the result is [] and not [""], so an empty list differs from one empty entry.
// Entries a and b give ["a", "b"].
QString inBrackets(const QStringList &entries) { return entries.isEmpty() ? u"[]"_s : u"[\""_s + entries.join(u"\", \""_s) + u"\"]"_s; }

QString described(const NoteListView &list)
{
    const QModelIndexList rows = list.selectionModel()->selectedRows();
    // The strong colour needs both the focus and an active window; a selection in a list that
    // lacks either is reported as pale. Without a selection the row is -1.
    const QString colour = rows.isEmpty() ? u"なし"_s : list.hasFocus() && list.isActiveWindow() ? u"濃い色"_s : u"薄い色"_s;
    return u"行 %1 件・選んでいる行 %2（%3）"_s.arg(list.model()->rowCount()).arg(rows.isEmpty() ? -1 : rows.first().row()).arg(colour);
}

// The cast is to a reference, so an editor that is no EditorView throws std::bad_cast here instead
// of giving null.
QAbstractScrollArea &areaOf(const DocumentSession &note) { return *dynamic_cast<EditorView &>(note.editor()).editorScrollView(); }

} // namespace

void LiveReport::lists(Application &application, const QString &moment)
{
    tell(application, moment, [&](const DocumentSession &note) {
        QStringList lists;
        for (const NoteListView *list : application.window().findChildren<NoteListView *>())
            lists.append(described(*list));
        const QWidget *input = application.window().focusWidget();
        // All five values go into one call of arg, which fills the places in a single pass. A file
        // name with "%1" in it is therefore printed as it is; chained calls would take it for a
        // place to fill.
        return u"%1 / 一覧 %2 / 未保存 %3 / 入力を受けている部品 %4 / メモ %5"_s.arg(
            editorName(), inBrackets(lists), note.isDirty() ? u"true"_s : u"false"_s,
            input ? QString::fromLatin1(input->metaObject()->className()) : u"なし"_s, QFileInfo(note.file()).fileName());
    });
}

void LiveReport::firstLine(Application &application, const QString &moment)
{
    tell(application, moment, [&](const DocumentSession &note) {
        const QAbstractScrollArea &area = areaOf(note);
        TextSurface &text = *dynamic_cast<EditorView &>(note.editor()).textSurface();
        const QPointF origin = text.textOrigin();
        // The frame is in the flow's own coordinates, and adding the origin turns it into the
        // surface's, which mapTo needs. Without a frame the empty rectangle leaves the origin
        // itself as the reported place.
        const QPointF line = text.flow().frameFor(0).value_or(QRectF()).topLeft() + origin;
        const QPointF inWindow = text.mapTo(&application.window(), line);
        const auto number = [](qreal value) { return QString::number(value, 'f', 1); };
        // Relative to the area's parent, unlike the first figures of the line, which are measured
        // from the window.
        const QRect frame = area.geometry();
        return u"%1 / 最初の行の上端 ウインドウの上から %2 / 左端 %3 / スクロール位置 %4 / 上の余白(入れ物) %5 / 文字の原点 (%6, %7) / "_s.arg(
                   editorName(), number(inWindow.y()), number(inWindow.x()), number(area.verticalScrollBar()->value()),
                   number(area.viewport()->y()), number(origin.x()), number(origin.y()))
            + u"部品の枠 y %1 高さ %2 / 入れ物の枠 {{%3, %4}, {%5, %6}} / 縁 %7"_s.arg(number(text.y()), number(text.height()))
                  .arg(frame.x()).arg(frame.y()).arg(frame.width()).arg(frame.height()).arg(area.frameShape());
    });
}

void LiveReport::buttons(Application &application, const QString &moment)
{
    tell(application, moment, [&](const DocumentSession &note) {
        QWidget &window = application.window();
        QStringList columns;
        if (const auto *splitter = window.findChild<QSplitter *>()) {
            // A hidden column is listed with its width and a mark, so the positions in the list
            // still match the splitter's.
            for (int i = 0; i < splitter->count(); ++i)
                columns.append(QString::number(splitter->widget(i)->width()) + (splitter->widget(i)->isHidden() ? u"(隠)"_s : QString()));
        }
        QList<QRect> places;
        for (const EditorHeader *header : window.findChildren<EditorHeader *>()) {
            for (const QAbstractButton *button : header->findChildren<QAbstractButton *>()) {
                // Buttons that are hidden, or whose header is, take up no room that could be seen
                // and are left out.
                if (button->isVisible())
                    places.append({button->mapTo(&window, QPoint()), button->size()});
            }
        }
        // findChildren follows the tree of objects, not the layout, so the buttons are put in
        // order from left to right.
        std::ranges::stable_sort(places, {}, &QRect::left);
        QStringList parts;
        // The second figure is the first pixel after the button: one at 40 that is 28 wide gives
        // 40〜68. If the next starts below 68, the two overlap.
        for (const QRect &place : places)
            parts.append(u"%1〜%2"_s.arg(place.x()).arg(place.x() + place.width()));
        return u"%1 / ウインドウ %2 / 列 %3 / エディタの左端 %4 / ツールバーの部品 %5"_s.arg(editorName().first(1)).arg(window.frameGeometry().width())
            .arg(inBrackets(columns)).arg(areaOf(note).mapTo(&window, QPoint()).x()).arg(inBrackets(parts));
    });
}
