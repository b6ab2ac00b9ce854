/*
 * Times the opening of a note in the new editor and the typing of a letter in its middle, each
 * beside a simpler yardstick. Every sample builds a fresh window that first settles while empty,
 * then takes the whole text. Opening is compared with bare layouts of the same text, typing with a
 * plain text view, and typing once more in a longer text to show whether the cost grows with the
 * length.
 */
#include "bench/LongTexts.h"
#include "bench/TypingTimes.h"
#include "ui/editor-next/EditorTextView.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QScrollBar>

#include <cstdio>

using namespace TypingTimes;

namespace {

constexpr QSize viewSize(800, 900);
constexpr qreal columnWidth = 640;

/// A note in a window.
struct Opened {
    // Declared before the area, because members are destroyed in reverse: the area goes first, and
    // the editor its surface was built on outlives it.
    MarkdownEditor editor{EditorStyle()};
    TextScrollArea area;
    double time = 0; ///< From an empty window to everything styled and laid out, and the first picture.

    explicit Opened(const QString &text)
    {
        editor.setSyntaxMode(SyntaxReveal::Mode::Editing);
        editor.setHasTitleLine(true);
        area.setFrameStyle(0);
        area.setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn); // The column keeps its width, as it does in the program.
        auto *view = new EditorTextView(editor);
        area.setSurface(view);
        area.resize(viewSize);
        area.show();
        view->takeInput();
        // Showing the empty window is finished here, so it isn't part of the time taken below.
        QApplication::processEvents();
        time = Stopwatch::milliseconds([&] {
            editor.replaceWholeText(text);
            QApplication::processEvents();
        });
    }

    double typeInTheMiddle()
    {
        area.surface()->setSelectedRange({editor.store().text().indexOf(u'\n', editor.store().length() / 2), 0});
        // Leaves the caret about 400 pixels below the upper edge of a view 900 high: a caret at
        // 50,000 scrolls to 49,600.
        area.verticalScrollBar()->setValue(int(area.surface()->caretRect().top()) - 400);
        QApplication::processEvents();
        return type(area.surface()).median;
    }
};

void measure(const char *name, const QString &text, const QString &tenfold)
{
    const QFont font = EditorStyle().body;
    // The result is dropped: what only a first run has to set up shall not weigh on the five that
    // count.
    bareLayouts(text, font, columnWidth);
    QList<double> bare;
    QList<double> opening;
    // Both kinds take turns, so a slow spell of the machine touches both. Each Opened is a
    // temporary that is gone before the next round.
    for (int i = 0; i < 5; ++i) {
        bare.append(bareLayouts(text, font, columnWidth));
        opening.append(Opened(text).time);
    }
    const double letter = Opened(text).typeInTheMiddle();
    const double plain = typeInPlainTextEdit(text, font, viewSize).median;
    std::printf("%s: %lld units\n", name, static_cast<long long>(text.size()));
    const double opened = summary(opening).median;
    const double laidOut = summary(bare).median;
    std::printf("  opening         %7.2f ms; bare layouts   %7.2f ms: %.2f times\n", opened, laidOut, opened / laidOut);
    std::printf("  a typed letter  %7.2f ms; QPlainTextEdit %7.2f ms: %.2f times\n", letter, plain, letter / plain);
    std::printf("  ... in ten times the text %7.2f ms\n", Opened(tenfold).typeInTheMiddle());
}

} // namespace

int main(int argc, char **argv)
{
    // Must come before the application, whose constructor chooses the platform plugin.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    measure("long note", LongTexts::plain(), LongTexts::plain(880'000));
    measure("note dense with formatting", LongTexts::formatted(), LongTexts::formatted(880'000));
}
