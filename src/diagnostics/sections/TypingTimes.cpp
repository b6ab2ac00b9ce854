/*
 * Measures how long the editor takes to open a long note, lay it out again and take single
 * letters, and prints the figures without judging them. Each Times object does its measuring in
 * its constructor and keeps only the numbers. Both long texts are run through two editor manners,
 * so the printed lines can be compared in pairs.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/sections/Sections.h"
#include "tools/LongTexts.h"
#include "tools/PrintLine.h"
#include "tools/Stopwatch.h"

#include <QCoreApplication>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// An editor that opens a note and takes letters in its middle. All in milliseconds.
struct Times {
    double opening = 0, layout = 0;
    QList<double> letters; ///< from the shortest to the longest

    Times(const QString &text, EditorController::Manner manner)
    {
        // The optional lets construction happen inside the timed lambda while the probe lives on
        // for the later measurements.
        std::optional<EditorProbe> probe;
        opening = Stopwatch::milliseconds([&] {
            probe.emplace(text, TextRange{}, SyntaxReveal::Mode::Hidden, QString(), true, manner);
            probe->view().flow().ensureAll();
        });
        layout = Stopwatch::milliseconds([&probe] {
            probe->view().flow().invalidateAll();
            probe->view().flow().ensureAll();
        });
        const StructureLines &lines = probe->context().lines.lines();
        probe->view().setSelectedRange({lines[lines.size() / 2].contentEnd(), 0});
        probe->view().scrollRangeToVisible(probe->selection());
        // Handles events left over from scrolling, so they aren't charged to the first letter.
        QCoreApplication::processEvents();
        for (int i = 0; i < 30; ++i) {
            letters.append(Stopwatch::milliseconds([&probe, i] {
                probe->type(i % 2 ? u"a"_s : u"あ"_s);
                probe->view().repaint();
                QCoreApplication::processEvents();
            }));
        }
        // describe() relies on this order: of 30 values it takes index 15 as the middle and the
        // last as the longest.
        std::ranges::sort(letters);
    }

    QString describe() const
    {
        return u"開く %1 ミリ秒 / 全部の行を並べ直す %2 ミリ秒 / 1字打つ 中央の値 %3・最長 %4 ミリ秒"_s
            .arg(opening, 0, 'f', 0).arg(layout, 0, 'f', 0).arg(letters[letters.size() / 2], 0, 'f', 1).arg(letters.last(), 0, 'f', 1);
    }
};

} // namespace

/// How long both take for long notes: to read, not a check.
void Sections::typingTimes()
{
    for (const auto &[label, text] : {std::pair(QString(), LongTexts::plain()), {u"書式の多い文書・"_s, LongTexts::formatted()}}) {
        printLine(u"参考  "_s + label + u"%1 字: "_s.arg(text.size()) + Times(text, EditorManner::next).describe());
        printLine(u"参考  "_s + label + u"今のエディタ（同じ文書）: "_s + Times(text, classicManner).describe());
    }
}
