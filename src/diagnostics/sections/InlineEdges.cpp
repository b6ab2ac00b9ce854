/*
 * Checks awkward places for inline marks: a caret at the edge of a pair, selections that cross
 * existing marks or paragraphs, code, and escaped signs. Editing commands go through a table,
 * while the patterns, one toggle and the format state are asked directly.
 */
#include "core/markdown/InlineWrapping.h"
#include "core/markdown/MarkdownRegex.h"
#include "diagnostics/EditChecks.h"
#include "diagnostics/sections/FormatNames.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

void Sections::inlineEdges()
{
    SelfTest::edits({
        {u"飾りの先頭で ⌘B: **** を入れず記号の外へ出る"_s, u"# 題\n**‸太字**\n"_s, {u"mdBold"}, u"# 題\n‸**太字**\n"_s},
        {u"複数書式の交差トグル: *あい*う の「いう」を太字にしても記号が衝突せず3文字すべて正しく読める"_s, u"# 題\n*あ‸い*う‸"_s, {u"mdBold"},
         u"# 題\n*あ*__*い*う__"_s},
        {u"段落をまたぐ ~~…~~ を選んで取り消し線を押すと、二重にせず外側の記号を外す"_s, u"‸~~1行目\n\n2行目~~‸"_s, {u"mdStrikethrough"},
         u"‸1行目\n\n2行目‸"_s},
    });
    // Offset 2 is just inside the closing backtick. The expected result holds no edits and leaves
    // the caret where it was.
    SelfTest::report(u"インラインコードの中のカーソルには、飾りの記号を入れない"_s,
                     InlineWrapping::toggleStyle(u"**"_s, {2, 0}, u"`字`", false) == EditResult{{}, {2, 0}}, {});

    const auto matches = [](const ScannedPattern &pattern, const QString &text) {
        QStringList found;
        for (const Pattern::Match &match : pattern.matches(text))
            found.append(match.text().toString());
        return found;
    };
    SelfTest::same(uR"(\** は太字にしない)"_s, matches(MarkdownRegex::bold(), uR"(\**そのまま\** と **太字**)"_s), QStringList{u"**太字**"_s});
    // The three lists are joined, so one stray match from any of the patterns makes the result
    // non-empty.
    SelfTest::same(uR"(\_ \~~ \== も飾りにしない)"_s,
                   matches(MarkdownRegex::italicUnderscore(), uR"(\_a\_)"_s) + matches(MarkdownRegex::strike(), uR"(\~~a\~~)"_s)
                       + matches(MarkdownRegex::highlight(), uR"(\==a\==)"_s),
                   QStringList());
    // The selection runs on over the closing ** and a space, and neither may turn bold off.
    SelfTest::same(u"書式状態: 末尾に空白を含む選択でも太字がオンとして判定される"_s, formatNames(u"# 題\n**‸太字** ‸"_s), u"body bold"_s);
}
