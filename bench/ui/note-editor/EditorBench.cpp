/*
 * Times a Markdown editor without a visible window and prints milliseconds, often beside a
 * yardstick: bare text layouts, QPlainTextEdit, the same note without tables, or a limit in
 * brackets. `Opened` puts a text in a shown window and keeps how long that took; the measuring
 * functions type in such windows or open several and take medians. Painting waits for the event
 * loop, so timed steps run `processEvents` before the clock stops, or that cost would be lost.
 * With an argument, `main` runs `measureBig` alone, which takes its note through a file and a
 * `DocumentSession`.
 */
#include "bench/ResidentMemory.h"
#include "bench/TypingTimes.h"
#include "core/session/DocumentSession.h"
#include "tools/LongTexts.h"
#include "ui/note-editor/EditorController.h"
#include "ui/note-editor/EditorTextView.h"
#include "ui/writing/EditorTools.h"
#include "ui/writing/table/TableEditor.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QFile>
#include <QMimeData>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QTest>

#include <cstdio>

using namespace Qt::StringLiterals;
using namespace TypingTimes;

namespace {

constexpr QSize viewSize(800, 900);
constexpr qreal columnWidth = 640;

/// A note in a window.
struct Opened {
    MarkdownEditor editor{EditorStyle()};
    TextScrollArea area;
    double time = 0; ///< From an empty window to everything styled and laid out, and the first picture.

    TableEditor *tables = nullptr; ///< None, and they are plain lines.

    // The window is shown and its events are handled before the clock starts, so the time covers
    // the text and not the making of an empty window.
    explicit Opened(const QString &text, bool showsTables = false)
    {
        editor.setSyntaxMode(SyntaxReveal::Mode::Editing);
        editor.setHasTitleLine(true);
        area.setFrameStyle(0);
        area.setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn); // The column keeps its width, as it does in the program.
        auto *view = new EditorTextView(editor);
        area.setSurface(view);
        if (showsTables) {
            auto tool = std::make_unique<TableEditor>(*view, [] {});
            // Taken before the move below: the view owns the tool from then on, and this pointer
            // is good as long as the view is.
            tables = tool.get();
            editor.blocks().addSource(tables->source());
            view->addTool(std::move(tool));
        }
        area.resize(viewSize);
        area.show();
        view->takeInput();
        QApplication::processEvents();
        time = Stopwatch::milliseconds([&] {
            editor.replaceWholeText(text);
            QApplication::processEvents();
        });
    }

    // The median for one letter. The text needs a line break in its second half, for the caret
    // goes to the first one found there.
    double typeInTheMiddle()
    {
        area.surface()->setSelectedRange({editor.store().text().indexOf(u'\n', editor.store().length() / 2), 0});
        // Puts the caret's line about 400 pixels below the top of the 900 pixel view, so that
        // there is text above and below it to paint.
        area.verticalScrollBar()->setValue(int(area.surface()->caretRect().top()) - 400);
        QApplication::processEvents();
        return type(area.surface()).median;
    }
};

void measure(const char *name, const QString &text, const QString &tenfold)
{
    const QFont font = EditorStyle().body;
    // This result is dropped: what is loaded on first use, such as glyphs, mustn't count in the
    // first of the five rounds.
    bareLayouts(text, font, columnWidth);
    QList<double> bare;
    QList<double> opening;
    // Both kinds are measured in turn, so that a machine that slows down meanwhile affects both
    // sides of the ratio.
    for (int i = 0; i < 5; ++i) {
        bare.append(bareLayouts(text, font, columnWidth));
        opening.append(Opened(text).time);
    }
    // A window of its own, as typing changes the text.
    const double letter = Opened(text).typeInTheMiddle();
    const double plain = typeInPlainTextEdit(text, font, viewSize).median;
    std::printf("%s: %lld units\n", name, static_cast<long long>(text.size()));
    const double opened = summary(opening).median;
    const double laidOut = summary(bare).median;
    std::printf("  opening         %7.2f ms; bare layouts   %7.2f ms: %.2f times\n", opened, laidOut, opened / laidOut);
    std::printf("  a typed letter  %7.2f ms; QPlainTextEdit %7.2f ms: %.2f times\n", letter, plain, letter / plain);
    std::printf("  ... in ten times the text %7.2f ms\n", Opened(tenfold).typeInTheMiddle());
}

