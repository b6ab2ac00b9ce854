/*
 * Checks how links are changed: by the context menu, by pasting an address or rich text, and by
 * the link form. Most checks follow one path: a text with ‸ marks is split into text and
 * selection, a fresh probe is built from them, one action is done, and the result is marked again
 * and compared. In the tables A stands for the address, so expected texts stay short and marks are
 * counted on the real text.
 */
#include "base/AppSettings.h"
#include "diagnostics/EditorProbe.h"
#include "diagnostics/MarkedText.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"
#include "ui/writing/LinkForm.h"
#include "ui/text/TextSurface.h"

#include <QApplication>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QPushButton>

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

// Nobody answers there: titles never come.
const QString address = u"http://127.0.0.1:9/page"_s;

std::unique_ptr<QMenu> menuOn(EditorProbe &probe, const QString &text)
{
    // One character behind the start of the text lies inside the word, not on its edge. The flow
    // knows nothing of the view's margin, so the text's origin is added to get a point in the
    // view.
    const QPointF point = probe.view().textOrigin() + probe.view().flow().caretRect({probe.text().indexOf(text) + 1}).center();
    return probe.view().menuFor(point.toPoint());
}

/// The items that belong to links.
QString titles(const QMenu &menu)
{
    QStringList titles;
    // The last nine actions are taken to be the ones that have nothing to do with links. On a link
    // inside a code block nothing is left, which is what the コード row expects. A menu with fewer
    // than nine actions would break this, and a changed count of common items needs a new number
    // here.
    for (const QAction *action : menu.actions().first(menu.actions().size() - 9))
        titles.append(action->isSeparator() ? u"—"_s : action->text());
    return titles.join(u' ');
}

// Triggers the first action with exactly this title. A title that is not there does nothing, so
// the mistake shows up in the comparison of the text that follows.
void choose(const QMenu &menu, const QString &title)
{
    for (QAction *action : menu.actions()) {
        if (action->text() == title)
            return action->trigger();
    }
}

void menus()
{
    // Replacing A works because no other capital A stands in the sample. Add none when changing
    // it.
    const QString sample = u"# 題\n前 [表示名](A) と A の文\n[事典](A \"preview\")\n```\n[コード](A)\n```"_s.replace(u'A', address);
    // The second row searches for the address with の behind it, since the address alone would
    // first be found inside the parentheses of 表示名. A link's own form is missing from its menu: a
    // card offers text link and URL, but not card.
    const struct {
        QString on;
        QString items;
    } menus[] = {
        {u"表示名"_s, u"リンクを開く リンクをコピー リンクを編集… — カードに変換 URLに変換 —"_s},
        {u"127.0.0.1:9/page の"_s, u"リンクを開く リンクをコピー — テキストリンクに変換 カードに変換 —"_s},
        {u"事典"_s, u"リンクを開く リンクをコピー — テキストリンクに変換 URLに変換 —"_s},
        {u"コード"_s, {}},
    };
    for (const auto &row : menus) {
        EditorProbe probe(sample, {});
        same(u"右クリックのメニュー: "_s + row.on, titles(*menuOn(probe, row.on)), row.items);
    }

    // A card needs a line of its own, so 前 and 後 are moved to lines around it. A bare address
    // followed by abc would swallow those letters and is put in angle brackets, while 後 needs
    // none.
    const struct {
        QString text;
        QString on;
        QString item;
        QString expected;
    } conversions[] = {
        {u"前[表示名](A)後‸"_s, u"表示名"_s, u"カードに変換"_s, u"前\n[表示名](A \"preview\")\n後‸"_s},
        {u"前[表示名](A)後‸"_s, u"表示名"_s, u"URLに変換"_s, u"前A後‸"_s},
        {u"[表示名](A)abc‸"_s, u"表示名"_s, u"URLに変換"_s, u"<A>abc‸"_s},
        {u"‸前 A 後"_s, u"127"_s, u"テキストリンクに変換"_s, u"‸前 [A](A) 後"_s},
        {u"[事典](A \"preview\")\n次‸"_s, u"事典"_s, u"テキストリンクに変換"_s, u"[事典](A)\n次‸"_s},
    };
    for (const auto &row : conversions) {
        // The address goes in before the marks are read, so the caret's place is counted in the
        // text the editor really gets.
        const MarkedText before = MarkedText::from(QString(row.text).replace(u'A', address));
        EditorProbe probe(before.text, before.selection.value());
        choose(*menuOn(probe, row.on), row.item);
        same(row.item + u": "_s + QString(row.text).replace(u'\n', u'⏎'), MarkedText::marked(probe.text(), probe.selection()).replace(address, u"A"_s), row.expected);
    }

    // Three links lie outside the code, yet each item counts two, because links that already have
    // the wanted form are left out. For URLs these are the text link and the card, for cards the
    // text link and the bare address.
    EditorProbe probe(sample, {0, sample.size()});
    const auto menu = menuOn(probe, u"の文"_s);
    same(u"まとめて変換のメニュー（コードの中は数えない）"_s, titles(*menu), u"2件をテキストリンクに変換 2件をカードに変換 2件をURLに変換 —"_s);
    choose(*menu, u"2件をURLに変換"_s);
    same(u"まとめて URL に変換する"_s, probe.text().replace(address, u"A"_s), u"# 題\n前 A と A の文\nA\n```\n[コード](A)\n```"_s);
    // One undo has to bring back the whole sample, so the two conversions must be made as a single
    // change.
    probe.perform(u"undo"_s);
    same(u"まとめての変換は、1回の取り消しで戻る"_s, probe.text(), sample);

    EditorProbe changed(sample, {});
    const auto late = menuOn(changed, u"表示名"_s);
    // Position 4 is the start of the second line, so the link moves eight characters on after the
    // menu was made. Writing to the place the menu remembers would damage the text, hence the item
    // must do nothing.
    changed.view().changeText({4, 0}, u"よそから来た文 "_s);
    choose(*late, u"URLに変換"_s);
    same(u"メニューを開いている間に変わったメモは書き換えない"_s, changed.text(), QString(sample).insert(4, u"よそから来た文 "_s));
}

