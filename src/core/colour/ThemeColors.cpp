/*
 * Turns two to four seed colours into the colour roles of a light and a dark appearance, and lists
 * the contrast pairs that these roles have to meet. One Derivation holds the seeds, the neutral
 * tone and the solver that both appearances share. Within each of them the backgrounds come first,
 * as texts, icons and marks are solved against them. What the solver notes on the way ends up in
 * `adjustments`. The checks at the end measure the finished colours and know nothing of how they
 * were found.
 */
#include "core/colour/ThemeColors.h"

#include "base/AppIdentity.h"
#include "base/Trim.h"
#include "core/colour/LightnessSolver.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Direction = LightnessSolver::Direction;
using Roles = ThemeColors::Roles;

/// Hues of the categories and of the sidebar's places, from the main hue.
const QList<double> categoryOffsets{0, 60, 120, 180, 240, 300};
/// Keyword, string, number, type, function.
const QList<double> codeOffsets{120, 180, 60, 300, 240};

/// One step of lightness between neighbouring surfaces.
constexpr double step = 0.03;

// Takes six hex digits with or without a leading "#". The digits are tested one by one because
// toUInt alone would also accept other forms, such as a number with a sign.
std::optional<quint32> colourFromText(QStringView text)
{
    if (text.startsWith(u'#'))
        text = text.sliced(1);
    const auto isHexDigit = [](QChar c) {
        return (c >= u'0' && c <= u'9') || (c >= u'a' && c <= u'f') || (c >= u'A' && c <= u'F');
    };
    // "#0096A9" has become "0096A9" here and gives 0x0096A9, while "#fff", an empty text and "-"
    // give nothing. That is how "-" leaves a seed out.
    if (text.size() != 6 || !std::all_of(text.begin(), text.end(), isHexDigit))
        return {};
    return text.toUInt(nullptr, 16);
}

// The indices follow the order of `codeOffsets`, so a change there has to be made here too. Needs
// five colours.
void setCodeColours(Roles &roles, const QList<SRGB> &colours)
{
    roles.codeKeyword = colours[0];
    roles.codeString = colours[1];
    roles.codeNumber = colours[2];
    roles.codeType = colours[3];
    roles.codeFunction = colours[4];
}

/// A tenth of the dot's colour over the paper, mixed as the eye sees it.
SRGB tint(SRGB paper, SRGB dot)
{
    // With a lightness of 0.9 for the paper and 0.5 for the dot, the tint gets 0.86.
    const SRGB::Lab from = paper.oklab(), to = dot.oklab();
    const auto mix = [](double a, double b) { return a + (b - a) * 0.1; };
    return SRGB::fromOklab({mix(from.l, to.l), mix(from.a, to.a), mix(from.b, to.b)});
}

// Texts and dots belong together by index, so both lists must come from the same offsets. The tint
// reads `roles.paper`, which has to be set before. As this appends, it may run just once for each
// Roles.
void setCategories(Roles &roles, const QList<SRGB> &texts, const QList<SRGB> &dots)
{
    for (qsizetype i = 0; i < texts.size(); ++i)
        roles.categories.append({texts[i], dots[i], tint(roles.paper, dots[i])});
}

/// What both appearances are made from.
struct Derivation {
    // The members are initialised in the order of their declaration: `neutral` reads `base` and
    // `solver` reads `main`, so these two have to stay in front. `seeds` is held by reference and
    // must outlive this object.
    explicit Derivation(const ThemeColors::Seeds &seeds)
        : seeds(seeds), main(SRGB::fromHex(seeds.main)), base(SRGB::fromHex(seeds.base)), neutral(base.oklch()), solver(main)
    {
    }

    Roles light();
    Roles dark();

    /// A role that reaches `target` on its background in the given family of colours.
    template<typename Family>
    SRGB solve(const QString &name, double target, SRGB background, Direction direction,
               const LightnessSolver::Constraints &also, const Family &family)
    {
        return solver.solved(name, target, background, direction, also, family).colour;
    }

