#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/TextEditing.h"
#include "diagnostics/EditChecks.h"
#include "diagnostics/ShownNote.h"
#include "diagnostics/sections/FormatNames.h"
#include "diagnostics/sections/Sections.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Markers are hidden exactly where they style something.
void hiddenMarkers()
{
    const struct {
        QString name, text;
        QStringList hidden, shown;
    } rows[] = {
        {u"太字＋斜体: ***…*** の3文字がすべて隠れる"_s, u"***boldItalic*** と"_s, {u"***b"_s, u"**b"_s, u"*b"_s}, {}},
        {u"太字の中に [[ ]] があっても太字にする"_s, u"**重要 [[会議]]**"_s, {u"**重"_s}, {}},
        {u"ハイライトの中にコードがあってもハイライトにする"_s, u"==大事 `code` です=="_s, {u"==大"_s}, {}},
        {u"太字の中にリンクがあっても太字にする"_s, u"**[リンク](https://example.com/)**"_s, {u"**["_s}, {}},
        {u"コードの中の記号は飾りにしない"_s, u"`**a**`"_s, {}, {u"**a"_s}},
        {u"同じ段落の中なら行をまたいだ太字を表示する"_s, u"**一行目\n二行目**\n後"_s, {u"**一"_s, u"**\n"_s}, {}},
        {u"空いた行をまたいだ取り消し線は飾らない"_s, u"~~前\n\n後~~ と"_s, {}, {u"~~前"_s, u"~~ と"_s}},
        {u"行またぎ飾り: インラインコード内の ** で下の行が太字にならない"_s, u"`**コード`\n2行目**\n後"_s, {}, {u"**コ"_s, u"**\n"_s}},
    };
    for (const auto &row : rows) {
        ShownNote note(u"# 題\n"_s + row.text, SyntaxReveal::Mode::Hidden);
        const auto shows = [&note](const QString &part) { return note.shows(part); };
        SelfTest::report(row.name, std::ranges::none_of(row.hidden, shows) && std::ranges::all_of(row.shown, shows), row.text);
    }
}

} // namespace

void Sections::inlineEdges()
{
    hiddenMarkers();
    SelfTest::edits({
        {u"飾りの先頭で ⌘B: **** を入れず記号の外へ出る"_s, u"# 題\n**‸太字**\n"_s, {u"mdBold"}, u"# 題\n‸**太字**\n"_s},
        {u"複数書式の交差トグル: *あい*う の「いう」を太字にしても記号が衝突せず3文字すべて正しく読める"_s, u"# 題\n*あ‸い*う‸"_s, {u"mdBold"},
         u"# 題\n*あ*__*い*う__"_s},
        {u"段落をまたぐ ~~…~~ を選んで取り消し線を押すと、二重にせず外側の記号を外す"_s, u"‸~~1行目\n\n2行目~~‸"_s, {u"mdStrikethrough"},
         u"‸1行目\n\n2行目‸"_s},
    });
    SelfTest::report(u"インラインコードの中のカーソルには、飾りの記号を入れない"_s,
                     TextEditing::wrap(u"**"_s, {2, 0}, u"`字`", false) == EditResult{{}, {2, 0}}, {});

    const auto matches = [](const ScannedPattern &pattern, const QString &text) {
        QStringList found;
        for (const Pattern::Match &match : pattern.matches(text))
            found.append(match.text().toString());
        return found;
    };
    SelfTest::same(uR"(\** は太字にしない)"_s, matches(MarkdownRegex::bold(), uR"(\**そのまま\** と **太字**)"_s), QStringList{u"**太字**"_s});
    SelfTest::same(uR"(\_ \~~ \== も飾りにしない)"_s,
                   matches(MarkdownRegex::italicUnderscore(), uR"(\_a\_)"_s) + matches(MarkdownRegex::strike(), uR"(\~~a\~~)"_s)
                       + matches(MarkdownRegex::highlight(), uR"(\==a\==)"_s),
                   QStringList());
    SelfTest::same(u"書式状態: 末尾に空白を含む選択でも太字がオンとして判定される"_s, formatNames(u"# 題\n**‸太字** ‸"_s), u"body bold"_s);
}
