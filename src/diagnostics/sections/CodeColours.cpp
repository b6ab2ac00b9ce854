/*
 * Splits short samples of code into tokens and compares them, written out as `kind[text]`, with
 * the expected string. Text that belongs to no token is left out, so a row also pins what stays
 * uncoloured, such as `name` in `let name`. The tokens are joined in the order they arrive, so
 * that order counts too.
 */
#include "core/markdown/CodeTokenizer.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

void Sections::codeColours()
{
    // The kinds stand for colours more than for grammar: a JSON key, `true` and a constant such as
    // MAX_COUNT all come out as number. An empty or unknown language must give no tokens at all,
    // even where the text holds quotes and digits.
    const struct {
        QString name, language, code, coloured; ///< "comment[// a] type[Int]"
    } rows[] = {
        {u"Swift のコメント・キーワード・型・数値・文字列を色分けする"_s, u"swift"_s, u"// note\nlet count: Int = 42\nlet name = \"Vantu\""_s,
         u"comment[// note] keyword[let] type[Int] number[42] keyword[let] string[\"Vantu\"]"_s},
        {u"JSON のキーは数値・定数の色、値の文字列は文字列の色"_s, u"json"_s, u"{\"name\": \"Vantu\", \"beta\": true}"_s,
         u"number[\"name\"] string[\"Vantu\"] number[\"beta\"] number[true]"_s},
        {u"HTML のタグ名は型名・タグ名の色、属性名は数値・定数の色"_s, u"html"_s, u"<!-- c --><a href=\"/\">Vantu</a>"_s,
         u"comment[<!-- c -->] type[a] number[href] string[\"/\"] type[a]"_s},
        {u"関数の名前（作るとき・呼ぶとき）と大文字の定数を見分ける"_s, u"swift"_s,
         u"func countNurins(in barsk: Barsk) -> Int {\n    let MAX_COUNT = 3\n    return fallback(MAX_COUNT)\n}"_s,
         u"keyword[func] function[countNurins] keyword[in] type[Barsk] type[Int] keyword[let] number[MAX_COUNT] number[3] "
         "keyword[return] function[fallback] number[MAX_COUNT]"_s},
        {u"Python の def の名前と呼び出しを関数の色にする"_s, u"python"_s, u"def count(barsk):\n    return len(barsk)"_s,
         u"keyword[def] function[count] keyword[return] function[len]"_s},
        {u"言語指定なしは色分けしない"_s, u""_s, u"let x = 1"_s, u""_s},
        {u"知らない言語名は色分けしない"_s, u"markdown"_s, u"# 見出し\n「かぎ」と \"引用\" の 2 つ"_s, u""_s},
        {u"設定ファイル（toml など）のコメント・文字列・数値・真偽値を色分けする"_s, u"toml"_s, u"# 設定\nname = \"Vantu\"\nbeta = true\nport = 8080"_s,
         u"comment[# 設定] string[\"Vantu\"] number[true] number[8080]"_s},
    };
    // Indexed by the number of the token's kind, so the names must keep the order of that
    // enumeration. A kind added there without a name here would read past the end of the list.
    static const QStringList kinds = {u"comment"_s, u"keyword"_s, u"string"_s, u"number"_s, u"type"_s, u"function"_s};
    for (const auto &row : rows) {
        QStringList coloured;
        for (const CodeTokenizer::Token &token : CodeTokenizer::tokens(row.code, row.language))
            coloured += kinds[int(token.kind)] + u'[' + row.code.sliced(token.range.location, token.range.length) + u']';
        SelfTest::same(u"コード構文ハイライト: "_s + row.name, coloured.join(u' '), row.coloured);
    }
}
