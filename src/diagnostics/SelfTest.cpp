#include "diagnostics/SelfTest.h"

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

int failures = 0;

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

void print(const QString &line)
{
    std::puts(line.toUtf8().constData());
    std::fflush(stdout);
}

} // namespace

void SelfTest::report(const QString &name, bool ok, const QString &got)
{
    if (ok)
        return print(u"PASS  "_s + name);
    ++failures;
    print(u"FAIL  "_s + name + u"  got: "_s + quoted(got));
}

int SelfTest::run(std::span<void (*const)()> sections)
{
    failures = 0;
    for (const auto section : sections)
        section();
    return failures;
}
