#include "ui/writing/SearchMarks.h"

#include "base/SerialQueue.h"
#include "core/notes/SearchHits.h"
#include "ui/media/Patience.h"
#include "ui/text/TextSurface.h"
#include "ui/theme/Appearance.h"
#include "ui/theme/EditorColors.h"

#include <QSemaphore>

namespace {

/// Nobody looks at more, and searching for them would take its time.
constexpr qsizetype mostMarks = 500;
/// After the last key: what was marked before moves with the text until then.
constexpr std::chrono::milliseconds untilNextLook{300};

} // namespace

struct SearchMarks::Search {
    QStringList terms;
    QString text;
    QList<TextRange> found; ///< there when `done` is released
    QSemaphore done;
};

SearchMarks::SearchMarks(EditorHost &host) : m_host(host)
{
    m_pause.setSingleShot(true);
    m_pause.setInterval(untilNextLook);
    m_pause.callOnTimeout([this] { look(); });
    QObject::connect(&Appearance::shared(), &Appearance::changed, &m_pause, [this] { look(); });
}

void SearchMarks::setTerms(const QStringList &terms)
{
    if (std::exchange(m_terms, terms) != terms)
        look();
}

void SearchMarks::textChanged()
{
    if (!m_terms.isEmpty())
        m_pause.start();
}

void SearchMarks::look()
{
    static SerialQueue queue(QStringLiteral("SearchMarks"));
    m_pause.stop();
    m_search.reset();
    if (m_terms.isEmpty())
        return mark({});
    const auto search = std::make_shared<Search>();
    search->terms = m_terms;
    search->text = m_host.surface().text();
    m_search = search;
    queue.async([search] {
        search->found = SearchText::rangesIgnoringMarkdown(search->terms, search->text, 0, mostMarks);
        search->done.release();
    }, &m_pause, [this, search] { take(search); });
    if (Patience::wait(search->done))
        take(search);
}

void SearchMarks::take(const std::shared_ptr<Search> &search)
{
    if (search != m_search)
        return; // taken already, or another one has begun
    m_search.reset();
    if (search->text == m_host.surface().text())
        mark(search->found);
    else
        m_pause.start();
}

void SearchMarks::mark(const QList<TextRange> &places)
{
    QList<TextHighlight> marks;
    for (const TextRange range : places)
        marks.append({range, EditorColors::searchHit(), Palette::text()});
    m_host.surface().flow().setHighlights(marks, TextFlow::Marker::NoteSearch);
}
