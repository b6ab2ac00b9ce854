/*
 * Callers hand their text to jobs on one serial queue, which all objects of the class share, and
 * go on at once; only `finish` waits. The jobs work on a state that each of them holds by shared
 * pointer, so those still queued when the object goes can finish.
 */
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
    qsizetype reserved = 0; ///< in bytes
    int error = 0;
};

SerialQueue::Work UnsavedText::keep(const QString &file, const QString &text, const QStringList &replaced, std::chrono::milliseconds delay,
                                    const std::optional<NearbyFile> &nearby)
{
    if (!m_kept)
        m_kept = std::make_shared<Kept>();
    m_wasKept = true;
    return queue().after(delay, [kept = m_kept, file, text, replaced, nearby] {
        // After a failure the same text is written again; only a success with the same file, text
        // and replaced texts ends here.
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

void UnsavedText::reserve(qsizetype length)
{
    if (!m_kept)
        m_kept = std::make_shared<Kept>();
    // A surrogate pair makes four bytes out of two units, so three for each unit is the most. A
    // length of 1,000 asks for 3,000 bytes and reserves 53,000, which lasts until the text passes
    // 17,666 units.
    constexpr qsizetype longestUnit = 3, more = 50'000; // in UTF-8; and somebody writes on
    queue().async([kept = m_kept, bytes = length * longestUnit] {
        if (bytes > kept->reserved && kept->copy.reserve(bytes + more))
            kept->reserved = bytes + more;
    });
}

void UnsavedText::remove()
{
    // Room that was only reserved stays.
    if (!m_wasKept)
        return;
    queue().async([kept = m_kept] {
        kept->copy.remove();
        kept->isSafe = false;
        kept->reserved = 0; // a shorter copy may have taken the place of a spare
    });
}

int UnsavedText::finish() const
{
    return m_wasKept ? queue().sync([kept = m_kept] { return kept->error; }) : 0;
}

SerialQueue &UnsavedText::queue()
{
    static SerialQueue queue(u"Vantu.rescue"_s);
    return queue;
}