    /// Lightness to a tone of the main colour.
    auto mainTones(double factor) const
    {
        // The function returned refers to this object through `this`, so it must not outlive it.
        return [this, factor](double l) { return solver.mainTone(l, factor); };
    }
    // Holds chroma and hue fixed, by value, and leaves the lightness as the one thing to vary.
    static auto tones(double chroma, double hue)
    {
        return [=](double l) { return SRGB::oklch(l, chroma, hue); };
    }

    void solveTexts(Roles &roles, Direction direction, const QList<SRGB> &surfaces);
    void solveSidebarIcons(Roles &roles, Direction direction, double chroma, double target, double folderTarget);

    const ThemeColors::Seeds &seeds;
    SRGB main, base;
    SRGB::Lch neutral;
    LightnessSolver solver;
};

/// The quieter text roles, which follow one rule in both appearances.
void Derivation::solveTexts(Roles &roles, Direction direction, const QList<SRGB> &surfaces)
{
    // Reads the paper and the code background, so both must be set by now. The targets lie above
    // what the checks ask, 6.0 against 4.5 for the secondary text and 3.2 against 3.0 for the
    // tertiary one, which has no demands on other surfaces.
    roles.secondaryText = solve(u"補足の文字"_s, 6.0, roles.paper, direction, on(surfaces, 4.5), mainTones(0.4));
    roles.inlineCodeText = solve(u"インラインコードの文字"_s, 5.7, roles.codeBackground, direction, on({roles.paper}, 4.5), mainTones(0.7));
    roles.tertiaryText = solve(u"補助の文字"_s, 3.2, roles.paper, direction, {}, mainTones(0.3));
}

// `chroma` applies to the coloured places alone; the two greys have a fixed chroma of 0.012 in the
// hue of the base colour. The folder has a target of its own, which both appearances set lower
// than that of the other icons.
void Derivation::solveSidebarIcons(Roles &roles, Direction direction, double chroma, double target, double folderTarget)
{
    const SRGB background = roles.sidebarBackground;
    const auto greys = tones(0.012, neutral.h);
    roles.sidebarIcons.places = solver.rotated(u"サイドバーのアイコン"_s, categoryOffsets, chroma, target, background, direction);
    roles.sidebarIcons.neutral = solve(u"サイドバーのアイコン（グレー）"_s, target, background, direction, {}, greys);
    roles.sidebarIcons.folder = solve(u"サイドバーのアイコン（フォルダ）"_s, folderTarget, background, direction, {}, greys);
}

