#include "bench/LongTexts.h"
#include "ui/editor-next/NextNoteTextView.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QScrollBar>

#include <algorithm>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

constexpr QSize viewSize(800, 900);

double milliseconds(const QElapsedTimer &timer)
{
    return double(timer.nsecsElapsed()) / 1e6;
}

double median(QList<double> times)
{
    std::sort(times.begin(), times.end());
    return times[times.size() / 2];
}

/// From the key event to the painted picture, and whatever else the turn brings.
double type(QWidget *view)
{
    QList<double> times;
    for (int i = 0; i < 200; ++i) {
        QKeyEvent press(QEvent::KeyPress, i % 2 ? Qt::Key_A : 0, Qt::NoModifier, i % 2 ? u"a"_s : u"あ"_s);
        QElapsedTimer timer;
        timer.start();
        QApplication::sendEvent(view, &press);
        QApplication::processEvents();
        times.append(milliseconds(timer));
    }
    return median(times.mid(10));
}

double bareLayouts(const QString &text, const QFont &font)
{
    QElapsedTimer timer;
    timer.start();
    for (const QString &line : text.split(u'\n')) {
        QTextLayout layout(line, font);
        layout.beginLayout();
        for (QTextLine row = layout.createLine(); row.isValid(); row = layout.createLine())
            row.setLineWidth(640);
        layout.endLayout();
    }
    return milliseconds(timer);
}

/// A note in a window.
struct Opened {
    MarkdownEditor editor{EditorStyle()};
    TextScrollArea area;
    double time = 0; ///< From an empty window to everything styled and laid out, and the first picture.

    explicit Opened(const QString &text)
    {
        editor.setSyntaxMode(SyntaxReveal::Mode::Editing);
        editor.setHasTitleLine(true);
        area.setFrameStyle(0);
        area.setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn); // The column keeps its width, as it does in the program.
        auto *view = new NextNoteTextView(editor, true);
        area.setSurface(view);
        area.resize(viewSize);
        area.show();
        view->takeInput();
        QApplication::processEvents();
        QElapsedTimer timer;
        timer.start();
        editor.replaceWholeText(text);
        QApplication::processEvents();
        time = milliseconds(timer);
    }

    double typeInTheMiddle()
    {
        area.surface()->setSelectedRange({editor.store().text().indexOf(u'\n', editor.store().length() / 2), 0});
        area.verticalScrollBar()->setValue(int(area.surface()->caretRect().top()) - 400);
        QApplication::processEvents();
        return type(area.surface());
    }
};

double typeInPlainTextEdit(const QString &text, const QFont &font)
{
    QPlainTextEdit edit;
    edit.setFont(font);
    edit.resize(viewSize);
    edit.setPlainText(text);
    edit.show();
    QTextCursor cursor(edit.document());
    cursor.setPosition(int(text.indexOf(u'\n', text.size() / 2)));
    edit.setTextCursor(cursor);
    edit.centerCursor();
    QApplication::processEvents();
    return type(&edit);
}

void measure(const char *name, const QString &text, const QString &tenfold)
{
    const QFont font = EditorStyle().body;
    bareLayouts(text, font);
    QList<double> bare;
    QList<double> opening;
    for (int i = 0; i < 5; ++i) {
        bare.append(bareLayouts(text, font));
        opening.append(Opened(text).time);
    }
    const double letter = Opened(text).typeInTheMiddle();
    const double plain = typeInPlainTextEdit(text, font);
    std::printf("%s: %lld units\n", name, static_cast<long long>(text.size()));
    std::printf("  opening         %7.2f ms; bare layouts   %7.2f ms: %.2f times\n", median(opening), median(bare), median(opening) / median(bare));
    std::printf("  a typed letter  %7.2f ms; QPlainTextEdit %7.2f ms: %.2f times\n", letter, plain, letter / plain);
    std::printf("  ... in ten times the text %7.2f ms\n", Opened(tenfold).typeInTheMiddle());
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    measure("long note", LongTexts::plain(), LongTexts::plain(880'000));
    measure("note dense with formatting", LongTexts::formatted(), LongTexts::formatted(880'000));
}
