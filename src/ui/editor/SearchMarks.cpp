#include "ui/editor/SearchMarks.h"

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
    m_pause.callOnTimeout([this] { show(); });
    QObject::connect(&Appearance::shared(), &Appearance::changed, &m_pause, [this] { show(); });
}

void SearchMarks::setTerms(const QStringList &terms)
{
    if (std::exchange(m_terms, terms) != terms)
        show();
}

void SearchMarks::textChanged()
{
    if (!m_terms.isEmpty())
        m_pause.start();
}

void SearchMarks::show()
{
    m_pause.stop();
    QList<TextHighlight> marks;
    for (const TextRange range : SearchText::rangesIgnoringMarkdown(m_terms, m_host.surface().text(), 0, mostMarks))
        marks.append({range, EditorColors::searchHit(), Palette::text()});
    m_host.surface().flow().setHighlights(marks, TextFlow::Marker::NoteSearch);
}
