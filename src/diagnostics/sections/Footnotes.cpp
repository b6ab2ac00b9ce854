/*
 * Checks when closing a footnote reference, or the insert command, adds a line for the note and
 * where the caret goes then. Each row gives a note, the keys and the note they should lead to, so
 * rows don't depend on each other.
 */
#include "diagnostics/KeyChecks.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

/// Whoever closes a reference gets the line for its note, where there is none yet.
void Sections::footnotes()
{
    const QString note = u"\n\n[^1]: 注の文"_s;
    // The bracket that closes a reference is a key of its own, as it is what adds the line. A new
    // note goes behind an empty line, or directly below a note that ends the text. Titles, code
    // and line starts get none. ⟦ ⟧ enclose what is still folded: a section opens if the new line
    // falls into it. One undo takes back both reference and note.
    SelfTest::keys({
        {u"最後の行が注なら、注の行はそのすぐ下に足す"_s, u"# 題\n本文‸"_s + note, u"「[^2」 「]」"_s, u"# 題\n本文[^2]"_s + note + u"\n[^2]: ‸"_s},
        {u"注の行がもうある名前なら、足さない"_s, u"# 題\n本文‸"_s + note, u"「[^1」 「]」"_s, u"# 題\n本文[^1]‸"_s + note},
        {u"行の頭で打った [^1]（注の行を書いている途中）には、足さない"_s, u"# 題\n‸"_s, u"「[^1」 「]」"_s, u"# 題\n[^1]‸"_s},
        {u"インラインコードの中の [^1] には、足さない"_s, u"# 題\n本文`‸"_s, u"「[^1」 「]」"_s, u"# 題\n本文`[^1]‸"_s},
        {u"コード例に同名の注があっても本文の脚注を作る"_s, u"# 題\n```\n[^a]: 記入例\n```\n本文‸"_s, u"「[^a」 「]」"_s,
         u"# 題\n```\n[^a]: 記入例\n```\n本文[^a]\n\n[^a]: ‸"_s},
        {u"2本の囲みのコード内では脚注を作らない"_s, u"# 題\n``記入例 ‸``"_s, u"「[^a」 「]」"_s, u"# 題\n``記入例 [^a]‸``"_s},
        {u"閉じたコードの後ろでは本文の脚注を作る"_s, u"# 題\n``例 ` の字`` 本文‸"_s, u"「[^a」 「]」"_s, u"# 題\n``例 ` の字`` 本文[^a]\n\n[^a]: ‸"_s},
        {u"タイトルの行の [^1] には、足さない"_s, u"# 題‸"_s, u"「[^1」 「]」"_s, u"# 題[^1]‸"_s},
        {u"脚注挿入: 途中にある折りたたまれた見出しを解除しない"_s, u"# 題\n本文‸\n## 節\n中身\n## 次\n"_s, u"たたむ(## 節) mdInsertFootnote"_s,
         u"# 題\n本文[^1]\n## 節\n⟦中身\n⟧## 次\n\n[^1]: ‸"_s},
        {u"脚注挿入: 注を書く所がたたまれていれば、広げる"_s, u"# 題\n本文‸\n## 節\n中身\n"_s, u"たたむ(## 節) mdInsertFootnote 「注」"_s,
         u"# 題\n本文[^1]\n## 節\n中身\n\n[^1]: 注‸"_s},
        {u"脚注の印を閉じるときも、注を書く所を広げる"_s, u"# 題\n本文[^a‸\n## 節\n中身"_s, u"たたむ(## 節) 「]」 「注」"_s,
         u"# 題\n本文[^a]\n## 節\n中身\n\n[^a]: 注‸"_s},
        {u"脚注を入れて1回取り消すと、印も注も消える"_s, u"# 題\n本文‸\n次"_s, u"mdInsertFootnote undo"_s, u"# 題\n本文‸\n次"_s},
        {u"脚注の印を閉じると、注の行ができる"_s, u"# 題\n本文[^a‸\n次"_s, u"「]」"_s, u"# 題\n本文[^a]\n次\n\n[^a]: ‸"_s},
        {u"脚注の印のすぐ後ろで ⌫（まとめて消える）"_s, u"# 題\n本文[^a]‸です\n\n[^a]: 注"_s, u"⌫"_s, u"# 題\n本文‸です\n\n[^a]: 注"_s},
    });
}
