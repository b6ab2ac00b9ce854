/*
 * Checks that a search finds a note through the words in the pictures and PDFs that it refers to.
 * Notes are made in memory, recognised texts are inserted by hand, and each query is compared with
 * the excerpt it should give. A second part checks words that are broken up by bold marks or by
 * spaces from text recognition, both as hits and as ranges to highlight.
 */
#include "core/notes/NoteSummary.h"
#include "core/notes/RecognisedTexts.h"
#include "core/notes/SearchHits.h"
#include "core/notes/SearchText.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

NoteSummary note(const QString &name, const QString &text)
{
    return NoteSummary::make(u"/tmp/"_s + name, text, {}, {}, u"/tmp"_s);
}

/// "画像: " or "PDF: " and the passage; empty without a match.
QString match(const RecognisedTexts &texts, const NoteSummary &note, const QString &query)
{
    const auto hit = texts.match(note, SearchText::terms(query));
    return hit ? (hit->isPdf ? u"PDF: "_s : u"画像: "_s) + hit->excerpt : QString();
}

void notesAndTheirPictures()
{
    const NoteSummary receipts = note(u"領収のメモ.md"_s, u"# 領収のメモ\n\n今月の分\n![](../_Attachments/Scan%2001.PNG) ![[写真.jpg|200]]\n"_s);
    // The expected names have lost their folder, are in lower case and have %20 turned into a
    // space; the width after the bar in the wiki link is dropped too.
    same(u"メモが参照している添付の名前を集める"_s, receipts->attachmentNames, QStringList{u"scan 01.png"_s, u"写真.jpg"_s});
    const NoteSummary springs = note(u"温泉メモ.md"_s, u"# 温泉メモ\n\n**重要**なこと\n![](../_Attachments/レシート.png) [[資料.pdf]]\n"_s);

    RecognisedTexts texts;
    // Stored under another folder and with other capitals than the link in the note, so the rows
    // below hold only if both are brought together by name.
    texts.insert(u"/a/Scan 01.png"_s, RecognisedTexts::Text(u"VANTU 請求書 2026\n合計金額 12,800 円"_s));
    texts.insert(u"/a/ほかお.png"_s, RecognisedTexts::Text(u"別の文字"_s));
    texts.insert(u"/a/レシート.png"_s, RecognisedTexts::Text(u"草津 温泉\n旅行のひらがな記録"_s));
    texts.insert(u"/a/資料.pdf"_s, RecognisedTexts::Text(u"見積書 合計 50000"_s));
    // The note is held by reference: receipts and springs must outlive the rows.
    const struct {
        QString name;
        const NoteSummary &note;
        QString query, found;
    } rows[] = {
        {u"本文に無い語が、添付の中の文字に当たる"_s, receipts, u"請求書"_s, u"画像: VANTU 請求書 2026 合計金額 12,800 円"_s},
        {u"本文の語と添付の中の語の組み合わせでも当たる"_s, receipts, u"今月 合計金額"_s, u"画像: VANTU 請求書 2026 合計金額 12,800 円"_s},
        {u"参照していない添付の文字には当たらない"_s, receipts, u"別の文字"_s, QString()},
        {u"どこにも無い語があれば当たらない"_s, receipts, u"請求書 存在しない語"_s, QString()},
        {u"1文字の語では、画像の中の文字に当てない"_s, receipts, u"円"_s, QString()},
        {u"OCR の日本語の空白またぎで当たる"_s, springs, u"草津温泉"_s, u"画像: 草津 温泉 旅行のひらがな記録"_s},
        {u"OCR の抜粋は元の自然な表記のまま出る"_s, springs, u"ひらがな"_s, u"画像: 草津 温泉 旅行のひらがな記録"_s},
        {u"PDF に当たったときは PDF として返す"_s, springs, u"見積書"_s, u"PDF: 見積書 合計 50000"_s},
        {u"本文の装飾またぎと添付 OCR の組み合わせでも当たる"_s, springs, u"重要なこと 見積書"_s, u"PDF: 見積書 合計 50000"_s},
        {u"本文だけで当たる語は、添付の当たりにしない"_s, receipts, u"今月"_s, QString()},
    };
    for (const auto &row : rows)
        same(row.name, match(texts, row.note, row.query), row.found);

    same(u"OCR で当たった添付ファイル名だけを返す"_s, texts.matchingNames(SearchText::terms(u"草津温泉"), springs->attachmentNames),
         QSet<QString>{u"レシート.png"_s});
    // 草 does stand in the text of レシート.png, so the empty result comes from the length of the term
    // and not from a missing word.
    same(u"1文字の検索語では添付ファイル名に当てない"_s, texts.matchingNames(SearchText::terms(u"草"), springs->attachmentNames), QSet<QString>());
}

void marksOfWords()
{
    const NoteSummary springs = note(u"温泉メモ.md"_s, u"# 温泉メモ\n\n**重要**なこと\n"_s);
    same(u"本文の装飾記号をまたぐ語でも検索に当たる"_s, springs.matches(SearchText::terms(u"重要なこと")), true);
    same(u"本文の装飾記号をまたぐ語でも抜粋が出る"_s, springs.hitSnippet(SearchText::terms(u"重要なこと")).value_or(QString()), u"重要なこと"_s);
    const QString shown = u"画像の中の文字: 草津 温泉 旅行のひらがな記録"_s;
    QStringList marked;
    // The label before the passage takes nine characters, so the one range expected starts at 9
    // and has length 5: the four characters of the query and the space between them.
    for (const TextRange range : SearchText::ranges(SearchText::terms(u"草津温泉"), shown, 0, 10, true))
        marked.append(shown.sliced(range.location, range.length));
    same(u"OCR 抜粋の日本語空白またぎでもハイライト範囲を返す"_s, marked, QStringList{u"草津 温泉"_s});
}

} // namespace

void Sections::wordsInPictures()
{
    notesAndTheirPictures();
    marksOfWords();
}
