#pragma once

#include <QString>

/// The long notes that figures are measured with.
namespace LongTexts {

inline QString sentence(int number)
{
    using namespace Qt::StringLiterals;
    static const QString sentences[] = {
        u"今日は朝から雨が降っていて、窓の外の景色がいつもより静かに見えた。"_s,
        u"メモを書くときは、思いついた順にそのまま並べていくのがいちばん速い。"_s,
        u"あとで読み返すことを考えて、**見出しだけ**は先に付けておくようにしている。"_s,
    };
    return sentences[number % 3];
}

inline QString allSentences()
{
    return sentence(0) + sentence(1) + sentence(2);
}

/// The title, then sections until they come to at least `units`, each counted with its line feed.
template <typename Section>
QString sections(const QString &title, qsizetype units, Section section)
{
    QString text = title;
    for (int n = 1; text.size() - title.size() < units; ++n)
        text += u'\n' + section(n);
    return text;
}

/// Headings, paragraphs and one-line lists: 88,154 units as it is, ten times as much with `units` 880'000.
inline QString plain(qsizetype units = 88'000)
{
    using namespace Qt::StringLiterals;
    return sections(u"# 長いメモ"_s, units, [](int n) -> QString {
        return u"## 第"_s + QString::number(n) + u"節\n"_s + allSentences() + u"\n- "_s + sentence(n)
            + u"\n- [ ] "_s + sentence(n + 1) + u"\n> "_s + sentence(n + 2) + u'\n' + allSentences() + allSentences();
    });
}

/// The same size, dense with formatting.
inline QString formatted(qsizetype units = 88'000)
{
    using namespace Qt::StringLiterals;
    const QString url = u"https://example.com"_s;
    return sections(u"---\ntitle: 重い見本\ntags: [a, b]\n---\n# 書式の多いメモ"_s, units, [&](int n) -> QString {
        const QString number = QString::number(n);
        return u"## 第"_s + number + u"節\n"_s + allSentences() + u'\n'
            + u"> 引用の **太字** と `コード`\n> > 重ねた引用の <span class=\"x\">字</span>\n"_s
            + u"> - 引用の中の箇条書き\n> 1. 引用の中の番号\n\n"_s
            + u"> [!TIP] ヒント\n> 中身の \\*星\\* と <"_s + url + u'/' + number + u"> と [[メモ"_s + number
            + u"]]\n> - コールアウトの中の箇条書き\n\n"_s
            + u"文の途中の ![説明](none"_s + number + u".png) と #タグ と ==ハイライト== と [リンク]("_s + url + u")。"_s
            + allSentences() + u'\n'
            + u"```swift\nlet value = "_s + number + u" // コメント\n```\n"_s;
    });
}

/// The same size, of blocks that span lines: front matter, tables, callouts, nested lists, footnotes.
inline QString structured(qsizetype units = 88'000)
{
    using namespace Qt::StringLiterals;
    return sections(u"---\ntitle: 表の多い見本\ntags: [a, b]\n---\n# 表の多いメモ"_s, units, [](int n) -> QString {
        const QString number = QString::number(n);
        return u"## 第"_s + number + u"節\n"_s + sentence(n) + u"[^"_s + number + u"]\n\n"_s
            + u"| 品 | 数 |\n| --- | ---: |\n| りんご | "_s + number + u" |\n| `a|b` | **2** |\n\n"_s
            + u"> [!WARNING]+ 注意\n> "_s + sentence(n + 1) + u"\n> - 項目\n> > 引用\n\n"_s
            + u"- 親\n    - 子\n        1. 孫\n\n[^"_s + number + u"]: "_s + sentence(n + 2) + u'\n';
    });
}

} // namespace LongTexts
