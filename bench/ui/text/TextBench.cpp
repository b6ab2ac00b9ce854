/*
 * Times the text surface by itself, without the editor on top, against bare layouts and
 * QPlainTextEdit. `TextStore` holds the text, `Client` turns each line into a styled paragraph for
 * `TextFlow`, and `TextSurface` shows the flow in a scroll area; `Opened` ties them together.
 * `measure` compares opening, typing in the middle, typing in ten times the text, and scrolling.
 */
#include "bench/TypingTimes.h"
#include "tools/LongTexts.h"
#include "ui/text/TextFlow.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QScrollBar>

#include <cstdio>

using namespace Qt::StringLiterals;
using namespace TypingTimes;

namespace {

constexpr QSize viewSize(800, 900);

QFont bodyFont(int pixels = 16)
{
    QFont font(u"Noto Sans CJK JP"_s);
    font.setPixelSize(pixels);
    return font;
}

/// About what an editor does with a line: hides markup, larger headings, bold words.
class Client : public FlowClient {
public:
    explicit Client(TextStore &store)
        : m_store(store)
    {
    }
    StyledParagraph paragraph(TextRange line) override
    {
        const QString text = m_store.view(line).toString();
        const bool heading = text.startsWith(u"## ");
        StyledParagraph paragraph(text, {heading ? m_heading : m_body, Qt::black});
        paragraph.style.lineHeight = heading ? 36 : 26;
        paragraph.style.spaceAfter = 8;
        if (heading)
            paragraph.hide({0, 3});
        // Goes from pair to pair. In `a **b** c` the marks at 2 and 5 are hidden, the letter at 4
        // becomes bold, and the search goes on at 7. Marks without a partner stay visible.
        for (qsizetype at = text.indexOf(u"**"); at >= 0;) {
            const qsizetype end = text.indexOf(u"**", at + 2);
            if (end < 0)
                break;
            paragraph.hide({at, 2});
            paragraph.hide({end, 2});
            paragraph.restyle(TextRange::between(at + 2, end), [](CharStyle &style) { style.font.setBold(true); });
            at = text.indexOf(u"**", end + 2);
        }
        return paragraph;
    }

private:
    TextStore &m_store;
    // Made once, as `paragraph` runs for line after line and would otherwise build a font each
    // time.
    QFont m_body = bodyFont();
    QFont m_heading = bodyFont(24);
};

/// A note in a window, from an empty one to all lines laid out and the first picture.
struct Opened {
    // The order matters: `client` and `flow` refer to what is declared above them, and `area` goes
    // first on destruction, while the store and flow that its surface was given still exist.
    TextStore store;
    Client client{store};
    TextFlow flow{store, client};
    TextScrollArea area;
    double time = 0;

    explicit Opened(const QString &text)
    {
        auto *surface = new TextSurface(store, flow);
        surface->setColors({Qt::white, Qt::black, Qt::blue, Qt::yellow, {}});
        area.setFrameStyle(0);
        area.setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff); // The program's own lies over the text.
        area.setSurface(surface);
        area.resize(viewSize);
        area.show();
        surface->takeInput();
        QApplication::processEvents();
        time = Stopwatch::milliseconds([&] {
            store.setText(text);
            // Called by hand, because the connection that does this after later edits is made once
            // the clock has stopped.
            flow.ensureAll();
            QApplication::processEvents();
        });
        // What an editor does later in the same turn, after each edit.
        QObject::connect(&store, &TextStore::settled, &flow, &TextFlow::ensureAll, Qt::QueuedConnection);
    }

    Times typeInTheMiddle()
    {
        // An empty selection at the first line break after the middle, so the text must have one
        // there.
        area.surface()->setSelectedRange({store.text().indexOf(u'\n', store.length() / 2), 0});
        area.verticalScrollBar()->setValue(int(area.surface()->caretRect().top()) - 400);
        QApplication::processEvents();
        return type(area.surface());
    }

    // Moves 700 pixels at a time in a view 900 high, so 200 stay in sight and the rest is new. A
    // maximum of 1,500 gives three frames, at 0, 700 and 1,400.
    Times scroll()
    {
        QList<double> times;
        const int end = area.verticalScrollBar()->maximum();
        for (int y = 0; y < end; y += 700) {
            times.append(Stopwatch::milliseconds([&] {
                area.verticalScrollBar()->setValue(y);
                QApplication::processEvents();
            }));
        }
        return summary(times);
    }
};

void print(const char *what, const Times &times)
{
    std::printf("  %-34s median %6.2f   p95 %6.2f   longest %6.2f ms\n", what, times.median, times.p95, times.longest);
}

void measure(const char *name, const QString &text, const QString &tenfold)
{
    std::printf("%s: %lld units\n", name, static_cast<long long>(text.size()));
    // A round that isn't counted, as the first one also pays for loading the font.
    bareLayouts(text, bodyFont(), viewSize.width());
    QList<double> bare;
    QList<double> opening;
    for (int i = 0; i < 5; ++i) {
        bare.append(bareLayouts(text, bodyFont(), viewSize.width()));
        opening.append(Opened(text).time);
    }
    const double ratio = summary(opening).median / summary(bare).median;
    std::printf("  opening %.1f ms, bare layouts %.1f ms: %.2f times\n", summary(opening).median, summary(bare).median, ratio);

    Opened note(text);
    const Times letter = note.typeInTheMiddle();
    print("a typed letter", letter);
    print("... in QPlainTextEdit", typeInPlainTextEdit(text, bodyFont(), viewSize));
    Opened longNote(tenfold);
    const Times tenfoldLetter = longNote.typeInTheMiddle();
    print("... with ten times the text", tenfoldLetter);
    // Near 1 if the cost of a letter doesn't depend on the length of the note.
    std::printf("  ten times the text: %.2f times\n", tenfoldLetter.median / letter.median);
    print("a frame while scrolling", note.scroll());
}

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    measure("long note", LongTexts::plain(), LongTexts::plain(880'000));
    measure("note dense with formatting", LongTexts::formatted(), LongTexts::formatted(880'000));
}
