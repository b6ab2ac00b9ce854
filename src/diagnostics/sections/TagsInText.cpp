/*
 * Checks which words of a note count as tags and how a note's tags are filtered and arranged as a
 * tree. Text goes through MarkdownText::tags, whose results are joined with spaces so that order
 * and repeats are compared too. Tags from the front matter come before those in the body.
 */
#include "core/markdown/MarkdownText.h"
#include "core/notes/NoteSummary.h"
#include "core/notes/TagNode.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

namespace {

void tagsOfANote()
{
    // The first line holds nothing but a tag, so the title must come from the file name: a.md
    // gives a.
    const NoteSummary note = NoteSummary::make(u"/tmp/a.md"_s, u"#最初のタグ\n本文 #仕事 と #仕事/議事録 と #Private。"_s, {}, {}, u"/tmp"_s);
    SelfTest::same(u"タグ行はタイトルにしない"_s, note->title, u"a"_s);
    // A parent matches by whole path segments: 仕事 covers 仕事/議事録, but 仕, a mere beginning of the
    // word, does not.
    SelfTest::same(u"子タグも親タグで絞り込める"_s, QList{note.hasTag(u"仕事"_s), note.hasTag(u"仕事/議事録"_s), note.hasTag(u"仕"_s)},
                   QList{true, true, false});
    QStringList tree;
    for (const TagNode &tag : TagNode::tree({note}))
        tree.append(tag.id + u'(' + (tag.children.isEmpty() ? QString() : tag.children.first().id) + u')');
    // Sorting makes the check independent of the order in which the tree lists its top tags.
    tree.sort();
    SelfTest::same(u"タグのツリー"_s, tree, QStringList{u"private()"_s, u"仕事(仕事/議事録)"_s, u"最初のタグ()"_s});
}

} // namespace

void Sections::tagsInText()
{
    const auto tags = [](const QString &text) { return MarkdownText::tags(text).join(u' '); };
    SelfTest::same(u"前書きの tags: もタグとして読む（[a, b]・# と引用符は外す・数字だけと空白入りは除く・本文と重ねない）"_s,
                   tags(u"---\ntags: [旅, \"#読書\", 2026, よく 使う]\n---\n# 題\n本文 #仕事 #旅"_s), u"旅 読書 仕事"_s);
    SelfTest::same(u"前書きの tags: の「- 名前」の並びも読む"_s,
                   tags(u"---\ntitle: x\ntags:\n  - 仕事/議事録\n  - Idea\nauthor: y\n---\n本文"_s), u"仕事/議事録 Idea"_s);
    SelfTest::same(u"前書きの外の tags: は読まない"_s, tags(u"# 題\ntags: [旅]"_s), QString());
    // A # directly after a letter, as in C#言語, starts no tag, while one directly after opening
    // emphasis signs does, and the closing signs are not part of the name.
    SelfTest::same(u"飾りの中のタグもタグのまま"_s,
                   tags(u"本文 **#仕事** と ~~#旅行~~ と ==#読書== と *#料理* と C#言語 と ## 見出し"_s), u"仕事 旅行 読書 料理"_s);
    SelfTest::same(u"リンクの行き先はタグではない"_s, tags(u"[目次](#intro) と [[#見出し]] と #旅"_s), u"旅"_s);
    tagsOfANote();
    SelfTest::same(u"タグの抽出"_s,
                   tags(u"#最初のタグ\n本文 #仕事 と #仕事/議事録 と #Private。#仕事\n# 見出しはタグではない\n`#code` は対象外 C#言語 "
                        "https://example.com/#anchor #123\n（#括弧内）\n```\n#コード内\n```"_s),
                   u"最初のタグ 仕事 仕事/議事録 Private 括弧内"_s);
}
