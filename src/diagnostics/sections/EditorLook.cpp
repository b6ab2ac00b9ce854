#include "diagnostics/EditorProbe.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/ShownLines.h"
#include "diagnostics/sections/Sections.h"
#include "ui/theme/EditorTheme.h"

#include <cmath>

using namespace Qt::StringLiterals;
using SelfTest::report;

/// The user's choice of font, size, line height and width is what the text has.
void Sections::editorLook()
{
    EditorProbe probe(u"# 題\n本文の行\n## 見出し\n- 項目\n**太字**の行"_s, {0, 0});
    const EditorTheme theme = EditorTheme::current();
    const QFont body = probe.context().style.body;
    SelfTest::same(u"本文の文字が、設定のフォントと大きさ"_s, body, theme.bodyFont());
    const auto height = [&probe] { return qRound(ShownLines::with(probe.view().flow(), u"本文の行"_s).frame().height()); };
    SelfTest::same(u"本文の行の高さが、設定の行の高さ＋段落の下の余白"_s, height, qRound(theme.fontSize * theme.lineHeight) + qRound(theme.fontSize * 0.5));
    const qreal margin = probe.view().textOrigin().x(), expected = std::max(std::floor((probe.view().width() - theme.maxWidth) / 2), 48.0);
    report(u"本文の幅を最大の幅までにして、中央に寄せる"_s, std::abs(margin - expected) < 1, u"左右の余白 %1（期待 %2）"_s.arg(margin).arg(expected));
    const qsizetype heading = probe.text().indexOf(u"## "_s);
    TextFlow &flow = probe.view().flow();
    report(u"見出しの「## 」は幅を取らない"_s, std::abs(flow.caretRect({heading}).x() - flow.caretRect({heading + 3}).x()) < 0.2, {});
}