// The order counts: surfaces, then text and accent, then what is laid on the accent, which may
// take the colour of the text.
Roles Derivation::light()
{
    constexpr auto darken = Direction::Darken;
    Roles roles;
    // Moves the lightness of the base colour and keeps its chroma and hue. From a lightness of
    // 0.94 the list gets 0.91 and the sidebar 0.88; the highlight and the text selection, tones of
    // the main colour, get 0.865 and 0.805.
    const auto surface = [&](double difference) { return SRGB::oklch(neutral.l + difference, neutral.c, neutral.h); };
    roles.paper = base;
    roles.listBackground = surface(-step);
    roles.sidebarBackground = surface(-2 * step);
    roles.codeBackground = roles.listBackground;
    roles.selectedRow = roles.paper.mixed(main, 0.1);
    roles.highlight = solver.mainTone(neutral.l - 2.5 * step);
    roles.textSelection = solver.mainTone(neutral.l - 4.5 * step);
    const QList<SRGB> surfaces{roles.paper, roles.listBackground, roles.sidebarBackground};

    // The code background needs no entry of its own, since it equals the list background in this
    // appearance.
    roles.text = solve(u"本文の文字"_s, 11.0, roles.paper, darken,
                       on({roles.listBackground, roles.sidebarBackground, roles.selectedRow, roles.textSelection, roles.highlight}, 4.5),
                       mainTones(0.15));
    roles.link = solve(u"リンク"_s, 5.5, roles.paper, darken, on(surfaces, 4.5) + on({roles.textSelection}, 3.0), mainTones(1));

    roles.accent = seeds.accent ? SRGB::fromHex(*seeds.accent) : main;
    // An accent from 2.9 up stays exactly as it was given; one below is darkened to 3.0 with its
    // own chroma and hue. The default seeds reach about 2.94 and so keep the main colour. The
    // limit is repeated in appendChecks() and has to change together with it.
    if (contrast(roles.accent, roles.paper) < 2.9) {
        solver.notes.append(u"アクセント（小さな印）: エディタの背景の上で見えるよう、暗くしました"_s);
        const SRGB::Lch seed = roles.accent.oklch();
        roles.accent = solve(u"アクセント（小さな印）"_s, 3.0, roles.paper, darken, {}, tones(seed.c, seed.h));
    }

    setCodeColours(roles, solver.rotated(u"コードの色"_s, codeOffsets, 0.16, 5.0, roles.codeBackground, darken));
    // Texts and dots use the same offsets, so that one index means one hue in both lists. Dots are
    // marks and get by with a lower contrast than texts.
    const auto texts = solver.rotated(u"区別の色（文字用）"_s, categoryOffsets, 0.09, 5.5, roles.paper, darken, on({roles.listBackground}, 4.5));
    const auto dots = solver.rotated(u"区別の色（点用）"_s, categoryOffsets, 0.12, 3.2, roles.paper, darken);
    setCategories(roles, texts, dots);
    roles.rule = solve(u"罫線"_s, 1.5, roles.paper, darken, {}, tones(0.005, neutral.h));
    // One step lighter than the paper but never beyond 0.99: a base of 0.97 would give 1.00 and is
    // held at 0.99.
    roles.raised = SRGB::oklch(std::min(neutral.l + step, 0.99), neutral.c * 0.6, neutral.h);
    solveTexts(roles, darken, surfaces);
    // White or the dark text colour are the candidates, so `roles.text` must be solved before.
    roles.onAccent = readable(roles.accent, {SRGB(1, 1, 1), roles.text});
    solveSidebarIcons(roles, darken, 0.14, 3.5, 3.0);
    return roles;
}

// Follows the order of light() with the direction reversed: the texts are made lighter until they
// stand out.
Roles Derivation::dark()
{
    constexpr auto lighten = Direction::Lighten;
    Roles roles;
    // With a paper of its own the surfaces are its shades, else tones of the main colour.
    const SRGB::Lch own = seeds.darkBase ? SRGB::fromHex(*seeds.darkBase).oklch() : SRGB::Lch{0.30, 0, 0};
    // Without a dark seed just `own.l` counts, which is 0.30, and `factor` scales the tone of the
    // main colour instead of the seed's chroma. The list then has a lightness of 0.27, the sidebar
    // 0.24 and the code background 0.33.
    const auto surface = [&](double difference, double factor = 1) {
        return seeds.darkBase ? SRGB::oklch(own.l + difference, own.c * factor, own.h) : solver.mainTone(own.l + difference, factor);
    };
    // A dark seed is taken as it is instead of being computed back from its lightness, chroma and
    // hue.
    roles.paper = seeds.darkBase ? SRGB::fromHex(*seeds.darkBase) : surface(0);
    roles.listBackground = surface(-step);
    roles.sidebarBackground = surface(-2 * step);
    // Unlike in light(), code lies on a surface lighter than the paper. Light text has less
    // contrast there, which is why this background appears among the constraints below.
    roles.codeBackground = surface(step, 0.5);
    roles.selectedRow = roles.paper.mixed(main, 0.1);
    roles.highlight = solver.mainTone(own.l + 2.5 * step);
    roles.textSelection = solver.mainTone(own.l + 4.5 * step);
    const QList<SRGB> surfaces{roles.paper, roles.listBackground, roles.sidebarBackground, roles.codeBackground};

    // The list and the sidebar are left out because they are steps darker than the paper, which
    // favours light text. The text has a trace of the base colour's hue: a chroma of 0.01 becomes
    // 0.03, one of 0.02 would become 0.06 and is held at 0.04.
    roles.text = solve(u"本文の文字"_s, 11.0, roles.paper, lighten,
                       on({roles.codeBackground, roles.selectedRow, roles.textSelection, roles.highlight}, 4.5),
                       tones(std::min(3 * neutral.c, 0.04), neutral.h));
    roles.link = solve(u"リンク"_s, 5.5, roles.paper, lighten, on(surfaces, 4.5) + on({roles.textSelection}, 3.0), mainTones(1));

    // Without a seed the accent is the link colour, already solved for 5.5 on the paper. A seed
    // gives its chroma and hue, but its lightness is solved anew even if it would have been
    // readable.
    roles.accent = roles.link;
    if (seeds.accent) {
        const SRGB::Lch seed = SRGB::fromHex(*seeds.accent).oklch();
        roles.accent = solve(u"アクセント（小さな印）"_s, 5.5, roles.paper, lighten, {}, tones(seed.c, seed.h));
    }

    setCodeColours(roles, solver.rotated(u"コードの色"_s, codeOffsets, 0.135, 5.0, roles.codeBackground, lighten));
    const auto texts = solver.rotated(u"区別の色（文字用）"_s, categoryOffsets, 0.085, 5.5, roles.paper, lighten, on({roles.codeBackground}, 4.5));
    const auto dots = solver.rotated(u"区別の色（点用）"_s, categoryOffsets, 0.11, 3.2, roles.paper, lighten);
    setCategories(roles, texts, dots);
    roles.rule = seeds.darkBase ? solve(u"罫線"_s, 1.5, roles.paper, lighten, {}, tones(own.c, own.h))
                                : solve(u"罫線"_s, 1.5, roles.paper, lighten, {}, mainTones(1));
    // As light as the code background, but with the full chroma.
    roles.raised = surface(step);
    solveTexts(roles, lighten, surfaces);
    // The text is light here, so the darkest surface takes its place as the alternative to white.
    roles.onAccent = readable(roles.accent, {SRGB(1, 1, 1), roles.sidebarBackground});
    solveSidebarIcons(roles, lighten, 0.12, 6.0, 4.0);
    return roles;
}

} // namespace

