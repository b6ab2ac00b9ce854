/*
 * Finds the search terms in the note's text on a background queue and hands the places to the text
 * flow as highlights. New terms or another appearance start a look at once, typing only after a
 * pause. Each look has a number, by which late results are told from current ones.
 */
#include "ui/writing/SearchMarks.h"

#include "base/Answer.h"
#include "core/notes/SearchHits.h"
#include "ui/text/TextSurface.h"
#include "ui/theme/Appearance.h"
#include "ui/theme/EditorColors.h"

namespace {

/// Nobody looks at more, and searching for them would take its time.
constexpr qsizetype mostMarks = 500;
/// After the last key: what was marked before moves with the text until then.
constexpr std::chrono::milliseconds untilNextLook{300};

} // namespace

SearchMarks::SearchMarks(EditorHost &host) : m_host(host)
{
    m_pause.setSingleShot(true);
    m_pause.setInterval(untilNextLook);
    m_pause.callOnTimeout([this] { look(); });
    // The timer is the context of the connection, which therefore ends with it.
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
    // Counted before the terms are checked, so that a search still running can't bring marks back
    // after the terms were cleared.
    const int number = ++m_lookCount;
    if (m_terms.isEmpty())
        return mark({});
    const QString text = m_host.surface().text();
    const Answer marks([](auto work) { queue.async(std::move(work)); },
                       [terms = m_terms, text] { return SearchText::rangesIgnoringMarkdown(terms, text, 0, mostMarks); },
                       &m_pause, [this, number, text](const QList<TextRange> &found) {
        if (number != m_lookCount)
            return;
        // Places found in an older text wouldn't fit this one, so they are dropped and another
        // look is due after the pause.
        if (text == m_host.surface().text())
            mark(found);
        else
            m_pause.start();
    });
    marks.isThere();
}

void SearchMarks::mark(const QList<TextRange> &places)
{
    QList<TextHighlight> marks;
    for (const TextRange range : places)
        marks.append({range, EditorColors::searchHit(), Palette::text()});
    m_host.surface().flow().setHighlights(marks, TextFlow::Marker::NoteSearch);
}
