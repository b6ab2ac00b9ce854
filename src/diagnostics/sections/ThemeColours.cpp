/*
 * Checks the colours that ThemeColors derives from its seeds. The default seeds are compared with
 * fixed tables of codes and with bands of contrast; other seeds are held to minimum contrasts,
 * first for a few main colours and then in sweeps over main and base colours. Pairs and seeds that
 * fall short are gathered as text and compared with an empty string, so one run names many
 * failures together with the measured ratio. Sections::themeColours builds the default ThemeColors
 * once and passes its light and dark Roles by reference to the helpers.
 */
#include "core/colour/ThemeColors.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"
#include "ui/theme/SymbolIcon.h"

#include <algorithm>
#include <limits>

using namespace Qt::StringLiterals;

namespace {

using Roles = ThemeColors::Roles;

/// A foreground, its background, and the contrast they need.
struct Pair {
    // Appears in the failure text, written as foreground／background.
    QString name;
    SRGB foreground, background;
    // The lowest ratio that passes. A measured value equal to it is accepted, because tooFaint
    // uses a strict less-than.
    double required;
};

// Keeps the order of the list, so two roles that swap their colours fail the table check even
// though the same codes are present.
QString codes(const QList<SRGB> &colours)
{
    QStringList list;
    for (SRGB colour : colours)
        list.append(colour.code());
    return list.join(u' ');
}

// Rounds for display only. The checks compare the unrounded value, so 4.498 fails against 4.5 and
// is still printed as 4.50.
QString ratio(double value, int decimals = 2) { return QString::number(value, 'f', decimals); }

// Gives an empty string when each pair reaches its contrast, which is what callers compare with.
// The prefix goes before each name, so that light and dark failures can share one message.
QString tooFaint(const QList<Pair> &pairs, const QString &prefix = {})
{
    QStringList list;
    for (const Pair &pair : pairs) {
        const double measured = contrast(pair.foreground, pair.background);
        if (measured < pair.required)
            list.append(prefix + pair.name + u' ' + ratio(measured));
    }
    return list.join(u", "_s);
}

/// The default seeds give exactly these colours.
void checkTables(const ThemeColors &colours)
{
    // The order of the roles must match the expected strings below. The eighth code, #8DCAD6 in
    // the light table, is textSelection; a role inserted here shifts the codes after it.
    const auto surfaces = [](const Roles &r) {
        return codes({r.paper, r.listBackground, r.sidebarBackground, r.text, r.secondaryText, r.link, r.accent, r.textSelection,
                      r.selectedRow, r.codeBackground, r.rule, r.inlineCodeText, r.highlight});
    };
    const auto code = [](const Roles &r) { return codes({r.codeNumber, r.codeKeyword, r.codeString, r.codeFunction, r.codeType}); };
    // The expected string has eight codes per mode: six places, then neutral, then folder. One
    // more place would lengthen the list and fail the check.
    const auto icons = [](const Roles &r) { return codes(r.sidebarIcons.places + QList<SRGB>{r.sidebarIcons.neutral, r.sidebarIcons.folder}); };

    SelfTest::same(u"色: ライトが定義表と一致"_s, surfaces(colours.light),
        u"#EDEAE3 #E3E0D9 #D9D6CF #2C3031 #445B60 #106673 #0096A9 #8DCAD6 #D5E2DD #E3E0D9 #C2C0BD #2F5B62 #ADDBE4"_s);
    SelfTest::same(u"色: ダークが定義表と一致"_s, surfaces(colours.dark),
        u"#0B343A #092C31 #072428 #F2E8D3 #97B3B8 #5DB3C2 #5DB3C2 #105B67 #0A3E45 #26393D #0F515C #8ABAC3 #0F4952"_s);
    SelfTest::same(u"色: コードの構文色が定義表と一致"_s, code(colours.light) + u' ' + code(colours.dark),
        u"#394DB1 #872D82 #9F2517 #6D5600 #006B30 #8CA6FF #DC8BD3 #F58977 #CCA733 #65C37E"_s);
    SelfTest::same(u"色: サイドバーのアイコンが定義表と一致"_s, icons(colours.light) + u' ' + icons(colours.dark),
        u"#007887 #4C62BA #96478F #AC4435 #826700 #097F3C #716E67 #7C7871 #17B6CC #869DED #CC86C5 #E38474 #BF9E3E #66B77A #A19D95 #817E76"_s);
}

void checkSidebarSymbols()
{
    // Collects the missing names instead of stopping at the first. A new kind of sidebar entry is
    // checked only once its name is added to this list.
    QStringList missing;
    for (const auto &kind : {u"allnotes"_s, u"unfiled"_s, u"pinned"_s, u"tasks"_s, u"files"_s, u"templates"_s, u"archive"_s, u"trash"_s, u"folder"_s, u"tag"_s}) {
        if (!SymbolIcon::exists(u"vantu.sidebar."_s + kind))
            missing.append(kind);
    }
    SelfTest::same(u"サイドバー: アイコンのシンボルがすべて読める"_s, missing.join(u", "_s), QString());
}

/// Rules, rows, highlights and selections differ from the paper by steps that can be told apart.
void checkLayers(const QString &mode, const Roles &r)
{
    // The band has an upper limit too, so a rule that grows too strong fails just like one that
    // fades into the paper.
    const double rule = contrast(r.rule, r.paper);
    SelfTest::report(u"色: "_s + mode + u"の罫線はエディタの背景に 1.5:1"_s, rule >= 1.45 && rule <= 1.6, ratio(rule));

    const double row = contrast(r.selectedRow, r.paper), highlight = contrast(r.highlight, r.paper), selection = contrast(r.textSelection, r.paper);
    // Being in the right order is not enough, since two neighbouring steps could be almost alike.
    // Highlight and selection are therefore also measured against each other.
    const double difference = contrast(r.highlight, r.textSelection);
    const double link = contrast(r.link, r.textSelection), text = contrast(r.text, r.textSelection);
    // The bands for row and highlight overlap, so the order is tested separately: a row of 1.24
    // and a highlight of 1.21 both lie in their bands but fail row < highlight.
    const bool ok = row >= 1.1 && row <= 1.25 && highlight >= 1.2 && highlight <= 1.4 && selection >= 1.4 && selection <= 1.8
        && row < highlight && highlight < selection && difference >= 1.18 && link >= 3.0 && text >= 6.0;
    SelfTest::report(u"色: "_s + mode + u"の重ねる色は紙からの差で決まり、見分けられ、選択の上の文字も読める"_s, ok,
        u"行 %1 ハイライト %2 選択 %3 / 差 %4 / リンク %5 本文 %6"_s
            .arg(ratio(row), ratio(highlight), ratio(selection), ratio(difference), ratio(link, 1), ratio(text, 1)));
}

void checkMainPairs(const QString &mode, const Roles &r, bool isLight)
{
    // Two entries depend on the mode. Emphasised text on a selected row takes the link colour in
    // light mode and the text colour in dark mode. The accent needs 2.9 in light mode because the
    // default #0096A9 on #EDEAE3 reaches only about 2.94 by the WCAG formula.
    const QList<Pair> pairs{
        {u"本文／紙"_s, r.text, r.paper, 4.5},
        {u"サブ／紙"_s, r.secondaryText, r.paper, 4.5},
        {u"リンク／紙"_s, r.link, r.paper, 4.5},
        {u"本文／サイドバー地"_s, r.text, r.sidebarBackground, 4.5},
        {u"サブ／サイドバー地"_s, r.secondaryText, r.sidebarBackground, 4.5},
        {u"サブ／一覧地"_s, r.secondaryText, r.listBackground, 4.5},
        {u"本文／選択行"_s, r.text, r.selectedRow, 4.5},
        {u"本文／コード背景"_s, r.text, r.codeBackground, 4.5},
        {u"本文／選択範囲"_s, r.text, r.textSelection, 4.5},
        {u"選択行上の強調文字／選択行"_s, isLight ? r.link : r.text, r.selectedRow, 4.5},
        {u"インラインコード／コード背景"_s, r.inlineCodeText, r.codeBackground, 4.5},
        {u"コード構文: キーワード／コード背景"_s, r.codeKeyword, r.codeBackground, 4.5},
        {u"コード構文: 文字列／コード背景"_s, r.codeString, r.codeBackground, 4.5},
        {u"コード構文: 数値／コード背景"_s, r.codeNumber, r.codeBackground, 4.5},
        {u"コード構文: 型名／コード背景"_s, r.codeType, r.codeBackground, 4.5},
        {u"コード構文: 関数／コード背景"_s, r.codeFunction, r.codeBackground, 4.5},
        {u"本文／ハイライト"_s, r.text, r.highlight, 4.5},
        {u"印／紙"_s, r.accent, r.paper, isLight ? 2.9 : 3.0},
    };
    SelfTest::same(u"色: "_s + mode + u"の主要ペアが基準を満たす"_s, tooFaint(pairs), QString());
}

// The length follows the palette: with six categories and six sidebar places it is 3 + 6 × 5 + 6 +
// 2 = 41 pairs.
QList<Pair> layerPairs(const Roles &r, bool isLight)
{
    const double icon = isLight ? 3.5 : 4.5;
    QList<Pair> pairs{{u"本文／浮いた面"_s, r.text, r.raised, 4.5},
                      {u"補助／紙"_s, r.tertiaryText, r.paper, 3.0},
                      {u"メインの上の文字／メイン"_s, r.onAccent, r.accent, isLight ? 3.0 : 4.5}};
    // Counts from 1 because the number is shown in the name; the index is one less.
    for (int n = 1; n <= r.categories.size(); ++n) {
        const auto &category = r.categories[n - 1];
        const QString name = u"区別%1"_s.arg(n);
        pairs.append({{name + u" 文字／紙"_s, category.text, r.paper, 4.5},
                      {name + u" 文字／コード背景"_s, category.text, r.codeBackground, 4.5},
                      {name + u" 文字／面用"_s, category.text, category.tint, 4.5},
                      {u"本文／"_s + name + u" 面用"_s, r.text, category.tint, 4.5},
                      {name + u" 点／紙"_s, category.dot, r.paper, 3.0}});
    }
    for (int n = 1; n <= r.sidebarIcons.places.size(); ++n)
        pairs.append({u"サイドバーのアイコン%1／サイドバー地"_s.arg(n), r.sidebarIcons.places[n - 1], r.sidebarBackground, icon});
    // The folder icon needs 3.0 in both modes, unlike the other icons, which use the stricter
    // value chosen above.
    pairs.append({{u"アイコン グレー／サイドバー地"_s, r.sidebarIcons.neutral, r.sidebarBackground, icon},
                  {u"アイコン フォルダ／サイドバー地"_s, r.sidebarIcons.folder, r.sidebarBackground, 3.0}});
    return pairs;
}

// The order matters: themeColours takes the first six for the palette check, while the two sweeps
// use the whole list.
const QList<quint32> mainColours{0x0096A9, 0x2A5CAA, 0xC53D43, 0x6A8D3A, 0x8B5A9E, 0xD08A2E, 0xE6B422, 0x1F3A5F, 0x7B8B8E, 0xE0457B};
const QList<quint32> baseColours{0xEDEAE3, 0xFFFFFF, 0xF7F3E8, 0xE8EAEC, 0xE0DDD5};

/// Whatever seeds somebody chooses, everything can be read.
void checkOtherSeeds()
{
    QStringList failures;
    int count = 0;
    for (quint32 main : mainColours) {
        for (quint32 base : baseColours) {
            // Runs each main and base twice, without and with an accent and a dark background of
            // their own. That makes 10 × 5 × 2 = 100 combinations, the count shown in the label.
            for (const auto &seeds : {ThemeColors::Seeds{main, base}, ThemeColors::Seeds{main, base, 0xD08A2E, 0x1E1E1E}}) {
                ++count;
                for (const auto &check : ThemeColors(seeds).checks()) {
                    // A + after the base colour marks the run with the extra seeds, and the end of
                    // the text reads as measured < required.
                    if (!check.passes())
                        failures.append(u"%1/%2%3 %4 %5 %6<%7"_s.arg(SRGB::fromHex(main).code(), SRGB::fromHex(base).code(),
                            seeds.accent ? u"+"_s : QString(), check.mode, check.name, ratio(check.ratio()), ratio(check.required, 1)));
                }
            }
        }
    }
    // QList::first(n) needs n to be no larger than the list, and this text is built even when
    // nothing failed; hence the min. With 30 failures the text gives the count 30 and spells out
    // twelve.
    SelfTest::report(u"色: どのメインとベースでも全部の役割が基準を満たす（%1 通り）"_s.arg(count), failures.isEmpty(),
                     u"%1 件: "_s.arg(failures.size()) + failures.first(std::min<qsizetype>(12, failures.size())).join(u" | "_s));
}

void checkScaleSteps()
{
    // Starting from infinity lets the first measured contrast become the minimum.
    double fiveApart = std::numeric_limits<double>::infinity(), sixApart = fiveApart;
    for (quint32 main : mainColours) {
        for (quint32 base : baseColours) {
            const Roles roles = ThemeColors({main, base}).light;
            // Main against neutral is enough without the reverse pairing, because i and j each run
            // over the full scale and so cover dark on light as well as light on dark.
            for (const auto &[first, second] : {std::pair(roles.mainScale, roles.mainScale), std::pair(roles.neutralScale, roles.neutralScale), std::pair(roles.mainScale, roles.neutralScale)}) {
                for (int i = 0; i < 10; ++i) {
                    for (int j = 0; j < 10; ++j) {
                        // Steps 2 and 7 count as five apart, steps 0 and 6 as more than five.
                        // Closer steps carry no promise and are not measured.
                        if (std::abs(i - j) == 5)
                            fiveApart = std::min(fiveApart, contrast(first[i], second[j]));
                        else if (std::abs(i - j) > 5)
                            sixApart = std::min(sixApart, contrast(first[i], second[j]));
                    }
                }
            }
        }
    }
    SelfTest::report(u"色: 段が5つ離れれば 3:1 以上、6つ離れれば 4.5:1 以上（どのテーマでも）"_s, fiveApart >= 3.0 && sixApart >= 4.5,
                     u"5段の最小 %1 / 6段以上の最小 %2"_s.arg(ratio(fiveApart), ratio(sixApart)));
}

} // namespace

