/*
 * Reads lines that consist of images and previewed files, and the width comments behind them.
 * `readWidthNote` is the one reader of such a comment: `tokens` uses it for the widths in a row,
 * and `widthNotes` wraps it as a scanned pattern for other callers. `resized` builds on `tokens`
 * and writes the comment in a form that `readWidthNote` accepts, so the two must change together.
 */
#include "core/markdown/ImageLine.h"

#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/MarkdownRegex.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using CharacterClasses::skipBlanks;

namespace {

/// The comment that opens at `start`: where it ends, and its number.
struct WidthNote {
    // Just the digits, as a place in the text that was read.
    TextRange number;
    qsizetype end = 0;
};

std::optional<WidthNote> readWidthNote(QStringView text, qsizetype start)
{
    qsizetype at = start;
    // Moves `at` behind the part and the blanks that follow it, or leaves it where it is if the
    // part isn't there.
    const auto reads = [&](QStringView part) {
        if (!text.sliced(at).startsWith(part))
            return false;
        at = skipBlanks(text, at + part.size());
        return true;
    };
    if (!reads(u"<!--") || !reads(u"vantu-width:"))
        return {};
    TextRange number{at, 0};
    // At most four digits are taken and the first may not be zero, which gives 1 to 9999. Of
    // "12345" the 5 is left over, so the closing sign isn't found and the comment doesn't count.
    while (number.length < 4 && number.end() < text.size() && text[number.end()] >= u'0' && text[number.end()] <= u'9')
        ++number.length;
    if (number.isEmpty() || text[number.location] == u'0')
        return {};
    at = skipBlanks(text, number.end());
    if (!reads(u"-->"))
        return {};
    // `at` has already passed the blanks behind the comment, so its true end is looked up again.
    return WidthNote{number, text.indexOf(u"-->", number.end()) + 3};
}

void widthNotes(QStringView text, const ScannedPattern::Visitor &visit)
{
    qsizetype previousEnd = 0;
    for (qsizetype open = text.indexOf(u"<!--"); open >= 0; open = text.indexOf(u"<!--", open + 4)) {
        const auto note = readWidthNote(text, open);
        if (!note)
            continue;
        qsizetype start = open;
        // Blanks before the comment belong to the match, but not beyond the end of the previous
        // one, or two matches would overlap.
        while (start > previousEnd && Trim::isSpaceOrTab(text[start - 1].unicode()))
            --start;
        previousEnd = note->end;
        if (!visit(Pattern::Match(text, {TextRange::between(start, note->end), note->number})))
            return;
    }
}

} // namespace

// [ \t]*<!--[ \t]*vantu-width:[ \t]*([1-9][0-9]{0,3})[ \t]*-->
const ScannedPattern &ImageLine::widthNote()
{
    static const ScannedPattern pattern(widthNotes);
    return pattern;
}

std::optional<QList<ImageLine::Token>> ImageLine::tokens(QStringView line)
{
    QList<Token> result;
    qsizetype cursor = 0;
    bool isRow = true;
    MarkdownRegex::imageToken().forEach(line, [&](const Pattern::Match &match) {
        const TextRange image = match.range();
        const bool isWiki = match.group(1).has_value();
        const QString target = match.text(isWiki ? 1 : 4).toString();
        // Between two images only blanks may stand. A link without "!" counts if it leads to a
        // local file that can be previewed; the first miss ends the search, and the whole line is
        // refused.
        isRow = skipBlanks(line, cursor) >= image.location && (line[image.location] == u'!' || isLocalPreviewFile(target));
        if (!isRow)
            return false;

        Token token{.range = image, .imageRange = image, .isWiki = isWiki, .target = target,
                    .label = match.text(isWiki ? 2 : 3).toString()};
        if (const auto note = readWidthNote(line, skipBlanks(line, image.end()))) {
            token.manualWidth = line.sliced(note->number.location, note->number.length).toInt();
            token.range = TextRange::between(image.location, note->end);
        }
        // The next image is measured from behind the width comment, so that the comment doesn't
        // count as foreign text.
        cursor = token.range.end();
        result.append(token);
        return true;
    });
    if (!isRow || result.isEmpty() || skipBlanks(line, cursor) < line.size())
        return {};
    return result;
}

std::optional<QString> ImageLine::resized(QStringView line, std::optional<int> width)
{
    const auto images = tokens(line);
    if (!images || images->size() != 1)
        return {};
    // An old comment and the blanks around the image are dropped here, as the new line is made
    // from the image alone.
    const TextRange image = images->first().imageRange;
    const QString text = line.sliced(image.location, image.length).toString();
    if (!width)
        return text;
    // The limits are those that `readWidthNote` can read back: 0 becomes 1, and 12000 becomes
    // 9999. The number is filled in before the parts are joined, so a "%1" in an address stays
    // untouched.
    return text + u" <!-- vantu-width: %1 -->"_s.arg(std::clamp(*width, 1, 9999));
}

bool ImageLine::isLocalPreviewFile(QStringView target)
{
    const QString lower = target.toString().toLower();
    if (lower.startsWith(u"http://") || lower.startsWith(u"https://"))
        return false;
    // An address that can't be decoded is judged as it is written. Case plays no part:
    // "Report.PDF" ends in "pdf".
    const QString path = LinkPath::decoded(lower).value_or(lower);
    const qsizetype dot = path.lastIndexOf(u'.');
    if (dot < 0)
        return false;
    const QString extension = path.sliced(dot + 1);
    return extension == u"pdf" || videoExtensions().contains(extension);
}
