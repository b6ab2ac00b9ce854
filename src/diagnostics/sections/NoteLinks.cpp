/*
 * Checks how links in a note are read and rewritten after another note moves. A helper puts the
 * moved file in a temporary folder and asks MovedLinks for the new text of a note at the folder's
 * top. An empty result stands for no rewrite.
 */
#include "core/markdown/WikiLinks.h"
#include "core/workspace/MovedLinks.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

/// What a note at the top says after something was moved.
QString after(const FileMover::Moved &move, const QString &text)
{
    const QTemporaryDir folder;
    const QString to = folder.filePath(move.to);
    QDir().mkpath(QFileInfo(to).path());
    // Just the destination is created, as an empty file, which is how the disk looks after a move.
    if (!QFile(to).open(QIODevice::WriteOnly))
        return u"(no file)"_s;
    const MovedLinks links(folder.path(), Journey({{folder.filePath(move.from), to}}), {});
    return links.followed(text, folder.filePath(u"目次.md"_s)).value_or(QString());
}

} // namespace

void Sections::noteLinks()
{
    same(u"リンク先の名前（フォルダ・拡張子・大文字を無視）"_s, WikiLinks::key(u"仕事/Memo.md"), u"memo"_s);
    same(u"名前変更でリンクと埋め込みを書き換える（表示名・見出し・フォルダは保つ）"_s,
         after({u"仕事/旧名.md"_s, u"仕事/新名.md"_s}, u"[[旧名]] と [[旧名|表示]] と [[仕事/旧名#見出し]] と ![[旧名]] と [[別]]"_s),
         u"[[新名]] と [[新名|表示]] と [[仕事/新名#見出し]] と ![[新名]] と [[別]]"_s);
    same(u"関係ないリンクだけなら書き換えない"_s, after({u"旧名.md"_s, u"新名.md"_s}, u"[[別]]"_s), QString());

    // None of these may change: a same-named file in another folder, inline code and fenced code.
    const QString others = u" [同名](別/議事録.md) `[例](仕事/議事録.md)`\n```md\n[例](仕事/議事録.md)\n```"_s;
    same(u"メモの移動は同じ場所を指すリンクだけ直し、表示名・見出し・コード例を保つ"_s,
         after({u"仕事/議事録.md"_s, u"共有/定例 #1.md"_s}, u"[読む](仕事/議事録.md#概要)"_s + others), u"[読む](共有/定例%20%231.md#概要)"_s + others);
    same(u"バックリンクの文脈はリンクのある行"_s,
         WikiLinks::linkingLine(u"# A\n\n詳しくは [[旧名|こちら]]\n", u"旧名"_s).value_or(WikiLinks::LinkingLine()).text, u"詳しくは [[旧名|こちら]]"_s);
}
