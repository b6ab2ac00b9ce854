/*
 * Packs a QString into SCSU bytes with ICU and unpacks it whenever a QString is asked for. Both
 * ways go through one converter for each thread, opened at its first use there. What `bytes` gives
 * out can be handed to `fromBytes` later, which converts nothing.
 */
#include "core/notes/PackedText.h"

#include <QVarLengthArray>

#include <unicode/ucnv.h>

namespace {

/// The standard compression scheme for Unicode: one byte for letters and kana, two for kanji. No text is changed by it.
UConverter *converter()
{
    struct Closing {
        void operator()(UConverter *opened) const { ucnv_close(opened); }
    };
    // A converter holds state while it works, so threads can't share one. It is closed when its
    // thread ends.
    thread_local const std::unique_ptr<UConverter, Closing> converter([] {
        UErrorCode status = U_ZERO_ERROR;
        UConverter *opened = ucnv_open("SCSU", &status);
        if (U_FAILURE(status))
            qFatal("Texts can't be packed: %s", u_errorName(status));
        return opened;
    }());
    return converter.get();
}

} // namespace

PackedText::PackedText(const QString &text)
{
    UErrorCode status = U_ZERO_ERROR;
    // Room for the worst case, cut to the real size below. Up to 1024 bytes need no heap.
    QVarLengthArray<char, 1024> bytes(UCNV_GET_MAX_BYTES_FOR_STRING(text.size(), ucnv_getMaxCharSize(converter())));
    const int32_t size = ucnv_fromUChars(converter(), bytes.data(), int32_t(bytes.size()), reinterpret_cast<const UChar *>(text.utf16()),
                                         int32_t(text.size()), &status);
    m_bytes = KeptBytes({bytes.constData(), size});
}

PackedText PackedText::fromBytes(QByteArrayView bytes)
{
    PackedText text;
    text.m_bytes = KeptBytes(bytes);
    return text;
}

PackedText::operator QString() const
{
    UErrorCode status = U_ZERO_ERROR;
    QString text(bytes().size() * 2, Qt::Uninitialized); // no byte stands for more
    text.truncate(ucnv_toUChars(converter(), reinterpret_cast<UChar *>(text.data()), int32_t(text.size()), bytes().data(),
                                int32_t(bytes().size()), &status));
    return text;
}