// A Markdown table in which `rows` counts the header but not the line of dashes: `tableOf(4, 3)`
// gives a header, the dashes and three more rows. Row 2 has 2 × 3 = 6 at the end of its cell in
// column 3, counted from 0, so cells differ and can't all share one layout.
QString tableOf(int rows, int columns)
{
    QString text = u"| 見出し "_s.repeated(columns) + u"|\n"_s + u"| --- "_s.repeated(columns) + u"|\n"_s;
    for (int row = 1; row < rows; ++row) {
        for (int column = 0; column < columns; ++column)
            text += u"| %1行目の**文**と言葉%2 "_s.arg(row).arg(row * column);
        text += u"|\n"_s;
    }
    return text;
}

// The median of seven windows, each closed before the next one opens.
double openingTime(const QString &text, bool showsTables)
{
    QList<double> times;
    for (int i = 0; i < 7; ++i)
        times.append(Opened(text, showsTables).time);
    return summary(times).median;
}

void measureTables()
{
    const QString large = u"# 大きな表\n\n"_s + tableOf(1000, 4) + u"\n終わり\n"_s;
    QString small = u"# 小さな表\n\n"_s;
    // Each table has a sentence before it and an empty line after it, which keeps the twenty
    // apart; otherwise they would run together into one.
    for (int i = 0; i < 20; ++i)
        small += u"表の前の文がここにあります。\n\n"_s + tableOf(4, 3) + u'\n';
    std::printf("tables\n  opening one of 1,000 x 4           %7.2f ms (at most 250)\n", openingTime(large, true));
    const double shown = openingTime(small, true), plain = openingTime(small, false);
    std::printf("  opening twenty small ones         %7.2f ms; as plain lines %7.2f ms: %.2f times (at most 2)\n", shown, plain, shown / plain);

    Opened note(large, true);
    // The cast isn't checked. It relies on the first block of this note being its table, and on
    // `tables` having been added as a source, hence the `true` above.
    auto &table = static_cast<DrawnTable &>(*note.editor.blocks().all().first().block);
    note.tables->open(table, {500, 2}, TableEditor::Caret::End);
    QApplication::processEvents();
    // The letters go to the text of the open cell and not to the surface of the note, so the cell
    // must be open by now.
    const Times letter = type(note.tables->cellText());
    std::printf("  a letter in a cell of 1,000 rows  %7.2f ms; 95 of 100 within %.2f ms (16)\n", letter.median, letter.p95);
    std::printf("  leaving that cell                 %7.2f ms\n", Stopwatch::milliseconds([&] {
        note.tables->leave(true);
        QApplication::processEvents();
    }));
}

void printLetters(const char *when, const Times &times)
{
    std::printf("  a letter %-26s %7.2f ms, p95 %7.2f, longest %7.2f\n", when, times.median, times.p95, times.longest);
}

// Writes a note of about so many megabytes. `LongTexts` counts in UTF-16 units and a file in
// bytes, so the ratio is first taken from a sample: at 2.5 bytes a unit, 10 MB would need
// 4,000,000 units. The file is closed on return, and can then be read whole.
void writeFormatted(const QString &path, double megabytes)
{
    const double bytesPerUnit = double(LongTexts::formatted().toUtf8().size()) / double(LongTexts::formatted().size());
    QFile file(path);
    if (!file.open(QIODevice::WriteOnly))
        qFatal("no place for the note");
    file.write(LongTexts::formatted(qsizetype(megabytes * 1e6 / bytesPerUnit)).toUtf8());
}

