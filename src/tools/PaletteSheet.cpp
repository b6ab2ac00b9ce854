/*
 * Builds one HTML page that shows the colours worked out from a few seeds, and writes it to a
 * file. The seeds are parsed first, then turned into one ThemeColors, from which the sections are
 * made in turn: contrast checks, small pictures of the window, scales and tables. The helpers
 * return pieces of HTML that are nested and joined as strings, and they change no shared state.
 */
#include "tools/PaletteSheet.h"

#include "base/FileWriter.h"

#include <QFileInfo>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

using Roles = ThemeColors::Roles;

// The class names here are the ones that the functions below write into their tags, so a renamed
// class has to change in both places. The theme's own colours are not in here: they go into style
// attributes, which lets a light and a dark sample stand on the same page.
const QString styleSheet = uR"(body{margin:0;padding:24px;font:14px/1.7 -apple-system,"Hiragino Sans",sans-serif;background:#F4F4F2;color:#1B1B1B}
h1{font-size:20px;margin:0 0 16px}h2{font-size:15px;margin:32px 0 8px}h3{font-size:12px;margin:0 0 8px;font-weight:600}h4{font-size:22px;margin:0 0 8px}
.chips{display:flex;flex-wrap:wrap;gap:8px}.chip{min-width:88px;padding:16px 8px 8px;border-radius:8px;display:flex;flex-direction:column;font-size:12px}
.chip.none{background:#fff;border:1px dashed #999;color:#555}
.samples{display:grid;grid-template-columns:repeat(auto-fit,minmax(520px,1fr));gap:16px}
.sample{padding:16px;border-radius:12px}.cols{display:grid;grid-template-columns:112px 176px 1fr;border-radius:8px;overflow:hidden}
.side,.list,.paper{padding:16px}.side p,.list p{margin:0 0 8px;font-size:13px}.row{padding:8px;border-radius:8px}
.paper p{margin:0 0 16px}code{padding:2px 4px;border-radius:4px;font-family:ui-monospace,Menlo,monospace;font-size:13px}
pre{padding:16px;border-radius:8px;font:13px/1.6 ui-monospace,Menlo,monospace;overflow:auto;margin:0 0 16px}
.dot{display:inline-block;width:8px;height:8px;border-radius:50%}.check{display:inline-block;width:16px;height:16px;border-radius:4px;text-align:center;font-size:12px;line-height:16px}
.tag{display:inline-flex;align-items:center;gap:4px;padding:0 8px;margin:0 4px 4px 0;border-radius:8px;font-size:12px}.tag i{width:8px;height:8px;border-radius:50%}
.card{padding:8px 16px;border:1px solid;border-radius:8px}
table{border-collapse:collapse}th,td{padding:4px 16px;text-align:left;font-weight:400;font-size:13px}th{background:#fff}td{font-family:ui-monospace,Menlo,monospace}td.rule{font-family:inherit;background:#fff;color:#555}p{max-width:880px}
.ok{color:#1A7F37;font-weight:600}.ng{color:#B42318;font-weight:600}ul{margin:0;padding-left:24px}
)"_s;

/// `<tag class="…" style="property:colour;…">content</tag>`; `tag` may carry its class.
QString element(const QString &tag, const QString &style, const QString &content)
{
    // An empty style leaves the attribute out altogether.
    const QString attribute = style.isEmpty() ? QString() : u" style=\"%1\""_s.arg(style);
    // The closing tag takes what comes before the first space: `div class="chip"` closes with
    // `div`. The content goes in as it stands, which is what lets elements be nested, so plain
    // text must already be valid HTML. All four strings go to one arg() call, so a "%1" inside the
    // content isn't taken for a place to fill.
    return u"<%1%2>%3</%4>"_s.arg(tag, attribute, content, tag.section(u' ', 0, 0));
}

QString background(SRGB colour) { return u"background:"_s + colour.code(); }
QString ink(SRGB colour) { return u"color:"_s + colour.code(); }

/// The colour as a surface, with a writing that can be read on it.
QString swatch(SRGB colour)
{
    // A luminance above 0.4 gets dark writing, 0.4 itself and anything below gets white. White,
    // with a luminance of 1, is therefore written on in dark.
    return background(colour) + u";color:"_s + (colour.luminance() > 0.4 ? u"#1B1B1B"_s : u"#FFFFFF"_s);
}

QString chip(const QString &label, SRGB colour)
{
    // Label and code are separate elements, which the column layout of .chip puts one below the
    // other.
    return element(u"div class=\"chip\""_s, swatch(colour), element(u"b"_s, {}, label) + element(u"span"_s, {}, colour.code()));
}

QString seed(const QString &label, std::optional<quint32> colour, const QString &fallback)
{
    // A seed that was given looks like the other chips. A missing one gets the dashed box, with
    // words in place of a code that say what is used for it.
    if (colour)
        return chip(label, SRGB::fromHex(*colour));
    return element(u"div class=\"chip none\""_s, {}, element(u"b"_s, {}, label) + element(u"span"_s, {}, fallback));
}

QString scale(const QList<SRGB> &colours)
{
    static const QStringList steps{u"50"_s, u"100"_s, u"200"_s, u"300"_s, u"400"_s, u"500"_s, u"600"_s, u"700"_s, u"800"_s, u"900"_s};
    QString chips;
    // Stops at the shorter of the two lists: eight colours would end at 700, and an eleventh would
    // not be shown.
    for (qsizetype i = 0; i < std::min(steps.size(), colours.size()); ++i)
        chips += chip(steps[i], colours[i]);
    return element(u"div class=\"chips\""_s, {}, chips) + u'\n';
}

QString summary(const ThemeColors &colors)
{
    const auto checks = colors.checks();
    QString failing;
    int failures = 0;
    for (const auto &check : checks) {
        if (check.passes())
            continue;
        ++failures;
        // The ratio has two decimals and the requirement one, so 4.468 against 4.5 reads "4.47 :
        // 1（基準 4.5 : 1）".
        failing += element(u"li"_s, {}, u"%1　%2　%3 : 1（基準 %4 : 1）"_s.arg(check.mode, check.name,
                           QString::number(check.ratio(), 'f', 2), QString::number(check.required, 'f', 1)));
    }
    // An empty list of checks ends up here too, with a count of 0.
    if (failures == 0)
        return element(u"p class=\"ok\""_s, {}, u"基準の検査 %1 件: すべて合格"_s.arg(checks.size())) + u'\n';
    // The total fills %1 and the failures %2, followed by the list that the loop gathered.
    return element(u"p class=\"ng\""_s, {}, u"基準の検査 %1 件のうち %2 件が届いていません"_s.arg(checks.size()).arg(failures))
        + element(u"ul"_s, {}, failing) + u'\n';
}

QString adjustments(const ThemeColors &colors)
{
    if (colors.adjustments.isEmpty())
        return u"<p>自動で直した役割はありません（決まりの明るさのまま、全部の基準を満たしています）。</p>\n"_s;
    QString items;
    // The adjustments are finished text from ThemeColors, and become list items unchanged.
    for (const QString &adjustment : colors.adjustments)
        items += element(u"li"_s, {}, adjustment);
    return u"<p>基準に届くよう、次の役割の明るさを自動で動かしました。</p>"_s + element(u"ul"_s, {}, items) + u'\n';
}

QString codeSample(const Roles &r)
{
    // Text outside such a span, like the brackets, inherits the colour that sample() sets on the
    // whole section.
    const auto span = [](SRGB colour, const QString &text) { return element(u"span"_s, ink(colour), text); };
    // A pre element keeps white space, so the line feeds and the two spaces of indent in these
    // strings show on the page.
    return element(u"pre"_s, background(r.codeBackground),
                   span(r.secondaryText, u"// コメント"_s) + u'\n'
                       + span(r.codeKeyword, u"func"_s) + u' ' + span(r.codeFunction, u"count"_s) + u"(in lanvey: "_s
                       + span(r.codeType, u"Lanvey"_s) + u") {\n  "_s
                       + span(r.codeKeyword, u"return"_s) + u' ' + span(r.codeString, u"\"pobble\""_s) + u".count + "_s
                       + span(r.codeNumber, u"42"_s) + u"\n}"_s);
}

/// What a note looks like, piece by piece.
QStringList paperSample(const Roles &r)
{
    const QString link = element(u"a"_s, ink(r.link), u"リンク"_s);
    // Browsers give mark a text colour of its own; `inherit` keeps the colour of the writing
    // around it, as a highlight changes the background alone.
    const auto mark = [&](const QString &text) { return element(u"mark"_s, background(r.highlight) + u";color:inherit"_s, text); };
    const QString texts = u"本文の文字。"_s + element(u"span"_s, ink(r.secondaryText), u"補足の文字。"_s) + link + u"と"_s
        + element(u"code"_s, background(r.codeBackground) + u';' + ink(r.inlineCodeText), u"コード"_s) + u"。"_s;
    // Highlight and link are nested in the selection, so the sheet shows the two cases that are
    // hard to judge from a table: a highlight within selected text, and link colour directly on
    // the selection.
    const QString selection = element(u"span"_s, background(r.textSelection), u"選択した文字に"_s + mark(u"ハイライト"_s) + u"と"_s + link);
    // The accent appears as a bare dot and as a box with onAccent on it. The tertiary colour is
    // set at 20px and bold, because its row in the table of roles is for large letters, with a
    // contrast of 3.2:1.
    const QString marks = element(u"span class=\"dot\""_s, background(r.accent), {}) + u" 箇条書きの印　"_s
        + element(u"span class=\"check\""_s, background(r.accent) + u';' + ink(r.onAccent), u"✓"_s) + u" チェック　"_s
        + element(u"span"_s, ink(r.tertiaryText) + u";font-size:20px;font-weight:700"_s, u"無題のメモ"_s);
    QString tags;
    int number = 0;
    for (const auto &category : r.categories) {
        // The number is raised before it is used, so tags count from 1 and "区別 3" here is "区別の色 3"
        // in categoryTable.
        tags += element(u"span class=\"tag\""_s, background(category.tint) + u';' + ink(category.text),
                        element(u"i"_s, background(category.dot), {}) + u"区別 %1"_s.arg(++number));
    }
    // A list and not one string, so that column() can put the pieces on lines of their own without
    // touching the line feeds inside the code sample.
    return {u"<h4>週末の予定</h4>"_s,
            element(u"p"_s, {}, texts),
            element(u"p"_s, {}, mark(u"ハイライトした文字"_s) + u"と、"_s + selection + u"。"_s),
            element(u"p"_s, {}, marks),
            codeSample(r),
            element(u"p"_s, {}, tags),
            element(u"div class=\"card\""_s, background(r.raised) + u";border-color:"_s + r.rule.code(), u"浮いた面（ポップアップ・カード）"_s)};
}

/// The main window in small.
QString sample(const QString &title, const Roles &r, SRGB main)
{
    const auto quiet = [&](const QString &tag, const QString &text) { return element(tag, ink(r.secondaryText), text); };
    // `style` carries the background of a chosen row; an empty one leaves the list's background
    // showing through.
    const auto note = [&](const QString &style, const QString &name, const QString &details) {
        return element(u"p class=\"row\""_s, style, element(u"b"_s, {}, name) + u"<br>"_s + quiet(u"span"_s, details));
    };
    const auto column = [](const QString &name, SRGB surface, const QStringList &content) {
        // The three strings are filled in by one arg() call, so percent signs in the content do no
        // harm.
        return u"    <div class=\"%1\" style=\"%2\">\n      %3\n    </div>\n"_s.arg(name, background(surface), content.join(u"\n      "_s));
    };
    // The text colour is set once, on the section, and inherited by whatever names none. The
    // chosen row is mixed here from the list's background and a tenth of the main colour, which is
    // why `main` is passed in: the table describes selectedRow by its value over the editor's
    // background, and this row lies on the list.
    return u"<section class=\"sample\" style=\"%1;%2\">\n"_s.arg(background(r.sidebarBackground), ink(r.text))
        + u"  "_s + quiet(u"h3"_s, title) + u"\n  <div class=\"cols\">\n"_s
        + column(u"side"_s, r.sidebarBackground, {u"<p>すべてのメモ</p>"_s, quiet(u"p"_s, u"フォルダ"_s), u"<p>仕事</p>"_s, u"<p>暮らし</p>"_s})
        + column(u"list"_s, r.listBackground, {note(background(r.listBackground.mixed(main, 0.1)), u"週末の予定"_s, u"今日 14:20　江ノ島へ行く"_s),
                                               note({}, u"買い物メモ"_s, u"昨日　牛乳、卵、パン"_s)})
        + column(u"paper"_s, r.paper, paperSample(r))
        + u"  </div>\n</section>"_s;
}

QString header(const QStringList &names)
{
    QString cells;
    for (const QString &name : names)
        cells += element(u"th"_s, {}, name);
    return element(u"tr"_s, {}, cells);
}

QString roleTable(const ThemeColors &colors)
{
    const struct {
        QString label;
        // A pointer to a member names the role once, and the same row then reads it from the light
        // and from the dark set.
        SRGB Roles::*role;
        // The rule in words, for the reader. Nothing here compares it with the colours, so it has
        // to be kept in step with ThemeColors by hand.
        QString note;
    } rows[] = {
        {u"エディタの背景"_s, &Roles::paper, u"ライトはベースそのもの。ダークはメインの色相で暗く（決めてあればダークの地）"_s},
        {u"一覧の背景"_s, &Roles::listBackground, u"エディタの背景から1段暗く"_s},
        {u"サイドバーの背景"_s, &Roles::sidebarBackground, u"エディタの背景から2段暗く"_s},
        {u"コードの背景"_s, &Roles::codeBackground, u"ライトは1段暗く、ダークは1段明るく"_s},
        {u"浮いた面"_s, &Roles::raised, u"エディタの背景から1段明るく"_s},
        {u"罫線"_s, &Roles::rule, u"エディタの背景に 1.5:1"_s},
        {u"本文の文字"_s, &Roles::text, u"エディタの背景に 11:1"_s},
        {u"補足の文字"_s, &Roles::secondaryText, u"エディタの背景に 6:1"_s},
        {u"補助の文字（大きな字）"_s, &Roles::tertiaryText, u"エディタの背景に 3.2:1"_s},
        {u"リンク"_s, &Roles::link, u"メインの段の色で、エディタの背景に 5.5:1"_s},
        {u"インラインコードの文字"_s, &Roles::inlineCodeText, u"コードの背景に 5.7:1"_s},
        {u"アクセント（小さな印）"_s, &Roles::accent, u"ライトは元の色そのまま。ダークはリンクと同じ"_s},
        {u"メインの上の文字"_s, &Roles::onAccent, u"白か濃い色の、読みやすい方"_s},
        {u"選んだ行"_s, &Roles::selectedRow, u"メインを 10% の濃さで重ねる（透ける色。値はエディタの背景に重ねたとき）"_s},
        {u"ハイライト"_s, &Roles::highlight, u"メインの段の色を、エディタの背景から 2.5 段分ずらす"_s},
        {u"文字の選択範囲"_s, &Roles::textSelection, u"メインの段の色を、エディタの背景から 4.5 段分ずらす"_s},
    };
    QString content = header({u"役割"_s, u"ライト"_s, u"ダーク"_s, u"決まり"_s});
    for (const auto &[label, role, note] : rows) {
        // `role = role` gives the lambda a variable of its own, as some compilers refuse to
        // capture a structured binding. The brackets in `(roles.*role).code()` are needed because
        // the dot binds tighter than `.*`.
        const auto cell = [&, role = role](const Roles &roles) { return element(u"td"_s, swatch(roles.*role), (roles.*role).code()); };
        content += element(u"tr"_s, {}, element(u"th"_s, {}, label) + cell(colors.light) + cell(colors.dark)
                               + element(u"td class=\"rule\""_s, {}, note));
    }
    return element(u"table"_s, {}, content) + u'\n';
}

// Shows a colour as writing on the surface it is meant for, where roleTable shows it as a surface.
// Each mode brings its own background.
QString pairRow(const QString &label, SRGB light, SRGB dark, SRGB lightBackground, SRGB darkBackground)
{
    const auto cell = [](SRGB foreground, SRGB surface) {
        return element(u"td"_s, background(surface) + u';' + ink(foreground), foreground.code());
    };
    return element(u"tr"_s, {}, element(u"th"_s, {}, label) + cell(light, lightBackground) + cell(dark, darkBackground));
}

QString codeTable(const ThemeColors &colors)
{
    const std::pair<QString, SRGB Roles::*> rows[]{{u"キーワード"_s, &Roles::codeKeyword}, {u"文字列"_s, &Roles::codeString},
        {u"数値・定数"_s, &Roles::codeNumber}, {u"型名"_s, &Roles::codeType}, {u"関数の名前"_s, &Roles::codeFunction}};
    QString content = header({u"コードの色（コードの背景の上）"_s, u"ライト"_s, u"ダーク"_s});
    // Light goes with the light code background and dark with the dark one, as in the code samples
    // above.
    for (const auto &[label, role] : rows)
        content += pairRow(label, colors.light.*role, colors.dark.*role, colors.light.codeBackground, colors.dark.codeBackground);
    return element(u"table"_s, {}, content) + u'\n';
}

QString categoryTable(const ThemeColors &colors)
{
    QString content = header({u"区別の色（面用の上）"_s, u"ライト"_s, u"ダーク"_s});
    // One index serves both modes, so the dark list must be at least as long as the light one.
    for (qsizetype i = 0; i < colors.light.categories.size(); ++i) {
        const auto &light = colors.light.categories[i], &dark = colors.dark.categories[i];
        content += pairRow(u"区別の色 %1（文字用）"_s.arg(i + 1), light.text, dark.text, light.tint, dark.tint);
    }
    return element(u"table"_s, u"margin-top:16px"_s, content) + u'\n';
}

} // namespace

QString PaletteSheet::html(const ThemeColors::Seeds &seeds)
{
    const ThemeColors colors(seeds);
    const SRGB main = SRGB::fromHex(seeds.main), base = SRGB::fromHex(seeds.base);
    // Main and base always have a value and get plain chips. Accent and dark base may be missing,
    // and then say "same as main" and "made from main".
    const QString chips = chip(u"メイン"_s, main) + chip(u"ベース"_s, base) + seed(u"アクセント"_s, seeds.accent, u"メインと同じ"_s)
        + seed(u"ダークの地"_s, seeds.darkBase, u"メインから作る"_s);
    // The arg() call belongs to the title alone; the other parts are joined with +, so the percent
    // signs in the style sheet are never looked at. Both scales are taken from the light set and
    // shown once, while the samples and tables use light and dark.
    return u"<!doctype html>\n"
           "<html lang=\"ja\"><head><meta charset=\"utf-8\"><meta name=\"viewport\" content=\"width=device-width,initial-scale=1\">\n"_s
        + u"<title>パレット表 %1 / %2</title>\n"_s.arg(main.code(), base.code())
        + u"<style>\n"_s + styleSheet + u"</style></head><body>\n<h1>パレット表</h1>\n<h2>決めた色</h2>\n"_s
        + element(u"div class=\"chips\""_s, {}, chips) + u'\n'
        + u"<h2>基準</h2>\n"_s + summary(colors) + adjustments(colors)
        + u"<h2>見本</h2>\n"_s
        + element(u"div class=\"samples\""_s, {}, sample(u"ライト"_s, colors.light, main) + sample(u"ダーク"_s, colors.dark, main)) + u'\n'
        + u"<h2>段</h2>\n<p>新しい部品で濃淡が要るときは、ここから選ぶ。どのテーマでも、5段離れれば 3:1 以上、6段離れれば 4.5:1 以上になる"
          "（文字は 4.5:1、印は 3:1 が基準）。</p>\n"_s
        + u"<h3>メインの段</h3>\n"_s + scale(colors.light.mainScale)
        + u"<h3 style=\"margin-top:16px\">ベースの段</h3>\n"_s + scale(colors.light.neutralScale)
        + u"<h2>役割ごとの色</h2>\n<p>画面では、段ではなく役割の名前で色を使う。</p>\n"_s + roleTable(colors)
        + u"<h2>見分けるための色</h2>\n<p>メインの色相から 60° ずつ回した色。明るさは全色でそろえる。</p>\n"_s
        + codeTable(colors) + categoryTable(colors) + u"</body></html>"_s;
}

// Needs at least the file's name in `operands`; what comes after the second is ignored.
int PaletteSheet::run(const QStringList &operands)
{
    const auto fail = [](const QString &message) {
        std::fputs((message + u'\n').toUtf8().constData(), stderr);
        return 1;
    };
    // Without a second operand the default seeds are wrapped in the result type of fromList, so
    // the check below fails just for a list that couldn't be read. It comes before the writing, so
    // wrong seeds leave an existing file as it was.
    const auto seeds = operands.size() > 1 ? ThemeColors::Seeds::fromList(operands[1]) : ThemeColors::Seeds();
    if (!seeds)
        return fail(u"色は「メイン,ベース[,アクセント[,ダークの地]]」の形（16 進）で指定します。例: 0096A9,EDEAE3"_s);
    // A relative name is resolved against the working directory.
    if (!FileWriter::write(QFileInfo(operands.first()).absoluteFilePath(), html(*seeds).toUtf8()))
        return fail(u"書き出せません: "_s + operands.first());
    return 0;
}
