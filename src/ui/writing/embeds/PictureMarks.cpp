/*
 * Keeps the places of the searched words for each picture. A new search gets a new number; each
 * file is looked up once per number, and answers to an older one are dropped.
 */
#include "ui/writing/embeds/PictureMarks.h"

#include "core/notes/AttachmentFile.h"
#include "core/notes/OCRStore.h"

#include <QFileInfo>

void PictureMarks::set(const QStringList &terms, const QSet<QString> &names)
{
    if (terms == m_terms && names == m_names)
        return;
    m_terms = terms;
    m_names = names;
    ++m_search;
    if (names.isEmpty())
        m_places.clear();
    emit changed();
}

std::optional<QList<QRectF>> PictureMarks::of(const QString &file)
{
    if (m_names.isEmpty() || !m_names.contains(AttachmentFile::key(QFileInfo(file).fileName())))
        return {};
    Places &places = m_places[file];
    // The number is stored before the answer comes, so repaints in between do not ask again.
    if (std::exchange(places.search, m_search) != m_search) {
        OCRStore::shared().findCoverHits(file, m_terms, this, [this, file, search = m_search](const QList<HitBox> &hits) {
            if (search != m_search)
                return;
            QList<QRectF> rects;
            for (const HitBox &hit : hits)
                rects.append(hit.normalizedRect);
            // Found anew by its key, as the hash may have moved its entries since.
            m_places[file].rects = rects;
            emit changed();
        });
    }
    return places.rects;
}
