// A letter typed in the middle of a long note in the classic editor, beside Qt's plain text view.

#include "bench/TypingTimes.h"
#include "tools/LongTexts.h"
#include "ui/editor-classic/ClassicManner.h"
#include "ui/note-editor/EditorController.h"
#include "ui/text/TextSurface.h"

#include <QAbstractScrollArea>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

constexpr QSize viewSize(800, 900);

// Puts an empty selection before the first line break at or after the middle, so letters are added
// at the end of a line. Events are handled before the typing starts, so that showing the view and
// scrolling to the caret don't count as typing.
TypingTimes::Times typeInEditor(const QString &text)
{
    EditorController editor({.text = text, .hasTitleLine = true}, classicManner);
    editor.editorScrollView()->resize(viewSize);
    editor.editorScrollView()->show();
    TextSurface &view = *editor.textSurface();
    view.takeInput();
    view.setSelectedRange({text.indexOf(u'\n', text.size() / 2), 0});
    view.scrollRangeToVisible(view.selectedRange());
    QApplication::processEvents();
    return TypingTimes::type(&view);
}

} // namespace

int main(int argc, char **argv)
{
    const QApplication application(argc, argv);
    for (const auto &[name, text] : {std::pair("plain", LongTexts::plain()), {"formatted", LongTexts::formatted()}}) {
        // The median keeps single slow letters from deciding the result. The plain view gets the
        // same size as the editor; the limit of 2 is only printed, and nothing fails above it.
        const double letter = typeInEditor(text).median;
        const double plain = TypingTimes::typeInPlainTextEdit(text, EditorStyle().body, viewSize).median;
        std::printf("%s: a typed letter %.2f ms; QPlainTextEdit %.2f ms: %.2f times (at most 2)\n", name, letter, plain, letter / plain);
    }
}
