/*
 * Checks completion in two halves without an editor: what counts as a started name at the end of a
 * line, and which tags match it. `typed` condenses the first into a short string, and
 * `CompletionNames` is asked directly for the second.
 */
#include "core/notes/Completion.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

/// What is typed at the end of a line, after the letter of what it is: "t#仕".
QString typed(const QString &line)
{
    const auto completion = Completion::at(line, line.size());
    if (!completion)
        return {};
    // The letters are picked by the number of the kind, so their order must follow that
    // enumeration: t for a tag, w for a note name, h for a heading. The heading row gives `hか`, so
    // its range begins behind the #.
    return QStringLiteral("twh")[int(completion->kind)] + line.sliced(completion->range.location, completion->range.length);
}

} // namespace

void Sections::completions()
{
    // An empty expectation means that nothing is offered. #123 is refused as an issue number while
    // #2026/ passes, so digits alone decide nothing; the slash makes it a tag.
    const struct {
        QString check;
        QString line;
        QString typed;
    } lines[] = {
        {u"タグの候補: 空白のあとの # から打った所まで"_s, u"本文 #仕"_s, u"t#仕"_s},
        {u"タグの候補: ネストの途中（親/）も続けて出す"_s, u"本文 #仕事/"_s, u"t#仕事/"_s},
        {u"タグの候補: # だけでは出さない（見出しを書くたびに出ないよう、1文字打ってから）"_s, u"本文 #"_s, {}},
        {u"タグの候補: # のあとに1文字打つと出す（行の頭でも）"_s, u"#暮"_s, u"t#暮"_s},
        {u"タグの候補: 見出し（# のあとに空白）では出さない"_s, u"# 見出し"_s, {}},
        {u"タグの候補: ## では出さない"_s, u"##"_s, {}},
        {u"タグの候補: 文字の直後の # では出さない"_s, u"本文#仕"_s, {}},
        {u"タグの候補: 課題の番号（#123）では出さない"_s, u"課題 #123"_s, {}},
        {u"タグの候補: 数字で始まるタグでは出す"_s, u"本文 #2026/"_s, u"t#2026/"_s},
        {u"候補: コードの中では出さない"_s, u"`a` `#仕"_s, {}},
        {u"候補: コードの後ろでは出す"_s, u"`a` #仕"_s, u"t#仕"_s},
        {u"リンクの候補: [[ から打った所まで"_s, u"参照 [[ぬり"_s, u"wぬり"_s},
        {u"リンクの候補: 名前のあとの # からは見出し"_s, u"参照 [[ヌリン観察#か"_s, u"hか"_s},
        {u"リンクの候補: 埋め込みと、閉じたリンクでは出さない"_s, u"![[a [[b]]"_s, {}},
    };
    for (const auto &row : lines)
        same(row.check, typed(row.line), row.typed);

    const CompletionNames tags({u"仕事"_s, u"仕事/会議"_s, u"仕事/日報"_s, u"暮らし"_s, u"家の仕事"_s});
    // 家の仕事 only contains the typed word, so it comes after the three tags that begin with it.
    same(u"タグの候補: 打った所から始まるタグを先に、途中に含むタグをあとに"_s, tags.tagsMatching(u"#仕事"),
         QStringList{u"#仕事"_s, u"#仕事/会議"_s, u"#仕事/日報"_s, u"#家の仕事"_s});
    // With the slash typed, 仕事 itself no longer matches and only the tags beneath it remain.
    same(u"タグの候補: 親/ まで打つと、その下のタグ"_s, tags.tagsMatching(u"#仕事/"), QStringList{u"#仕事/会議"_s, u"#仕事/日報"_s});
    same(u"タグの候補: 打った分と同じタグだけなら出さない"_s, tags.tagsMatching(u"#暮らし"), QStringList());
    // The matching itself lists all five tags for a lone #. Holding the list back until a letter
    // follows is decided earlier, by `Completion::at`.
    same(u"# だけを打った時点では、今あるタグを全部出す"_s, tags.tagsMatching(u"#").size(), qsizetype(5));
    const CompletionNames others({u"ヌリン"_s, u"ABC"_s});
    // ぬり finds ヌリン and the full-width ａｂ finds ABC, so kana, width and case are evened out before
    // comparing.
    same(u"タグの候補: ひらがな・全角でもカタカナや半角タグに当たる"_s, others.tagsMatching(u"#ぬり") + others.tagsMatching(u"#ａｂ"),
         QStringList{u"#ヌリン"_s, u"#ABC"_s});
}
