#include "ui/writing/PageTitles.h"

#include "base/Trim.h"
#include "ui/media/LinkPreviews.h"
#include "ui/text/TextSurface.h"

#include <QPointer>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Whether what stands behind a mere address would belong to it.
bool goesOn(const QString &text, TextRange address)
{
    const QChar next = text.size() > address.end() ? text[address.end()] : u' ';
    return next < u'\x80' && (next.isLetterOrNumber() || u"/-_?#=&%~+"_s.contains(next));
}

} // namespace

PageTitles::PageTitles(EditorHost &host)
    : m_host(host)
    , m_surface(host.surface())
{
    connect(&m_surface.store(), &TextStore::moved, this, &PageTitles::follow);
    connect(&m_surface, &TextSurface::textChanged, this, &PageTitles::writeLater);
}

void PageTitles::ask(TextRange range, const WebLink &link)
{
    m_awaited.append({range, m_surface.store().view(range).toString(), goesOn(m_surface.text(), range), link, {}});
    LinkPreviews::shared().fetch(link.address, [self = QPointer(this), address = link.address](const std::optional<LinkPreview> &preview) {
        if (!self)
            return;
        const QString title = preview ? WebLinks::label(preview->title) : QString();
        for (Awaited &awaited : self->m_awaited) {
            if (awaited.link.address == address)
                awaited.title = title;
        }
        if (title.isEmpty())
            self->m_awaited.removeIf([&address](const Awaited &awaited) { return awaited.link.address == address; });
        self->writeLater();
    });
}

void PageTitles::follow(const TextEdit &edit)
{
    if (!edit.changesText)
        return;
    for (Awaited &awaited : m_awaited) // its end goes along with text that is put in right before it
        awaited.range.location = std::max<qsizetype>(0, edit.moved(awaited.range.end()) - awaited.range.length);
}

/// What is code by now, or a part of something else, is no link any more.
bool PageTitles::isThere(const Awaited &awaited) const
{
    const QString &text = m_surface.text();
    if (awaited.range.end() > text.size() || m_surface.store().view(awaited.range) != awaited.written || goesOn(text, awaited.range) != awaited.goesOn)
        return false;
    const QList<WebLink> links = WebLinks::in(awaited.range, text, m_host.structure());
    const qsizetype start = links.isEmpty() ? text.size() : links.first().range.location;
    return start <= awaited.range.location && Trim::blanks(m_surface.store().view(TextRange::between(start, awaited.range.location))).isEmpty();
}

/// Not in the middle of a change.
void PageTitles::writeLater()
{
    if (!m_awaited.isEmpty())
        QMetaObject::invokeMethod(this, &PageTitles::write, Qt::QueuedConnection);
}

/// Not into what is being composed either: then the end of that brings the next chance.
void PageTitles::write()
{
    if (m_surface.hasMarkedText())
        return;
    for (;;) {
        const auto next = std::ranges::find_if(m_awaited, [](const Awaited &awaited) { return !awaited.title.isEmpty(); });
        if (next == m_awaited.end())
            return;
        const Awaited awaited = *next;
        m_awaited.erase(next);
        const auto titled = WebLinks::written(awaited.link.form, awaited.title, awaited.link.address);
        if (!titled || !isThere(awaited))
            continue;
        m_surface.breakUndoCoalescing();
        m_surface.changeText(awaited.range, *titled);
        m_surface.breakUndoCoalescing();
    }
}