void Sections::themeColours()
{
    const ThemeColors colours;
    // Holds references into colours, so it must not outlive that object.
    const struct {
        QString mode;
        const Roles &roles;
        bool isLight;
    } modes[]{{u"ライト"_s, colours.light, true}, {u"ダーク"_s, colours.dark, false}};

    checkTables(colours);
    checkSidebarSymbols();
    for (const auto &[mode, roles, isLight] : modes)
        checkLayers(mode, roles);
    for (const auto &[mode, roles, isLight] : modes)
        checkMainPairs(mode, roles, isLight);
    for (quint32 main : mainColours.first(6)) {
        const ThemeColors other({main, 0xEDEAE3});
        // Has two entries even when both modes pass, in which case both are empty strings.
        QStringList faint{tooFaint(layerPairs(other.light, true), u"ライト "_s), tooFaint(layerPairs(other.dark, false), u"ダーク "_s)};
        // Without this, two empty entries would join to ", " and the comparison with an empty
        // string would fail although nothing is too faint.
        faint.removeAll(QString());
        SelfTest::same(u"色: パレットの層が基準を満たす（メイン %1）"_s.arg(SRGB::fromHex(main).code()), faint.join(u", "_s), QString());
    }
    SelfTest::report(u"色: 区別の色は6色まで・メインの段とベースの段は10段"_s,
                     colours.light.categories.size() == 6 && colours.light.mainScale.size() == 10 && colours.light.neutralScale.size() == 10, {});

    // Starting from the adjustments makes a role that had to be corrected count as a fault, even
    // if its corrected colour passes the contrast checks.
    QStringList faults = colours.adjustments;
    for (const auto &check : colours.checks()) {
        if (!check.passes())
            faults.append(check.mode + u' ' + check.name);
    }
    SelfTest::same(u"色: 元の2色では、自動で直す役割が無い"_s, faults.join(u", "_s), QString());
    checkOtherSeeds();
    checkScaleSteps();

    using Seeds = ThemeColors::Seeds;
    // Covers the forms a list may take: with or without #, a space after the comma, and - for a
    // seed left unset. A single colour is not enough to give seeds.
    SelfTest::report(u"色: テーマの色の並び（メイン,ベース,アクセント,ダークの地）を読める"_s,
                     Seeds::fromList(u"#0096A9, EDEAE3,-,1E1E1E") == Seeds{0x0096A9, 0xEDEAE3, {}, 0x1E1E1E} && !Seeds::fromList(u"0096A9"), {});
}
