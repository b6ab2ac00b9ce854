/*
 * Checks how inline Markdown is drawn, by turning the style of chosen characters into words. A
 * table pairs pieces of text with the look expected at their first character, and each row is laid
 * out in a fresh note with its marks hidden. Two cases stand outside the table: one where an edit
 * must undo a style, and one about writing direction.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/ShownNote.h"
#include "diagnostics/sections/Sections.h"
#include "ui/text/TextSurface.h"

using namespace Qt::StringLiterals;

namespace {

/// How the first character of a text looks: what tells it from the text around it.
QString look(TextFlow &flow, const QString &part)
{
    const CharStyle style = ShownLines::style(flow, part);
    // A hidden mark returns at once, since none of its other attributes can be seen.
    if (style.hidden)
        return u"hidden"_s;
    // Colours are compared with those of a default EditorStyle, so the note on show has to use the
    // same ones.
    const EditorStyle colours;
    QStringList words;
    // The order here fixes the order in expected strings such as "bold highlight". Links and tags
    // both come out as "link".
    for (const auto &[has, word] : {std::pair(style.font.bold(), u"bold"_s), std::pair(style.font.italic(), u"italic"_s),
                                    std::pair(style.strike, u"strike"_s),
                                    std::pair(style.background && style.background->color == colours.highlight, u"highlight"_s),
                                    std::pair(style.color == colours.link || style.color == colours.tag, u"link"_s)}) {
        if (has)
            words.append(word);
    }
    return words.join(u' ');
}

// parts and looks go together by index and need the same length. Plain text has an empty look.
struct LookRow {
    QString name;
    QString text;
    QStringList parts;
    QStringList looks;
};

// A part is found by its text, so overlapping parts single out characters: ***b, **b and *b start
// at the first, second and third asterisk of ***boldItalic***.
const QList<LookRow> rows = {
    {u"複数行の取り消し線（1回の改行）: 1行目と2行目の両方に取り消し線が付く"_s, u"~~1行目\n2行目~~"_s, {u"1行目"_s, u"2行目"_s}, {u"strike"_s, u"strike"_s}},
    {u"複数行の太字（1回の改行）: 両方の行が太字になる"_s, u"**太1\n太2**"_s, {u"太1"_s, u"太2"_s}, {u"bold"_s, u"bold"_s}},
    {u"複数行のハイライト（1回の改行）: 両方の行に背景が付く"_s, u"==高1\n高2=="_s, {u"高1"_s, u"高2"_s}, {u"highlight"_s, u"highlight"_s}},
    {u"太字＋斜体: ***…*** の3文字がすべて隠れ、中身が太字かつ斜体になる"_s, u"***boldItalic***"_s,
     {u"***b"_s, u"**b"_s, u"*b"_s, u"boldItalic"_s}, {u"hidden"_s, u"hidden"_s, u"hidden"_s, u"bold italic"_s}},
    {u"ハイライト入れ子: ==**太字**== の背景が潰れず、==[リンク](url)== のリンク色が残る"_s, u"==**太字**== と ==[リンク](https://example.org)=="_s,
     {u"太字"_s, u"リンク"_s}, {u"bold highlight"_s, u"highlight link"_s}},
    {u"行またぎ飾り: インラインコード内の ** で下の行が太字にならない"_s, u"`**コード`\n2行目**"_s, {u"2行目"_s}, {QString()}},
    {u"空いた行をまたいだ取り消し線は飾らない"_s, u"~~前\n\n後~~ と"_s, {u"~~前"_s, u"前"_s, u"~~ と"_s}, {QString(), QString(), QString()}},
    {u"太字の中に [[ ]] があっても太字にする"_s, u"**重要 [[会議]]**"_s, {u"**重"_s, u"重要"_s}, {u"hidden"_s, u"bold"_s}},
    {u"ハイライトの中にコードがあってもハイライトにする"_s, u"==大事 `code` です=="_s, {u"==大"_s, u"大事"_s}, {u"hidden"_s, u"highlight"_s}},
    {u"太字の中にリンクがあっても太字にする"_s, u"**[リンク](https://example.org)**"_s, {u"**["_s, u"リンク"_s}, {u"hidden"_s, u"bold link"_s}},
    {u"太字のタグは、太字のままタグの色になる"_s, u"本文 **#仕事** 終わり"_s, {u"本文"_s, u"#仕事"_s, u"終わり"_s}, {QString(), u"bold link"_s, QString()}},
    {u"そのままの URL はリンクの色になる"_s, u"前 https://example.org/x 後"_s, {u"https"_s, u"後"_s}, {u"link"_s, QString()}},
    {u"コードの中の記号は飾りにしない"_s, u"`**a**`"_s, {u"**a"_s, u"a"_s}, {QString(), QString()}},
};

} // namespace

void Sections::inlineLooks()
{
    for (const LookRow &row : rows) {
        const auto looks = [&row] {
            // The title line comes first so that the row's text is body text, without the look of
            // a title.
            ShownNote note(u"# 題\n"_s + row.text + u'\n', SyntaxReveal::Mode::Hidden);
            QStringList looks;
            for (const QString &part : row.parts)
                looks.append(look(note.editor.flow(), part));
            return looks;
        };
        SelfTest::same(row.name, looks, row.looks);
    }

    const QString split = u"# 題\n**1行目\n2行目**\n"_s;
    // The caret goes before the line break inside the bold text, so one Enter leaves an empty line
    // between the two marks and they no longer pair up.
    EditorProbe probe(split, {split.indexOf(u"\n2"_s), 0});
    const auto looks = [&] {
        const QString before = look(probe.view().flow(), u"1行目"_s);
        probe.perform(u"insertNewline"_s);
        return before + u" → "_s + look(probe.view().flow(), u"1行目"_s);
    };
    EditorProbe hebrew(u"# 題\nאב `--x` גד"_s, {0, 0});
    // "-x" is found at the second hyphen and "x" at the letter after it. Hyphens have no strong
    // direction of their own, so among Hebrew letters they could land to the right of x; a smaller
    // horizontal position shows that they didn't.
    const auto placeBefore = [&hebrew](const QString &letters) { return hebrew.view().flow().caretRect({hebrew.text().indexOf(letters)}).x(); };
    SelfTest::report(u"ヘブライ語の中でも、コードは左から右"_s, placeBefore(u"-x"_s) < placeBefore(u"x"_s), {});
    // Nothing follows the arrow because the upper line, once plain, has no words to report.
    SelfTest::same(u"行またぎ飾り: 空行を入れて段落を分けると、上の行の太字の残像が消える"_s, looks, u"bold → "_s);
}
