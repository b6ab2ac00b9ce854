#include "core/session/UnsavedText.h"

#include "base/FileError.h"

#include <QDebug>

using namespace Qt::StringLiterals;

/// Belongs to the queue.
struct UnsavedText::Kept {
    RescueCopy copy;
    QString file;
    QString text;
    QStringList replaced;
    bool isSafe = false;
    int error = 0;
};

SerialQueue::Work UnsavedText::keep(const QString &file, const QString &text, const QStringList &replaced, std::chrono::milliseconds delay,
                                    const std::optional<NearbyFile> &nearby)
{
    if (!m_kept)
        m_kept = std::make_shared<Kept>();
    return queue().after(delay, [kept = m_kept, file, text, replaced, nearby] {
        if (kept->isSafe && kept->file == file && kept->text == text && kept->replaced == replaced)
            return; // a save that fails is tried again and again
        kept->error = kept->copy.keep(file, text.toUtf8(), replaced, nearby);
        if (kept->error != 0)
            qWarning().noquote() << u"書けていない内容を残せませんでした: "_s + file + u' ' + FileError{kept->error, file}.text();
        kept->isSafe = kept->error == 0;
        kept->file = file;
        kept->text = text;
        kept->replaced = replaced;
    });
}

void UnsavedText::remove()
{
    if (!m_kept)
        return;
    queue().async([kept = m_kept] {
        kept->copy.remove();
        kept->isSafe = false;
    });
}

int UnsavedText::finish() const
{
    return m_kept ? queue().sync([kept = m_kept] { return kept->error; }) : 0;
}

SerialQueue &UnsavedText::queue()
{
    static SerialQueue queue(u"Vantu.rescue"_s);
    return queue;
}