// "0096A9,EDEAE3,-,202020" gives no accent but a dark paper. An optional colour that can't be read
// counts as left out, while an unreadable main or base colour refuses the whole list. Items after
// the fourth are ignored.
std::optional<ThemeColors::Seeds> ThemeColors::Seeds::fromList(QStringView list)
{
    const QList<QStringView> items = list.split(u',');
    const auto colour = [&](qsizetype i) {
        return i < items.size() ? colourFromText(Trim::blanks(items[i])) : std::nullopt;
    };
    const auto main = colour(0), base = colour(1);
    if (!main || !base)
        return {};
    return Seeds{*main, *base, colour(2), colour(3)};
}

ThemeColors::ThemeColors() : ThemeColors(Seeds()) {}

ThemeColors::ThemeColors(const Seeds &seeds) : seeds(seeds)
{
    Derivation derivation(this->seeds);
    light = derivation.light();
    dark = derivation.dark();
    // Both scales get one tone for each lightness, so equal indices are equally light steps. They
    // don't depend on the appearance and are copied to the dark roles.
    for (double lightness : LightnessSolver::scaleLightness) {
        light.mainScale.append(derivation.solver.mainTone(lightness));
        light.neutralScale.append(SRGB::oklch(lightness, derivation.neutral.c, derivation.neutral.h));
    }
    dark.mainScale = light.mainScale;
    dark.neutralScale = light.neutralScale;
    // Taken last, as light() and dark() work with the same solver and its notes cover both.
    adjustments = derivation.solver.notes;
}

const ThemeColors &ThemeColors::shared()
{
    // The environment is read once, at the first call; a later change of it has no effect. A list
    // that can't be read gives the default seeds as a whole, not a mixture of both.
    static const ThemeColors colours([] {
        const auto list = AppIdentity::environment(u"THEME"_s);
        return (list ? Seeds::fromList(*list) : std::nullopt).value_or(Seeds());
    }());
    return colours;
}