void pastes()
{
    // Title with nothing selected leaves the bare address, because no title arrives. A card takes
    // the host as its label and ends with the caret on the next line. After a letter or another
    // address a space is put in, but right behind ]( or inside code the address goes in unchanged.
    // A closing bracket in selected text becomes the wide ］, so that it cannot end the label
    // early.
    const struct {
        QString check;
        LinkPasteStyle style;
        QString text;
        QString expected;
    } rows[] = {
        {u"文字を選んで URL を貼る（その文字のリンクになる）"_s, LinkPasteStyle::Title, u"# 題\n‸選んだ字‸の文"_s, u"# 題\n[選んだ字](A)‸の文"_s},
        {u"角括弧のある文字を選んで URL を貼る"_s, LinkPasteStyle::Title, u"‸注]意‸"_s, u"[注］意](A)‸"_s},
        {u"何も選ばずに URL を貼る"_s, LinkPasteStyle::Title, u"# 題\n本文‸\n次"_s, u"# 題\n本文A‸\n次"_s},
        {u"URL のすぐ後ろに URL を貼る（間をあける）"_s, LinkPasteStyle::Address, u"# 題\nhttps://b.c/‸\n次"_s, u"# 題\nhttps://b.c/ A‸\n次"_s},
        {u"英単語のすぐ後ろに URL を貼る（間をあける）"_s, LinkPasteStyle::Title, u"# 題\nsee‸\n次"_s, u"# 題\nsee A‸\n次"_s},
        {u"「](」の直後に URL を貼る（そのまま）"_s, LinkPasteStyle::Card, u"# 題\n[名](‸\n次"_s, u"# 題\n[名](A‸\n次"_s},
        {u"コードの中に URL を貼る（そのまま）"_s, LinkPasteStyle::Card, u"# 題\n```\n‸\n```"_s, u"# 題\n```\nA‸\n```"_s},
        {u"プレビュー: 独立した行にカードの記法"_s, LinkPasteStyle::Card, u"# メモ\n本文‸"_s, u"# メモ\n本文\n[127.0.0.1](A \"preview\")\n‸"_s},
        {u"貼り付け後のカーソルはカードの後ろ"_s, LinkPasteStyle::Card, u"本文\n‸\n続き"_s, u"本文\n[127.0.0.1](A \"preview\")\n‸続き"_s},
        {u"URLのまま: 普通の貼り付けに任せる"_s, LinkPasteStyle::Address, u"本文‸"_s, u"本文A‸"_s},
    };
    // The paste style is a setting of the whole application, so the value found here is kept and
    // put back after the loop.
    const LinkPasteStyle before = AppSettings::pasteStyle.value();
    for (const auto &row : rows) {
        AppSettings::pasteStyle.set(row.style);
        const MarkedText start = MarkedText::from(row.text);
        EditorProbe probe(start.text, start.selection.value());
        probe.paste(address);
        // Lets work that the paste has queued run before the text is read.
        QCoreApplication::processEvents();
        same(u"URL の貼り付け: "_s + row.check, MarkedText::marked(probe.text(), probe.selection()).replace(address, u"A"_s), row.expected);
    }
    AppSettings::pasteStyle.set(before);

    EditorProbe plain(u"選んだ字"_s, {0, 4});
    QMimeData link;
    link.setText(address);
    // With true as the second argument the paste is plain: the selected words are replaced by the
    // address and do not become its label.
    plain.view().readSelection(link, true);
    same(u"書式なしで貼った URL は、ただの字"_s, plain.text(), address);

    EditorProbe probe(u"# 題\n"_s, {4, 0});
    QMimeData data;
    // Both forms are offered, as a browser does. The expected text can come from the HTML alone,
    // since the plain text knows neither bold nor the link's target.
    data.setHtml(u"<p>これは <strong>太字</strong> と <a href=\"https://example.com/\">リンク</a> です</p><ul><li>項目1</li><li>項目2</li></ul>"_s);
    data.setText(u"これは 太字 と リンク です\n項目1\n項目2"_s);
    probe.view().readSelection(data);
    same(u"リッチテキストは Markdown になる"_s, probe.text(), u"# 題\nこれは **太字** と [リンク](https://example.com/) です\n\n- 項目1\n- 項目2"_s);
    probe.perform(u"undo"_s);
    same(u"リッチテキストの貼り付けは、1回の取り消しで戻る"_s, probe.text(), u"# 題\n"_s);

    QMimeData words;
    words.setHtml(u"<i>b <b>c</b></i>"_s);
    words.setText(u"b c"_s);
    QStringList styled;
    // The four places are an empty line, bold text, a link's label and code. Inside bold the
    // pasted bold is dropped and the italics stay, giving **a*b c*d**. In the label and in code
    // just the words arrive.
    for (const QString &line : {u"‸"_s, u"**a‸d**"_s, u"[a‸d](e)"_s, u"`a‸d`"_s}) {
        const MarkedText place = MarkedText::from(u"# 題\n"_s + line);
        EditorProbe target(place.text, *place.selection);
        target.view().readSelection(words);
        // The first four characters are the heading line and its line break.
        styled += target.text().sliced(4);
    }
    same(u"重なった書式のある言葉は、貼った所に合わせる"_s, styled.join(u' '), u"*b **c*** **a*b c*d** [ab cd](e) `ab cd`"_s);

    // Here the caret stands in an empty heading, so the first paragraph has to become the
    // heading's text and the list follows below.
    EditorProbe fresh(u"# "_s, {2, 0});
    fresh.view().readSelection(data);
    same(u"新しいメモに貼ったページも、Markdown になる"_s, fresh.text(), u"# これは **太字** と [リンク](https://example.com/) です\n\n- 項目1\n- 項目2"_s);
}

