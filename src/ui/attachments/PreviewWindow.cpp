/*
 * Joins a page view, play controls and a search for terms in one window. Showing a file hands it
 * to both and starts the search through the function given at construction. The result, which may
 * come at once or later, fills the hit list; that list and the current index then decide what the
 * bar says and where the pages scroll. Return, the step buttons and the find commands move among
 * hits, Left and Right among files, with a new search for each file.
 */
#include "ui/attachments/PreviewWindow.h"

#include "base/AppSettings.h"
#include "base/InterfaceText.h"
#include "ui/attachments/PagesView.h"
#include "ui/attachments/PlayControls.h"
#include "ui/commands/Commands.h"
#include "ui/commands/DoubleClicks.h"
#include "ui/commands/HeldKeys.h"
#include "ui/commands/WindowKeys.h"
#include "ui/desktop/OtherPrograms.h"
#include "ui/desktop/SteadySize.h"
#include "ui/desktop/WindowFrame.h"
#include "ui/theme/BusySign.h"
#include "ui/theme/HeaderButton.h"
#include "ui/theme/Palette.h"
#include "ui/theme/Rule.h"
#include "ui/theme/ThemedLabel.h"

#include <QFileInfo>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QPushButton>

using namespace Qt::StringLiterals;

namespace {

constexpr QSize firstSize{880, 720}, leastSize{480, 360};

} // namespace

PreviewWindow::PreviewWindow(FindHits findHits)
    : m_findHits(std::move(findHits))
    , m_pages(new PagesView)
    , m_play(new PlayControls)
    , m_busy(new BusySign)
    , m_status(new ThemedLabel({}, Fonts::interface(12)))
    , m_counter(new ThemedLabel({}, Fonts::interface(12), Palette::text))
    , m_steps(makeSteps())
{
    addWindowKeys(*this);
    connect(m_play, &PlayControls::pictureChanged, m_pages, &PagesView::setPicture);
    auto *open = new QPushButton(SymbolIcon::icon(u"arrow.up.forward.square"_s), interfaceText(u"プレビューで開く"));
    open->setFont(Fonts::interface(12));
    connect(open, &QPushButton::clicked, this, [this] { OtherPrograms::open(m_file); });

    auto *bar = new QHBoxLayout;
    bar->setContentsMargins(16, 8, 16, 8);
    bar->setSpacing(8);
    for (QWidget *part : std::initializer_list<QWidget *>{m_play, m_busy, m_status, m_counter, m_steps})
        bar->addWidget(part);
    bar->addStretch();
    bar->addWidget(open);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addLayout(bar);
    layout->addWidget(new Rule);
    layout->addWidget(m_pages, 1);
    m_pages->setFocus();

    setMinimumSize(leastSize);
    WindowFrame::restore(*this, AppSettings::previewFrame, firstSize);
    new SteadySize(*this);
}

QWidget *PreviewWindow::makeSteps()
{
    auto *steps = new QWidget;
    auto *layout = new QHBoxLayout(steps);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    QToolButton *previous = headerButton(Command::findPrevious, interfaceText(u"前の候補"));
    QToolButton *next = headerButton(Command::findNext, interfaceText(u"次の候補"));
    DoubleClicks::countAll(*previous);
    DoubleClicks::countAll(*next);
    connect(previous, &QToolButton::clicked, this, [this] { step(-1); });
    connect(next, &QToolButton::clicked, this, [this] { step(1); });
    layout->addWidget(previous);
    layout->addWidget(next);
    return steps;
}

// stepFile() passes this window's own members in by reference. Each is assigned to itself then,
// which leaves it intact, so don't clear a member before the three are set.
void PreviewWindow::showFile(const QString &file, const QStringList &searchTerms, const QStringList &among)
{
    m_file = file;
    m_terms = searchTerms;
    m_among = among;
    setWindowTitle(QFileInfo(file).fileName());
    m_pages->showFile(file);
    m_play->setFile(file);
    findHits();
}