// The required values are written here independently of the targets in light() and dark(), which
// are equal or higher. Whoever lowers a target there has to compare it with the value here.
static void appendChecks(QList<ThemeColors::Check> &checks, const Roles &roles, bool isLight)
{
    const QString mode = isLight ? u"ライト"_s : u"ダーク"_s;
    const auto add = [&](const QString &name, SRGB foreground, SRGB background, double required) {
        checks.append({mode, name, foreground, background, required});
    };
    add(u"本文／エディタの背景"_s, roles.text, roles.paper, 7.0);
    add(u"本文／一覧の背景"_s, roles.text, roles.listBackground, 4.5);
    add(u"本文／サイドバーの背景"_s, roles.text, roles.sidebarBackground, 4.5);
    add(u"本文／コードの背景"_s, roles.text, roles.codeBackground, 4.5);
    add(u"本文／浮いた面"_s, roles.text, roles.raised, 4.5);
    add(u"本文／選んだ行"_s, roles.text, roles.selectedRow, 4.5);
    add(u"本文／選択範囲"_s, roles.text, roles.textSelection, 4.5);
    add(u"本文／ハイライト"_s, roles.text, roles.highlight, 4.5);
    const std::pair<QString, SRGB> surfaces[]{
        {u"エディタの背景"_s, roles.paper}, {u"一覧の背景"_s, roles.listBackground}, {u"サイドバーの背景"_s, roles.sidebarBackground}};
    for (const auto &[name, surface] : surfaces) {
        add(u"補足の文字／"_s + name, roles.secondaryText, surface, 4.5);
        add(u"リンク／"_s + name, roles.link, surface, 4.5);
    }
    add(u"リンク／選択範囲"_s, roles.link, roles.textSelection, 3.0);
    add(u"インラインコードの文字／コードの背景"_s, roles.inlineCodeText, roles.codeBackground, 4.5);
    add(u"補助の文字（大きな字）／エディタの背景"_s, roles.tertiaryText, roles.paper, 3.0);
    // In light, a seed from 2.9 up is left unchanged, so asking for 3.0 here would fail colours
    // that were accepted on purpose.
    add(u"アクセント（小さな印）／エディタの背景"_s, roles.accent, roles.paper, isLight ? 2.9 : 3.0);
    add(u"メインの上の文字／アクセント"_s, roles.onAccent, roles.accent, 3.0);

    const std::pair<QString, SRGB> codeColours[]{{u"キーワード"_s, roles.codeKeyword}, {u"文字列"_s, roles.codeString},
        {u"数値"_s, roles.codeNumber}, {u"型名"_s, roles.codeType}, {u"関数"_s, roles.codeFunction}};
    for (const auto &[name, colour] : codeColours)
        add(u"コードの色（"_s + name + u"）／コードの背景"_s, colour, roles.codeBackground, 4.5);

    // Counts from 1 in the order of `categoryOffsets`, and starts again for the icons below.
    int number = 0;
    for (const ThemeColors::Category &category : roles.categories) {
        const QString name = u"区別の色 "_s + QString::number(++number);
        add(name + u" 文字用／エディタの背景"_s, category.text, roles.paper, 4.5);
        add(name + u" 文字用／面用"_s, category.text, category.tint, 4.5);
        add(u"本文／"_s + name + u" 面用"_s, roles.text, category.tint, 4.5);
        add(name + u" 点用／エディタの背景"_s, category.dot, roles.paper, 3.0);
    }
    // In light this equals the target of the icons, without a margin; in dark the target is 6.0.
    const double icons = isLight ? 3.5 : 4.5;
    number = 0;
    for (SRGB place : roles.sidebarIcons.places)
        add(u"サイドバーのアイコン "_s + QString::number(++number) + u"／サイドバーの背景"_s, place, roles.sidebarBackground, icons);
    add(u"サイドバーのアイコン（グレー）／サイドバーの背景"_s, roles.sidebarIcons.neutral, roles.sidebarBackground, icons);
    add(u"サイドバーのアイコン（フォルダ）／サイドバーの背景"_s, roles.sidebarIcons.folder, roles.sidebarBackground, 3.0);
}

QList<ThemeColors::Check> ThemeColors::checks() const
{
    QList<Check> checks;
    appendChecks(checks, light, true);
    appendChecks(checks, dark, false);
    return checks;
}
