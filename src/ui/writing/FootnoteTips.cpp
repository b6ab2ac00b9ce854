/*
 * Shows a footnote's text as a tooltip while the pointer is over a reference to it.
 */
#include "ui/writing/FootnoteTips.h"

#include "base/Trim.h"
#include "core/markdown/MarkdownText.h"
#include "ui/text/TextSurface.h"

using namespace Qt::StringLiterals;

void FootnoteTips::hovered(QPointF point)
{
    const auto span = m_host.linkUnder(point);
    const bool isFootnote = span && span->kind == InlineSpan::Kind::Footnote;
    const auto line = isFootnote ? m_host.structure().footnoteLine(span->target.value_or(QString())) : std::nullopt;
    // Also taken when the note has no line for the footnote, so that the last tip doesn't linger.
    if (!line)
        return show({});
    const TextRange text = m_host.lineText(m_host.structure().lines[*line].start);
    show(MarkdownText::plain(m_host.surface().store().view(text), false));
}

void FootnoteTips::show(const QString &text)
{
    // Moving within one reference doesn't set the same tip again.
    if (std::exchange(m_shown, text) == text)
        return;
    // As HTML it wraps, and what looks like HTML in a note stays as it was written.
    const bool isBlank = Trim::blanks(text).isEmpty();
    m_host.surface().setToolTip(isBlank ? QString() : u"<span>"_s + text.toHtmlEscaped() + u"</span>"_s);
}
