/*
 * Feeds a table of drags to SidebarDrop::target and compares its answers with those expected. Each
 * row gives one dragged item, the places it is held over and the target wanted for each place.
 * Paths are written short and completed against a fixed workspace root before the call.
 */
#include "core/workspace/SidebarDrop.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <QList>

using namespace Qt::StringLiterals;

namespace {

const QString root = u"/tmp/メモ"_s;

// Lets the rows name paths inside the workspace briefly: 仕事 becomes /tmp/メモ/仕事. A leading slash is
// kept as it is, which is how a row names something outside, and an empty path stays empty because
// places such as the header carry no folder.
QString absolute(const QString &path) { return path.isEmpty() || path.startsWith(u'/') ? path : root + u'/' + path; }

} // namespace

void Sections::sidebarDrops()
{
    using SidebarDrop::Place;
    using SidebarDrop::Target;
    // over and targets are matched by position, so they need the same length. A {} among the
    // targets is a default Target, the answer expected where the drop is refused.
    const struct {
        QString check;
        QString item;
        QList<Place> over;
        QList<Target> targets;
    } rows[] = {
        {u"ほかのフォルダの行へ落とすと、その中へ"_s, u"仕事/議事録"_s, {{Place::Folder, u"暮らし"_s}}, {{Target::Folder, u"暮らし"_s}}},
        {u"自分の行には落とせない"_s, u"仕事/議事録"_s, {{Place::Folder, u"仕事/議事録"_s}}, {{}}},
        {u"今いるフォルダの行には落とせない（1つ上へ読み替えない）"_s, u"仕事/議事録"_s, {{Place::Folder, u"仕事"_s}}, {{}}},
        {u"自分の中のフォルダには落とせない"_s, u"仕事"_s, {{Place::Folder, u"仕事/議事録"_s}}, {{}}},
        {u"「フォルダ」の見出し・下の余白・「すべてのメモ」は、いちばん上の階層へ"_s, u"仕事/議事録"_s,
         {{Place::FoldersHeader}, {Place::Blank}, {Place::AllNotes}}, {{Target::Root}, {Target::Root}, {Target::Root}}},
        {u"いちばん上のフォルダは、いちばん上へは落とせない"_s, u"仕事"_s, {{Place::FoldersHeader}, {Place::Blank}, {Place::AllNotes}}, {{}, {}, {}}},
        {u"未分類・タグなどの行には落とせない"_s, u"仕事/議事録"_s, {{Place::Other}}, {{}}},
        {u"アーカイブ・ゴミ箱の行へ落とせる"_s, u"仕事/議事録"_s, {{Place::Archive}, {Place::Trash}}, {{Target::Archive}, {Target::Trash}}},
        {u"ゴミ箱の中のものは、ゴミ箱の行には落とせない"_s, u".trash/古い"_s, {{Place::Trash}}, {{}}},
        {u"外から持ってきたものは、今いる所の判定をしない（写して取り込む）"_s, u"/tmp/外/書き出し"_s, {{Place::Folder, u"仕事"_s}, {Place::Blank}},
         {{Target::Folder, u"仕事"_s}, {Target::Root}}},
        {u"名前の先頭が同じ別のフォルダへは落とせる"_s, u"仕事"_s, {{Place::Folder, u"仕事の資料"_s}}, {{Target::Folder, u"仕事の資料"_s}}},
        {u"ワークスペースとそれを含むフォルダは、中へ写せない"_s, u"/tmp"_s, {{Place::Folder, u"仕事"_s}, {Place::Blank}}, {{}, {}}},
    };
    for (const auto &row : rows) {
        bool isRight = true;
        for (qsizetype i = 0; i < row.over.size(); ++i) {
            const Place place{row.over[i].kind, absolute(row.over[i].folder)};
            const Target expected{row.targets[i].kind, absolute(row.targets[i].folder)};
            isRight &= SidebarDrop::target(place, {absolute(row.item)}, root) == expected;
        }
        SelfTest::report(u"ドラッグ: "_s + row.check, isRight, {});
    }
}
