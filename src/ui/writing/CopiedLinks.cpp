/*
 * Marks copied data with the note that it comes from, and adapts it when it is pasted into another
 * one. The origin is written as a format of its own when copying; `isFrom` and `brought` read it
 * back when pasting.
 */
#include "ui/writing/CopiedLinks.h"

#include "ui/writing/MarkdownSurface.h"

#include <QMimeData>

using namespace Qt::StringLiterals;

namespace {

const QString originType = u"application/x-vantu-note"_s;

QString file(const NoteSurroundings &note) { return note.sources->attachments ? note.sources->attachments().note : QString(); }

} // namespace

void CopiedLinks::tellOrigin(QMimeData &data, const NoteSurroundings &note)
{
    if (const QString origin = file(note); !origin.isEmpty())
        data.setData(originType, origin.toUtf8());
}

bool CopiedLinks::isFrom(const QMimeData &data, const NoteSurroundings &note)
{
    const QString origin = QString::fromUtf8(data.data(originType));
    // Two notes without a file don't count as the same one.
    return !origin.isEmpty() && origin == file(note);
}

std::unique_ptr<QMimeData> CopiedLinks::brought(const QMimeData &data, const NoteSurroundings &note)
{
    const QString origin = QString::fromUtf8(data.data(originType));
    if (origin.isEmpty() || isFrom(data, note) || !note.sources->brought)
        return nullptr;
    auto result = std::make_unique<QMimeData>();
    for (const QString &format : data.formats())
        result->setData(format, data.data(format));
    // The plain text goes first, then each special format that is there, in the order of `types`.
    // The results are taken off the front in that order, so `sources->brought` has to return as
    // many texts as it gets.
    QStringList texts{data.text()}, types;
    for (const QString &type : {markdownType, footnotesType}) {
        if (data.hasFormat(type)) {
            types.append(type);
            texts.append(QString::fromUtf8(data.data(type)));
        }
    }
    texts = note.sources->brought(texts, origin);
    result->setText(texts.takeFirst());
    for (const QString &type : std::as_const(types))
        result->setData(type, texts.takeFirst().toUtf8());
    return result;
}
