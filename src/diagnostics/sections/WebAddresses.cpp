/*
 * Checks which parts of a text the Markdown expressions take for web addresses, and that escaped
 * stars don't start italics. A row is joined into one sentence, and exactly its address must be
 * found.
 */
#include "core/markdown/MarkdownRegex.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

namespace {

template<typename Expression>
QStringList matches(const Expression &expression, const QString &text, int group = 0)
{
    QStringList result;
    for (const Pattern::Match &match : expression.matches(text))
        result += match.text(group).toString();
    return result;
}

} // namespace

void Sections::webAddresses()
{
    const auto addresses = [](const QString &text) {
        // Group 3 of a link is its address; a bare address is the whole match. Both lists are
        // joined, so an address reported by both expressions would appear twice and fail the
        // check.
        return matches(MarkdownRegex::link(), text, 3) + matches(MarkdownRegex::autolink(), text);
    };
    const struct {
        QString name, before, address, after;
    } rows[] = {
        {u"URL は全角のかっこ・句点を含まない"_s, u"詳細は（"_s, u"https://example.com/a?b=1"_s, u"）。"_s},
        {u"日本語の直後の URL もリンクになる"_s, u"詳細は"_s, u"https://example.com/"_s, u"を見る"_s},
        {u"半角の文の中の URL は今までどおり"_s, u"see "_s, u"https://example.com/x_y-z.html"_s, u", ok"_s},
        {u"URL の中の対のかっこは URL に含める"_s, u"参考 "_s, u"https://example.com/wiki/Foo_(bar)"_s, u" です"_s},
        {u"文を囲むかっこの閉じは URL に含めない"_s, u"(参考 "_s, u"https://example.com/a"_s, u")"_s},
        {u"リンクの URL の中にかっこがあってもよい"_s, u"[事典]("_s, u"https://example.com/wiki/Foo_(bar)"_s, u") を見る"_s},
    };
    for (const auto &row : rows)
        SelfTest::same(row.name, addresses(row.before + row.address + row.after), QStringList{row.address});

    // The doubled backslashes are single ones in the text. Group 0 includes the stars, hence *斜体*
    // with its marks.
    SelfTest::same(u"\\* は斜体にしない"_s, matches(MarkdownRegex::italicStar(), u"2 \\* 3 \\* 4 と *斜体*"_s), QStringList{u"*斜体*"_s});
}