void form()
{
    // The fields column holds text and address joined by a space, so a space at its end means an
    // empty address. Links in the selection give up their label, as [[企画|案]] gives 案, and two list
    // items are joined into one. A space at the end of the selection stays outside the new link.
    // Changing an address keeps the title and writes a space as %20.
    const struct {
        QString text;
        QString fields;
        QString address;
        QString expected;
    } rows[] = {
        {u"前‸の名‸後"_s, u"の名 "_s, u"https://a.example/"_s, u"前[の名](https://a.example/)‸後"_s},
        {u"‸前 [の](b.md) [[企画|案]]‸後"_s, u"前 の 案 "_s, u"https://a.example/"_s, u"[前 の 案](https://a.example/)‸後"_s},
        {u"‸注 [1] と [a]‸"_s, u"注 [1] と [a] "_s, u"https://a.example/"_s, u"[注 [1] と [a]](https://a.example/)‸"_s},
        {u"‸注[^1]‸"_s, u"注［^1］ "_s, u"https://a.example/"_s, u"[注［^1］](https://a.example/)‸"_s},
        {u"‸ab ‸**bold** cd"_s, u"ab "_s, u"https://a.example/"_s, u"[ab](https://a.example/)‸ **bold** cd"_s},
        {u"- [ ] ‸前\n- [ ] 後‸"_s, u"前 後 "_s, u"https://a.example/"_s, u"- [ ] [前 後](https://a.example/)‸"_s},
        {u"‸\n- [ ] 前‸"_s, u"前 "_s, u"https://a.example/"_s, u"\n- [ ] [前](https://a.example/)‸"_s},
        {u"前[の‸名](b.md \"題\")後"_s, u"の名 b.md"_s, u"c d.md"_s, u"前[の名](c%20d.md \"題\")‸後"_s},
        {u"前[の‸名](b.md)後"_s, u"の名 b.md"_s, {}, u"前[の名](b.md)後"_s},
    };
    for (const auto &row : rows) {
        const MarkedText start = MarkedText::from(row.text);
        EditorProbe probe(start.text, start.selection.value());
        // The form is looked up at each call, and the text field is expected before the address
        // field. Another number of fields throws, so the indexes 0 and 1 below are in range.
        const auto fields = [&probe] {
            const auto &form = SelfTest::found(probe.view().window()->findChild<LinkForm *>(), u"The form"_s);
            const auto fields = form.findChildren<QLineEdit *>();
            return fields.size() == 2 ? fields : throw SelfTest::Missing(u"Fields for text and address"_s);
        };
        // This opens the form, so it has to run before applied, which fills in and closes what is
        // already there.
        const auto shown = [&] {
            probe.perform(u"mdLink"_s);
            return fields()[0]->text() + u' ' + fields()[1]->text();
        };
        same(u"リンクの編集: 今の値が入っている "_s + row.text, shown, row.fields);
        const auto applied = [&] {
            fields()[1]->setText(row.address);
            for (auto *button : probe.view().window()->findChildren<QPushButton *>()) {
                if (button->text() == u"適用")
                    button->click();
            }
            // With an empty address the note must stay as it was. Just the text is compared then,
            // which is why that row has no ‸ in its expected text.
            return row.address.isEmpty() ? probe.text() : MarkedText::marked(probe.text(), probe.selection());
        };
        same(u"リンクの編集: 適用する "_s + row.text, applied, row.expected);
    }
}

} // namespace

void Sections::linkEdits()
{
    menus();
    pastes();
    form();
}
