#include "core/notes/OCRStore.h"

#include "base/AppSettings.h"
#include "core/markdown/FileExtensions.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QPointer>

namespace {

bool mayHoldWords(const AttachmentFile &file)
{
    const QString extension = QFileInfo(file.name).suffix().toLower();
    return extension == u"pdf" || imageExtensions().contains(extension);
}

} // namespace

OCRStore &OCRStore::shared()
{
    static QPointer<OCRStore> store;
    if (!store)
        store = new OCRStore(qApp);
    return *store;
}

OCRStore::OCRStore(QObject *parent) : QObject(parent) {}
OCRStore::~OCRStore() = default;

void OCRStore::update(const QList<AttachmentFile> &files)
{
    m_total = AppSettings::readsPictures.value() ? int(std::ranges::count_if(files, mayHoldWords)) : 0;
    emit progressed();
}

/// Nothing is read yet.
void OCRStore::findHits(const QString &, const QStringList &, QObject *, Found then) { then({}); }

void OCRStore::findCoverHits(const QString &file, const QStringList &terms, QObject *context, Found then)
{
    findHits(file, terms, context, [then = std::move(then)](QList<HitBox> hits) {
        hits.removeIf([](const HitBox &hit) { return hit.page > 0; });
        then(hits);
    });
}
