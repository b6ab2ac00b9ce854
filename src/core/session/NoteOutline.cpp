/*
 * Keeps a note's headings, folds, statistics and current heading in step with the editor's text.
 * Typing restarts a short delay, while replaced text is analysed at once; either way a worker
 * reads a snapshot, and its answer counts only if no newer change came meanwhile. Results pass
 * through setItems and setStats, which signal what differs. The editor has to be set before
 * anything is analysed.
 */
#include "core/session/NoteOutline.h"

#include "base/Answer.h"
#include "base/InterfaceText.h"
#include "base/Threads.h"
#include "core/markdown/TitleLine.h"
#include "core/session/NoteEditorHandle.h"

#include <QThreadPool>

#include <chrono>

using namespace std::chrono_literals;

namespace {

/// Shorter notes are read at once, so that their outline is there with them.
constexpr qsizetype longText = 60'000;

} // namespace

// Goes to the worker with its first three fields filled and comes back whole, so the worker never
// touches the editor.
struct NoteOutline::Analysis {
    quint64 generation = 0;
    QString displayed;
    QSet<qsizetype> folds;
    QList<OutlineItem> items;
    TextStats stats;
};

NoteOutline::NoteOutline(bool hasTitleLine, QObject *parent) : QObject(parent), m_hasTitleLine(hasTitleLine)
{
    m_delay.setSingleShot(true);
    m_delay.setInterval(300ms);
    connect(&m_delay, &QTimer::timeout, this, &NoteOutline::analyze);
}

NoteOutline::~NoteOutline() = default;

std::optional<qsizetype> NoteOutline::titleHeading() const
{
    if (!m_hasTitleLine || !m_editor)
        return {};
    const QString text = m_editor->displayedText();
    const auto title = TitleLine::locate(text, TitleLine::frontMatterEnd(text));
    return title ? std::optional(title->marker.location) : std::nullopt;
}

QList<OutlineEntry> NoteOutline::visible() const
{
    return MarkdownText::visibleOutline(m_items, m_foldedHeadings, titleHeading());
}

void NoteOutline::setEditor(NoteEditorHandle &editor)
{
    m_editor = &editor;
    foldsChanged();
}

void NoteOutline::textChanged()
{
    // Outdates a running analysis at once, not only when the delay ends: if that was asked as 5,
    // this makes it 6, and take drops the answer.
    ++m_generation;
    m_delay.start();
}

void NoteOutline::textReplaced()
{
    analyze();
}

void NoteOutline::analyze()
{
    if (m_editor->isComposingText())
        return; // the next change asks again
    const Analysis asked{++m_generation, m_editor->displayedText(), m_editor->foldedHeadings(), {}, {}};
    const auto work = [asked] {
        Analysis analysis = asked;
        analysis.items = MarkdownText::outline(analysis.displayed);
        analysis.stats = TextStats::of(analysis.displayed);
        return analysis;
    };
    Answer([](auto work) { Threads::prompt().start(std::move(work)); }, work, this, [this](const Analysis &analysis) { take(analysis); });
}

void NoteOutline::take(const Analysis &analysis)
{
    if (analysis.generation != m_generation)
        return;
    // Fold offsets fit only the text they were read from. If the editor holds another by now, the
    // snapshot's folds still match the items.
    const bool isSameText = m_editor->displayedText() == analysis.displayed;
    m_source = qHash(analysis.displayed);
    setItems(analysis.items, isSameText ? m_editor->foldedHeadings() : analysis.folds);
    revealPending();
    setStats(analysis.stats);
}

void NoteOutline::foldsChanged()
{
    const QString displayed = m_editor->displayedText();
    // Folding alone leaves the text as it was, so the known headings stay valid and nothing is
    // parsed again.
    if (m_isReady && qHash(displayed) == m_source) {
        setItems(m_items, m_editor->foldedHeadings());
        return;
    }
    m_delay.stop();
    // Below the limit the headings are there before this returns; from exactly 60,000 units on
    // they come from the worker.
    if (displayed.size() < longText) {
        m_source = qHash(displayed);
        setItems(MarkdownText::outline(displayed), m_editor->foldedHeadings());
    }
    analyze(); // counting words takes much longer than finding headings
}

void NoteOutline::setItems(const QList<OutlineItem> &items, const QSet<qsizetype> &folds)
{
    const bool isOther = items != m_items;
    const bool foldsDiffer = folds != m_foldedHeadings;
    // The first call is news even for a note without headings, where neither items nor folds
    // differ from before.
    const bool becameReady = !std::exchange(m_isReady, true);
    // All are set before anybody hears of one.
    m_items = items;
    m_foldedHeadings = folds;
    if (isOther || foldsDiffer) {
        // updateCurrentHeading searches this list, so it is rebuilt from the new items and folds
        // before that runs.
        m_shown.clear();
        for (const OutlineEntry &entry : visible())
            m_shown.append(entry.item);
    }
    if (isOther)
        emit itemsChanged();
    if (foldsDiffer)
        emit foldedHeadingsChanged();
    if (isOther || foldsDiffer)
        updateCurrentHeading();
    if (becameReady)
        emit readyChanged();
}

void NoteOutline::setStats(const TextStats &stats)
{
    if (std::exchange(m_stats, stats) != stats)
        emit statsChanged();
}

void NoteOutline::viewportChanged(qsizetype top, qsizetype zoneEnd)
{
    m_viewportTop = top;
    m_viewportZoneEnd = zoneEnd;
    updateCurrentHeading();
}

void NoteOutline::updateCurrentHeading()
{
    const auto current = MarkdownText::currentHeading(m_shown, m_viewportTop, m_viewportZoneEnd);
    if (std::exchange(m_currentHeading, current) != current)
        emit currentHeadingChanged();
}

void NoteOutline::reveal(const QString &name)
{
    m_pendingHeading = name;
    revealPending();
}

QString NoteOutline::missing(QStringView heading) { return interfaceText(u"「%1」という見出しは見つかりません").arg(heading); }

void NoteOutline::editorMovedToWindow()
{
    revealPending();
}

void NoteOutline::revealPending()
{
    if (!m_pendingHeading || !m_isReady || !m_editor->isInWindow())
        return;
    // Taken out before the search, so a name that isn't found is reported once and not sought
    // again after the next analysis.
    const QString name = *std::exchange(m_pendingHeading, std::nullopt);
    const auto item = MarkdownText::headingNamed(name, m_items);
    if (!item)
        return emit notFound(name);
    // The editor may still be taking its place in the window.
    QTimer::singleShot(0, this, [this, range = item->range] { m_editor->revealText(range); });
}
