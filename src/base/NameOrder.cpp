#include "base/NameOrder.h"

#include <QLocale>
#include <QVarLengthArray>

#include <unicode/ucol.h>

namespace {

/// Only asked, never changed, and so shared by all threads.
const UCollator *collator()
{
    static const UCollator *const shared = [] {
        UErrorCode status = U_ZERO_ERROR;
        // That of the desktop. English leaves the order of other scripts to chance, and "C" knows neither kana nor numbers.
        const QString language = QLocale::system().uiLanguages().value(0);
        const bool isOther = !language.isEmpty() && language != u"C" && !language.startsWith(u"en");
        UCollator *opened = ucol_open(isOther ? language.toLatin1().replace('-', '_').constData() : "ja", &status);
        ucol_setAttribute(opened, UCOL_NUMERIC_COLLATION, UCOL_ON, &status);
        ucol_setAttribute(opened, UCOL_NORMALIZATION_MODE, UCOL_ON, &status);
        ucol_setStrength(opened, UCOL_TERTIARY);
        if (U_FAILURE(status))
            qFatal("Names can't be ordered: %s", u_errorName(status));
        return opened;
    }();
    return shared;
}

const UChar *units(QStringView text)
{
    return reinterpret_cast<const UChar *>(text.utf16());
}

} // namespace

int NameOrder::compare(QStringView left, QStringView right)
{
    return ucol_strcoll(collator(), units(left), int32_t(left.size()), units(right), int32_t(right.size()));
}

NameOrder::Key::Key(QStringView name)
{
    // Room for most names, so that the second call is rare. What is kept takes no more than it needs.
    QVarLengthArray<uint8_t, 256> bytes(name.size() * 4 + 16);
    const auto make = [&] { return ucol_getSortKey(collator(), units(name), int32_t(name.size()), bytes.data(), int32_t(bytes.size())); };
    const int32_t size = make();
    if (size > bytes.size()) {
        bytes.resize(size);
        make();
    }
    m_bytes = KeptBytes({reinterpret_cast<const char *>(bytes.constData()), size});
}