/// A big note the whole way, from its file to the letters typed in it.
void measureBig(const QString &path)
{
    const double megabytes = double(QFile(path).size()) / 1e6;
    const Opened first(LongTexts::formatted()); // fonts, patterns and colours are there
    // Taken after the first window is up, so that what all editors share isn't charged to the big
    // note.
    const long before = residentMegabytes("VmRSS");

    std::unique_ptr<DocumentSession> session;
    TextSurface *surface = nullptr;
    // Opens the note and shows it, up to the first picture. `surface` belongs to the editor in
    // `session`, so it holds only while that session lives.
    const auto show = [&] {
        auto opened = DocumentSession::open(path, true, [](const NoteEditorSetup &setup) { return std::make_unique<EditorController>(setup); });
        session = std::move(*opened);
        // The function given to `open` above makes an `EditorController`, which is what permits
        // this cast.
        auto &editor = static_cast<EditorController &>(session->editor());
        editor.editorScrollView()->resize(viewSize);
        editor.editorScrollView()->show();
        editor.focusEditor();
        surface = editor.textSurface();
        QApplication::processEvents();
    };
    std::printf("%.0f MB\n", megabytes);
    std::printf("  the first screen after    %9.2f ms\n", Stopwatch::milliseconds(show));
    // The end of the line that holds unit 1,000. Typing starts right after the first picture,
    // while work left over from opening may still compete with it.
    surface->setSelectedRange({surface->store().text().indexOf(u'\n', 1000), 0});
    printLetters("at once, near the top", type(surface));
    // Half a second for each megabyte and three more, 8 seconds for 10 MB, so that later work is
    // over before the memory is read and the same typing is timed again.
    QTest::qWait(int(1000 * megabytes / 2 + 3000));
    // What is resident now, then the peak of the whole process since it started, both less the
    // value from before the note was opened.
    std::printf("  memory %ld MB, at most %ld\n", residentMegabytes("VmRSS") - before, residentMegabytes("VmHWM") - before);
    printLetters("near the top", type(surface));
    surface->setSelectedRange({surface->store().text().indexOf(u'\n', surface->store().length() / 2), 0});
    surface->scrollRangeToVisible(surface->selectedRange());
    QApplication::processEvents();
    printLetters("in the middle", type(surface));
    // 700 pixels instead of 800, so lines break elsewhere and layouts made for the old width no
    // longer fit.
    std::printf("  another width             %9.2f ms\n", Stopwatch::milliseconds([&] {
        surface->window()->resize(viewSize.width() - 100, viewSize.height());
        QApplication::processEvents();
    }));
    printLetters("after that", type(surface));
    std::printf("  memory %ld MB, at most %ld\n", residentMegabytes("VmRSS") - before, residentMegabytes("VmHWM") - before);
}

/// Among ten thousand notes; and a megabyte of a web page that is pasted.
void measureLinks()
{
    Opened note(LongTexts::formatted());
    auto &view = static_cast<EditorTextView &>(*note.area.surface());
    QStringList names;
    for (int i = 0; i < 10'000; ++i)
        names.append(u"会議の記録 %1 と覚え書き"_s.arg(i));
    EditorSources sources;
    // The returned list shares its data with `names`, so handing it over costs no copy of 10,000
    // strings.
    sources.noteNames = [&names] { return names; };
    view.setSurroundings({{}, &sources});
    addEditorTools(view);
    view.setSelectedRange({view.text().size(), 0});
    // Typed before the clock starts: the line below times just what this leaves to the event loop.
    view.type(u"\n[["_s);
    std::printf("links\n  the list of 10,000 notes           %7.2f ms (at most 16)\n", Stopwatch::milliseconds([] { QApplication::processEvents(); }));
    QList<double> letters;
    // Ten letters. Up to the space they fit all 10,000 names; then the digits leave 1,111, 111, 11
    // and finally 1 that begin this way.
    for (const QChar letter : u"会議の記録 1234"_s) {
        letters.append(Stopwatch::milliseconds([&] {
            view.type(letter);
            QApplication::processEvents();
        }));
    }
    std::printf("  a letter of a name                 %7.2f ms, at most %.2f ms (16)\n", summary(letters).median, summary(letters).longest);

    QMimeData page;
    QByteArray html;
    // Counts bytes of UTF-8, not letters, and ends less than one piece above a million.
    while (html.size() < 1'000'000)
        html += u"<h2>見出し</h2><p>本文の<b>太字</b>と<a href='https://example.org/x'>リンク</a>。</p><ul><li>x<ul><li>y</li></ul></li></ul>"_s.toUtf8();
    page.setData(u"text/html"_s, html);
    std::printf("  1 MB of HTML pasted                %7.2f ms\n", Stopwatch::milliseconds([&] {
        view.readSelection(page);
        QApplication::processEvents();
    }));
}

} // namespace

/// With a number: only a note of so many megabytes, dense with formatting. With a path: only that note (which it types in).
int main(int argc, char **argv)
{
    // Must come before the application is made, which is when Qt chooses its platform.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    if (argc > 1) {
        const QTemporaryDir folder;
        QString path = QString::fromLocal8Bit(argv[1]);
        // A path that isn't a number gives 0 and is used as it stands. The temporary folder lives
        // until `measureBig` has returned, and takes the written note with it.
        if (const double megabytes = path.toDouble()) {
            path = folder.filePath(QStringLiteral("big.md"));
            writeFormatted(path, megabytes);
        }
        measureBig(path);
        return 0;
    }
    measureLinks();
    measureTables();
    measure("long note", LongTexts::plain(), LongTexts::plain(880'000));
    measure("note dense with formatting", LongTexts::formatted(), LongTexts::formatted(880'000));
}
