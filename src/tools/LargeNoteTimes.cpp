/*
 * Opens one note in an editor that stays off the screen and prints how long opening, the first
 * layout, typing in the middle and the parts of that work take. The steps share one editor and
 * their order matters: the typing changes its text, so the later figures are for the note with the
 * typed letters in it.
 */
#include "tools/LargeNoteTimes.h"

#include "core/markdown/MarkdownText.h"
#include "core/notes/NoteFile.h"
#include "core/session/TextStats.h"
#include "tools/TimedLine.h"
#include "ui/editor-classic/ClassicManner.h"
#include "ui/note-editor/EditorController.h"
#include "ui/text/TextSurface.h"

#include <QAbstractScrollArea>
#include <QFileInfo>

using namespace Qt::StringLiterals;

void LargeNoteTimes::print(const QString &path)
{
    const auto note = NoteFile::read(path);
    if (!note)
        return;
    printLine(u"大きいメモ: %1 文字"_s.arg(note->text.size()));
    // Optional, so that the construction falls inside the timed call and the editor still lives on
    // after it.
    std::optional<EditorController> editor;
    timed(u"大きいメモを開く（全体の装飾）"_s, [&] {
        editor.emplace(NoteEditorSetup{.text = note->text,
                                       .folder = QFileInfo(path).absolutePath(),
                                       .hasTitleLine = true},
                       classicManner);
    });
    // Has to be set before show(): the view is then laid out at 900 by 800 with no window
    // appearing.
    editor->editorScrollView()->setAttribute(Qt::WA_DontShowOnScreen);
    editor->editorScrollView()->resize(900, 800);
    editor->editorScrollView()->show();
    TextSurface &view = *editor->textSurface();
    timed(u"最初のレイアウト"_s, [&view] { view.flow().ensureAll(); });

    const TextRange middle{note->text.size() / 2, 0};
    const auto layOut = [&view] { view.flow().ensure(view.selectedRange()); };
    view.setSelectedRange(middle);
    bool isNumber = false;
    // Zero, a negative number or a word also leaves 40.
    const int asked = qEnvironmentVariableIntValue("PERF_KEYS", &isNumber), keys = isNumber && asked > 0 ? asked : 40;
    // The loop is timed as a whole and then divided: 800 ms for 40 letters prints 20.
    printTime(u"1文字入力あたり（大きいメモ）"_s, Stopwatch::milliseconds([&] {
        for (int i = 0; i < keys; ++i) {
            view.type(u"あ"_s);
            layOut();
        }
    }) / keys);
    timed(u"内訳: 全行の解析"_s, [&view] { DocumentStructure(view.text(), 0, {}, Dialect::Classic); });
    timed(u"内訳: 本文の比較（保存済みと）"_s, [&] { return editor->committedMarkdownText() == note->text; });
    timed(u"内訳: 本文の取り出し"_s, [&editor] { editor->committedMarkdownText(); });
    // Back to the offset that the loop started from.
    view.setSelectedRange(middle);
    timed(u"内訳: 1文字入力（レイアウトなし）"_s, [&view] { view.type(u"い"_s); });
    // Comes right after the letter typed without layout, so that there is a change left to lay
    // out.
    timed(u"内訳: レイアウト"_s, layOut);
    timed(u"文字数・語数の集計"_s, [&view] { TextStats::of(view.text()); });
    timed(u"目次の作成"_s, [&view] { MarkdownText::outline(view.text()); });
}
