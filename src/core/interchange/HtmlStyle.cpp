/*
 * Turns the inline style of a tag, and the font that a "face" attribute names, into what Markdown
 * can express. Declarations are taken in the order written, so a later weight, slant or font
 * replaces an earlier one, while a line through the text stays once found. Bold and italic stay
 * without a value where nothing is said of them, and applying the style then keeps what the
 * surrounding run has.
 */
#include "core/interchange/HtmlStyle.h"

#include "base/Trim.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool isZero(QStringView length)
{
    // What follows the 0 decides: "0px" and "0%" pass, "0.5em" and an empty text don't.
    return length.startsWith(u'0') && (length.size() == 1 || (length[1] != u'.' && !length[1].isDigit()));
}

/// Of a list of fonts, the last one often names just the kind.
bool isForCode(QStringView fonts)
{
    constexpr QStringView names[] = {u"monospace", u" mono", u"courier", u"consolas", u"menlo"};
    return std::ranges::any_of(names, [fonts](QStringView name) { return fonts.contains(name); });
}

} // namespace

HtmlStyle HtmlStyle::of(const HtmlTag &tag)
{
    HtmlStyle style;
    if (const auto fonts = tag.attribute(u"face"))
        style.isFixedWidth = isForCode(fonts->toLower());
    // Has a name because the views below point into it.
    const QString declarations = tag.attribute(u"style").value_or(QString()).toLower();
    for (const QStringView declaration : QStringView(declarations).split(u';', Qt::SkipEmptyParts)) {
        const qsizetype colon = declaration.indexOf(u':');
        if (colon < 0)
            continue;
        const QStringView property = Trim::blanksAndNewlines(declaration.first(colon));
        const QStringView value = Trim::blanksAndNewlines(declaration.sliced(colon + 1));
        if (property == u"font-family" || property == u"font") {
            style.isFixedWidth = isForCode(value);
        } else if (property == u"font-weight") {
            // "normal" is no number and counts as 0, so it gives false rather than no value: that
            // ends the bold of an outer element.
            style.bold = value.startsWith(u"bold") || value.toInt() >= 600;
        } else if (property == u"font-style") {
            style.italic = value.startsWith(u"italic") || value.startsWith(u"oblique");
        } else if (property.startsWith(u"text-decoration")) {
            style.strike |= value.contains(u"line-through");
        } else if (property == u"margin") {
            // The space below is the third of up to four lengths, or the first.
            const QList<QStringView> lengths = value.split(u' ', Qt::SkipEmptyParts);
            style.isTight = !lengths.isEmpty() && isZero(lengths[lengths.size() > 2 ? 2 : 0]);
        } else if (property == u"margin-bottom") {
            style.isTight = isZero(value);
        } else if (property == u"mso-list") {
            const qsizetype level = value.indexOf(u"level");
            style.isListMarker = value == u"ignore";
            // Of "l0 level2 lfo1" this reads the one digit "2". Where the value ends right after
            // "level", nothing is left to read, and the level is 0.
            style.listLevel = level < 0 ? 0 : value.sliced(level + 5).first(std::min<qsizetype>(1, value.size() - level - 5)).toInt();
        } else if (property == u"--en-todo") {
            style.isTaskList = value == u"true";
        } else if (property == u"--en-checked") {
            style.isTicked = value == u"true";
        } else if (property.endsWith(u"-en-codeblock") && value == u"true") {
            style.element = HtmlElement::Preformatted;
        } else if (property == u"vertical-align" && value == u"super") {
            style.element = HtmlElement::Superscript;
        } else if (property == u"vertical-align" && value == u"sub") {
            style.element = HtmlElement::Subscript;
        }
    }
    return style;
}

void HtmlStyle::applyTo(RunStyle &style) const
{
    style.bold = bold.value_or(style.bold);
    style.italic = italic.value_or(style.italic);
    // Can only add a line: an inner element never removes that of an outer one.
    style.strike |= strike;
}
