/*
 * Measures the processor time that finding and replacing take in a shown editor. `measure` opens
 * the replace bar, types the word letter by letter, replaces every match, lets the background work
 * run and undoes it, seven times over. Each round must end with the text it began with, or the
 * program stops, since later rounds would measure another note. Waits between the steps keep the
 * work of one out of the numbers of the next.
 */
#include "bench/TypingTimes.h"
#include "tools/LongTexts.h"
#include "ui/note-editor/EditorController.h"
#include "ui/text/TextSurface.h"
#include "ui/writing/FindBar.h"
#include "ui/writing/FindField.h"

#include <QAbstractScrollArea>
#include <QFile>
#include <QPushButton>
#include <QTest>

#include <cstdio>
#include <ctime>

using namespace Qt::StringLiterals;

namespace {

/// On a busy machine the clock also counts what other programs do.
template <typename Work>
double processorTime(Work work)
{
    // Milliseconds used by all threads of this process together, so work in the background counts
    // too, while sleeping costs nothing.
    const auto now = [] {
        timespec time;
        clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
        return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
    };
    const double before = now();
    work();
    return now() - before;
}

void print(const char *what, const QList<double> &times)
{
    const TypingTimes::Times all = TypingTimes::summary(times);
    std::printf("  %-36s %7.2f ms, longest %7.2f\n", what, all.median, all.longest);
}

void measure(const QString &text, const QString &word)
{
    EditorController editor({.text = text, .hasTitleLine = true});
    QAbstractScrollArea &area = *editor.editorScrollView();
    area.resize(800, 900);
    area.show();
    editor.focusEditor();
    QTest::qWait(1500);
    editor.find(FindAction::Replace);
    // The bar is looked up after `find` has opened it. Fields and buttons are told apart by their
    // order among the children, so another order in the bar breaks this.
    auto &bar = *area.findChild<FindBar *>();
    auto &wanted = *bar.findChildren<FindField *>()[0], &replacement = *bar.findChildren<FindField *>()[1];
    QList<double> letters, replacing, later, undoing;
    for (int i = 0; i < 7; ++i) {
        wanted.clear();
        QApplication::processEvents();
        // Each beginning of the word is searched for: 引 and then 引用, which makes 14 samples in
        // seven rounds.
        for (qsizetype length = 1; length <= word.size(); ++length) {
            letters.append(processorTime([&] {
                wanted.setText(word.first(length));
                QApplication::processEvents();
            }));
        }
        // With so many matches only the typing is measured; `replacing` stays empty and the
        // printing below ends early.
        if (text.count(word) > 100'000)
            continue;
        replacement.setText(u"x"_s + word);
        replacing.append(processorTime([&] {
            QTest::mouseClick(bar.findChildren<QPushButton *>()[1], Qt::LeftButton);
            QApplication::processEvents();
        }));
        // Waiting itself uses hardly any processor time, so this is what the replacement left to
        // be done later.
        later.append(processorTime([] { QTest::qWait(1500); }));
        undoing.append(processorTime([&] {
            editor.textSurface()->undo();
            QApplication::processEvents();
        }));
        QTest::qWait(1500);
        if (editor.displayedText() != text)
            qFatal("undo left another text");
    }
    std::printf("%lld units, %lld times %s\n", static_cast<long long>(text.size()), static_cast<long long>(text.count(word)), qPrintable(word));
    print("a letter in the field", letters);
    if (replacing.isEmpty())
        return;
    print("all replaced", replacing);
    print("what follows in the background", later);
    print("undone", undoing);
}

} // namespace

/// With a path and a word: only that one in that note.
int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    // Both arguments are needed; with a path alone the generated notes are measured.
    if (argc > 2) {
        QFile file(QString::fromLocal8Bit(argv[1]));
        if (!file.open(QIODevice::ReadOnly))
            qFatal("no such note");
        measure(QString::fromUtf8(file.readAll()), QString::fromLocal8Bit(argv[2]));
        return 0;
    }
    measure(LongTexts::formatted(440'000), u"引用"_s);
    measure(LongTexts::formatted(4'400'000), u"引用"_s);
}
