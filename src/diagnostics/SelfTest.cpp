/*
 * Turns the outcome of each check into a printed line and counts the failures. A run resets the
 * count, calls the groups one after another and returns the total; report, called directly or
 * through check, adds to it and remembers the name. Both are plain globals without a lock, so
 * checks have to run on one thread.
 */
#include "diagnostics/SelfTest.h"

#include "tools/PrintLine.h"

using namespace Qt::StringLiterals;

namespace {

int failures = 0;
QString latest; ///< The last check with a result.

/// A text on one line, in quotes, with all that can't be seen written out.
QString quoted(const QString &text)
{
    QString result = u"\""_s;
    for (const char32_t character : text.toUcs4()) {
        switch (character) {
        case U'\\': case U'"': case U'\'': result += u'\\' + QChar(char16_t(character)); continue;
        case U'\0': result += u"\\0"_s; continue;
        case U'\n': result += u"\\n"_s; continue;
        case U'\r': result += u"\\r"_s; continue;
        case U'\t': result += u"\\t"_s; continue;
        }
        if (QChar::isPrint(character))
            result += QChar::fromUcs4(character);
        else
            result += u"\\u{%1}"_s.arg(uint(character), 0, 16);
    }
    return result + u'"';
}

} // namespace


void SelfTest::report(const QString &title, bool ok, const QString &got)
{
    const QString name = QString(title).replace(u'\n', u'⏎'); // a line for each result
    latest = name;
    if (ok)
        return printLine(u"PASS  "_s + name);
    ++failures;
    printLine(u"FAIL  "_s + name + u"  got: "_s + quoted(got));
}

void SelfTest::check(const QString &name, const std::function<void()> &body)
{
    try {
        // The body reports its own result; one that returns without doing so leaves no line.
        body();
    } catch (const std::exception &missing) {
        report(name, false, QString::fromUtf8(missing.what()));
    }
}

int SelfTest::run(std::span<void (*const)()> sections)
{
    return run(QList<std::function<void()>>(sections.begin(), sections.end()));
}

int SelfTest::run(const QList<std::function<void()>> &parts)
{
    failures = 0;
    for (const auto &part : parts) {
        try {
            part();
        } catch (const std::exception &missing) { // outside of any check
            // The rest of this group is skipped, and the last reported name shows how far it got.
            report(u"「%1」の次の確認"_s.arg(latest), false, QString::fromUtf8(missing.what()));
        }
    }
    return failures;
}
