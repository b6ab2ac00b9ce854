/*
 * Builds the style sheet of exported pages, and the small drawings in the titles of callouts. The
 * sheet is a template with the names of colours in square brackets; on first use each name gives
 * way to a colour of the light theme, and the result is kept for the rest of the run. Callouts are
 * tied together by number: the place of a kind in the list of categories is also the number in its
 * class and the place of its drawing, so these have to keep the same order.
 */
#include "core/interchange/HtmlStylesheet.h"

#include "core/colour/ThemeColors.h"

#include <QStringBuilder>

#include <array>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

/// What stands in brackets is the name of a colour.
constexpr QStringView style = uR"(:root { color-scheme: light; }
html { -webkit-text-size-adjust: 100%; }
body { -webkit-print-color-adjust: exact; print-color-adjust: exact; margin: 0; background: #fff; color: [text]; font: 16px/1.6 -apple-system, "Hiragino Sans", "Hiragino Kaku Gothic ProN", sans-serif; }
article { max-width: 640px; margin: 0 auto; padding: 48px 32px; }
h1, h2, h3, h4, h5, h6 { line-height: 1.35; margin: 1.6em 0 0.5em; font-weight: 600; }
h1, h2 { font-weight: 700; }
h1 { font-size: 1.75em; } h2 { font-size: 1.45em; } h3 { font-size: 1.25em; } h4 { font-size: 1.1em; } h5, h6 { font-size: 1em; }
article > h1:first-child, article > .together:first-child > h1:first-child, :not(article):not(.together) > :is(h1, h2, h3):first-child { margin-top: 0; }
p { margin: 0.6em 0; }
a { color: [link]; text-decoration: underline; text-decoration-color: [link 35]; }
mark { background: [highlight]; color: [text]; padding: 0 4px; border-radius: 4px; }
.tag { color: [link]; }
.wikilink { color: [link]; }
del { color: [secondary]; }
code { font: 0.88em ui-monospace, SFMono-Regular, Menlo, monospace; background: [code background]; color: [inline code]; padding: 0 4px; border-radius: 4px; direction: ltr; unicode-bidi: isolate; }
pre { direction: ltr; background: [code background]; padding: 16px; border-radius: 8px; overflow-x: auto; line-height: 1.5; }
pre code { background: none; color: inherit; padding: 0; }
blockquote { margin: 0.8em 0; padding: 0 0 0 16px; border-left: 4px solid [secondary 50]; color: [secondary]; }
.callout { margin: 0.8em 0; padding: 0 0 0 16px; border-left: 4px solid transparent; }
blockquote[dir="rtl"], .callout[dir="rtl"] { padding: 0 16px 0 0; border-width: 0 4px 0 0; border-right-style: solid; }
blockquote[dir="rtl"] { border-right-color: [secondary 50]; }
.callout > :first-child { margin-top: 0; } .callout > :last-child { margin-bottom: 0; }
.callout-title { display: flex; align-items: center; gap: 8px; font-weight: 700; margin-bottom: 0.35em; }
.callout-title:last-child { margin-bottom: 0; }
.callout-icon { flex: none; }
[callouts]sup.footnote-ref { line-height: 0; font-size: 0.7em; }
sup.footnote-ref a { text-decoration: none; padding: 0 1px; }
.footnotes { margin-top: 2em; padding-top: 1em; border-top: 1px solid [rule]; color: [secondary]; font-size: 0.88em; }
.footnotes ol { padding-inline-start: 1.6em; }
.footnote-back { text-decoration: none; }
ul, ol { padding-inline-start: 1.6em; margin: 0.5em 0; }
li { margin: 0.2em 0; min-height: 1.6em; }
li::marker { color: [accent]; }
@counter-style bracket { system: extends decimal; suffix: ") "; }
.bracket { list-style-type: bracket; }
li.task { list-style: none; }
li.task > input { -webkit-appearance: none; appearance: none; position: absolute; box-sizing: border-box; width: 15px; height: 15px; margin: 0.34em 0 0; margin-inline-start: -1.5em; border: 1.2px solid [secondary]; border-radius: 4px; accent-color: [accent]; }
li.task > input:checked { border: none; background: [accent]; }
li.task > input:checked::before { content: ""; position: absolute; left: 5.2px; top: 2.2px; width: 3px; height: 6.5px; border: solid #fff; border-width: 0 2px 2px 0; transform: rotate(42deg); }
hr { border: none; border-top: 1px solid [rule]; margin: 2em 0; }
img { max-width: 100%; border-radius: 8px; }
table { direction: ltr; border-collapse: collapse; margin: 1em 0; }
th, td { border: 1px solid [rule]; padding: 8px 12px; }
th { background: [code background]; font-weight: 600; text-align: start; }
.name { white-space: nowrap; }
@media print {
  article { max-width: none; padding: 0; }
  article > :last-child, article > :last-child :last-child { margin-bottom: 0; } /* or an empty page may follow */
  body { overflow-wrap: anywhere; }
  pre { white-space: pre-wrap; overflow: visible; }
  /* A letter is as it was typed, with all its blanks: line feeds break its lines. */
  p { white-space: pre-wrap; tab-size: 24px; }
  p br { display: none; }
  li, th, td { white-space: pre-wrap; tab-size: 24px; }
  .footnotes li, li.task:not(.typed) { white-space: normal; }
  .name { white-space: pre; }
  a:not([href]) { color: inherit; text-decoration: none; }
  /* Of a page with anything translucent, printers get a bitmap. */
  a { text-decoration-color: [link 35 on white]; }
  blockquote, blockquote[dir="rtl"] { border-color: [secondary 50 on white]; }
  .empty { height: calc(1.6em * var(--lines)); }
  /* Of borders that cells share, the engine draws a loose one at the end of each page. */
  table { overflow-wrap: break-word; border-collapse: separate; border-spacing: 0; }
  th, td { border-width: 0 1px 1px 0; }
  th { border-top-width: 1px; }
  :is(th, td):first-child { border-left-width: 1px; }
  .wide { font-size: var(--size); }
  .even { font-size: 0.6em; table-layout: fixed; width: 100%; overflow-wrap: anywhere; }
  :is(.wide, .even) :is(th, td) { padding: 0.4em 0.6em; }
  img { max-height: 80vh; object-fit: contain; object-position: 0 0; }
  .figures { orphans: 1; widows: 1; }
  .figures img { padding-bottom: 1.6em; margin-bottom: -1.6em; } /* takes no room, but has to be on the same page: so the line below is */
  .named { display: inline-block; width: 100%; }
  .named img { padding: 0; margin: 0; }
  h1, h2, h3, h4, h5, h6, .together, .figure, pre, blockquote, .callout, table, tr, img { break-inside: avoid; }
  .long > * { break-inside: auto; }
  /* Takes no room, but has to be on the same page: so what follows begins there, too. */
  :is(h1, h2, h3, h4, h5, h6, .figure, .together > p:last-child:not(.figures))::after { content: ""; display: block; height: 6rem; margin-bottom: -6rem; }
  article > :last-child::after, article > :last-child > :last-child::after { content: none !important; } /* nothing does */
  .footnotes { padding: 0; border: none; }
  .footnotes::before { content: ""; display: block; break-inside: avoid; height: 6rem; margin-bottom: -5rem; border-top: 1px solid [rule]; }
})";

/// A line drawing each, on a grid of 16 units.
constexpr std::array icons{
    uR"(<circle cx="8" cy="8" r="6.2"/><path d="M8 7.2v3.6"/><circle cx="8" cy="5" r="0.7" fill="currentColor" stroke="none"/>)",
    uR"(<path d="M5.8 11.4h4.4M6.4 13.4h3.2M5.8 10.1c-.4-.9-1.8-1.9-1.8-4A4 4 0 0 1 12 6.1c0 2.1-1.4 3.1-1.8 4"/>)",
    uR"(<path d="M2.4 4.2A1.8 1.8 0 0 1 4.2 2.4h7.6a1.8 1.8 0 0 1 1.8 1.8v5.4a1.8 1.8 0 0 1-1.8 1.8H6.6L3.6 13.8V11.4h-.2a1 1 0 0 1-1-1z"/><path d="M8 4.8v2.9"/><circle cx="8" cy="9.6" r="0.7" fill="currentColor" stroke="none"/>)",
    uR"(<path d="M7.1 2.7a1 1 0 0 1 1.8 0l5.1 9.1a1 1 0 0 1-.9 1.5H2.9a1 1 0 0 1-.9-1.5z"/><path d="M8 6.1v3.1"/><circle cx="8" cy="11.1" r="0.7" fill="currentColor" stroke="none"/>)",
    uR"(<path d="M5.4 2.2h5.2l3.2 3.2v5.2l-3.2 3.2H5.4l-3.2-3.2V5.4z"/><path d="M8 5.1v3.6"/><circle cx="8" cy="10.8" r="0.7" fill="currentColor" stroke="none"/>)",
};

/// In the order of `CalloutKind`.
constexpr std::array calloutCategories{1, 5, 2, 4, 3};

// A colour in CSS that lets the background through. The alpha is a text, so it goes into the sheet
// exactly as written, without the rounding of a number.
QString translucent(SRGB colour, const QString &alpha)
{
    // Channels run from 0 to 1 here and from 0 to 255 in CSS: 0.5 becomes 127.5 and is rounded to
    // 128.
    const auto channel = [](double value) { return QString::number(std::lround(value * 255)); };
    return u"rgba(" % channel(colour.r()) % u',' % channel(colour.g()) % u',' % channel(colour.b()) % u',' % alpha % u')';
}

/// What that looks like on paper.
QString onWhite(SRGB colour, double alpha)
{
    // Mixes the channel with white, which is 1 in all channels: the colour gives its share alpha,
    // the paper the rest. A channel of 0 at 0.35 becomes 0.65, written as 166; a channel of 1
    // stays 255 at any alpha. The result is opaque, as the rules for print need it.
    const auto channel = [alpha](double value) { return QString::number(std::lround((value * alpha + 1 - alpha) * 255)); };
    return u"rgb(" % channel(colour.r()) % u',' % channel(colour.g()) % u',' % channel(colour.b()) % u')';
}

// Writes two rules for each kind of callout, one for its border and one for its title. They take
// the place of "[callouts]", which has to stand below the general rule for ".callout": that one
// makes the border transparent, and of two rules with equal weight the later one wins.
QString calloutColours(const ThemeColors::Roles &colours)
{
    QString lines;
    for (std::size_t kind = 0; kind < calloutCategories.size(); ++kind) {
        // The kind is not the index of the category: kind 1 takes category 5, for example, and
        // kind 3 takes category 4. A new kind needs an entry in the list, or it gets no rules
        // here.
        const ThemeColors::Category &category = colours.categories[calloutCategories[kind]];
        const QString callout = u".callout-" % QString::number(kind);
        // Both sides get the colour, though only one shows: the general rules give a width to the
        // left border, or to the right one where the callout reads from right to left.
        lines += callout % u" { border-left-color: " % category.dot.code() % u"; border-right-color: " % category.dot.code()
            % u"; } " % callout % u" .callout-title { color: " % category.text.code() % u"; }\n";
    }
    return lines;
}

// Fills the template by plain search and replace. A name that stands in the template but not in
// this list would stay in the sheet with its brackets, and make its declaration invalid.
QString coloured()
{
    // The light colours whatever theme the program shows, since the sheet sets a white background
    // and a light colour scheme.
    const ThemeColors::Roles &colours = ThemeColors::shared().light;
    // The closing bracket belongs to each name, so "[link]" doesn't match the beginning of "[link
    // 35]", and the order of these entries doesn't matter for that. Selectors such as
    // "[dir="rtl"]" and "[href]" match no name and stay.
    const std::pair<QString, QString> places[] = {
        {u"[text]"_s, colours.text.code()},
        {u"[link]"_s, colours.link.code()},
        {u"[link 35]"_s, translucent(colours.link, u"0.35"_s)},
        {u"[link 35 on white]"_s, onWhite(colours.link, 0.35)},
        {u"[secondary 50 on white]"_s, onWhite(colours.secondaryText, 0.5)},
        {u"[highlight]"_s, colours.highlight.code()},
        {u"[code background]"_s, colours.codeBackground.code()},
        {u"[inline code]"_s, colours.inlineCodeText.code()},
        {u"[secondary]"_s, colours.secondaryText.code()},
        {u"[secondary 50]"_s, translucent(colours.secondaryText, u"0.5"_s)},
        {u"[rule]"_s, colours.rule.code()},
        {u"[accent]"_s, colours.accent.code()},
        {u"[callouts]"_s, calloutColours(colours)},
    };
    QString css = style.toString();
    // Replaces a name wherever it occurs: "[secondary]", for one, stands in several rules.
    for (const auto &[name, value] : places)
        css.replace(name, value);
    return css;
}

} // namespace

// The sheet is the same for all notes, so callers get a reference to the one copy, which stays
// valid until the program ends.
const QString &HtmlStylesheet::css()
{
    // Filled at the first call, which C++ lets just one thread do while others wait. Colours that
    // change in the theme afterwards don't reach the sheet.
    static const QString css = coloured();
    return css;
}

// The kind is used as an index without a check, so it has to be one of those that have a drawing.
// A new kind needs its drawing at the same place in the list.
QString HtmlStylesheet::calloutIcon(CalloutKind kind)
{
    // "currentColor" takes the colour that the rules set for the title around the drawing, so one
    // drawing serves all kinds. The grid of 16 units is scaled to 15 pixels. Screen readers pass
    // over it because of "aria-hidden".
    static const QString frame = uR"(<svg class="callout-icon" viewBox="0 0 16 16" width="15" height="15" fill="none" stroke="currentColor" stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">)"_s;
    // The array holds bare pointers to characters; the view finds the length of the drawing by its
    // terminating null.
    return frame % QStringView(icons[std::size_t(kind)]) % u"</svg>";
}