void PreviewWindow::findHits()
{
    m_hits.clear();
    m_current = 0;
    // Deleting the context calls off the earlier search: by the contract of FindHits its callback
    // no longer runs, so old hits can't land on the new file.
    m_search.reset();
    if (!m_terms.isEmpty() && m_findHits) {
        // Must exist before the call, since the callback may run inside it and releases it.
        m_search = std::make_unique<QObject>();
        m_findHits(m_file, m_terms, m_search.get(), [this](const QList<HitBox> &hits) {
            // The search may still be using its context while it calls back, so that is deleted
            // later, from the event loop. Releasing it also leaves m_search null, which ends the
            // busy state for showStatus() below.
            m_search.release()->deleteLater();
            m_hits = hits;
            m_pages->setHits(hits);
            if (!hits.isEmpty())
                m_pages->goToHit(0);
            showStatus();
        });
    }
    // Shows that the search goes on; when the answer came at once, this only repeats the same
    // state.
    showStatus();
}

QString PreviewWindow::status() const
{
    if (m_search)
        return interfaceText(u"探しています…");
    // The index counts from 0, the text from 1: index 2 of 12 hits reads "3 / 12".
    if (!m_hits.isEmpty())
        return u"%1 / %2"_s.arg(m_current + 1).arg(m_hits.size());
    return m_terms.isEmpty() ? QString() : interfaceText(u"該当箇所なし");
}

// Both labels get the same text, but only one is visible: the counter with hits, the other
// without.
void PreviewWindow::showStatus()
{
    const bool hasHits = !m_hits.isEmpty();
    m_busy->setVisible(m_search != nullptr);
    m_status->setText(status());
    m_counter->setText(status());
    m_status->setVisible(!hasHits);
    m_counter->setVisible(hasHits);
    m_steps->setVisible(hasHits);
}

void PreviewWindow::step(int direction)
{
    if (m_hits.isEmpty())
        return;
    const int count = int(m_hits.size());
    // Adding the count keeps the sum from falling below zero, where % would give a negative index.
    // Back from the first of 5: (0 - 1 + 5) % 5 = 4, the last.
    m_current = (m_current + direction + count) % count;
    m_pages->goToHit(m_current);
    showStatus();
}

void PreviewWindow::stepFile(int direction)
{
    // Files don't wrap around as hits do. A file that isn't in the list has index -1: Right then
    // leads to 0, the first, and Left to -2, which is refused.
    const qsizetype next = m_among.indexOf(m_file) + direction;
    if (next >= 0 && next < m_among.size())
        showFile(m_among.at(next), m_terms, m_among);
}

void PreviewWindow::keyPressEvent(QKeyEvent *event)
{
    // Enter on the number pad carries this modifier and would otherwise not count as plain.
    const Qt::KeyboardModifiers modifiers = event->modifiers() & ~Qt::KeypadModifier;
    const bool isPlain = modifiers == Qt::NoModifier, isShifted = modifiers == Qt::ShiftModifier;
    const std::optional<Command> command = CommandTable::ofKey(*event, KeyScope::Menu);
    switch (event->key()) {
    case Qt::Key_Escape:
    case Qt::Key_Space:
        // The key that opened the window may still be held.
        if (isPlain && !HeldKeys::isRepeat())
            close();
        // Returns even if the key did nothing, so that it isn't handled any further. The cases
        // below do the same.
        return;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (isPlain || isShifted)
            step(isShifted ? -1 : 1);
        return;
    case Qt::Key_Left:
    case Qt::Key_Right:
        if (isPlain)
            stepFile(event->key() == Qt::Key_Left ? -1 : 1);
        return;
    }
    if (command == Command::findNext || command == Command::findPrevious)
        step(command == Command::findNext ? 1 : -1);
    else
        QWidget::keyPressEvent(event);
}

void PreviewWindow::closeEvent(QCloseEvent *event)
{
    // Goes first, so that no result arrives once the pages are freed.
    m_search.reset();
    m_play->stop();
    m_pages->closeFile();
    WindowFrame::store(*this, AppSettings::previewFrame);
    QWidget::closeEvent(event);
}

void PreviewWindow::paintEvent(QPaintEvent *) { QPainter(this).fillRect(rect(), Palette::paper()); }
