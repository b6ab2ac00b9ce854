/*
 * Reduces links and note names to keys that can be compared, and finds the line in which a text
 * links to a given key. keyOf does this for each form of mention and answers an empty key for what
 * leads to no note. linkKeys drops that empty key, and linkingLine compares with it unfiltered, so
 * its callers must pass a key that isn't empty.
 */
#include "core/markdown/WikiLinks.h"

#include "base/Characters.h"
#include "base/FileNames.h"
#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/InlineScanners.h"
#include "core/markdown/LinkPath.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype contextLength = 200;

QStringView lastPart(QStringView path) { return path.sliced(path.lastIndexOf(u'/') + 1); }

/// Of the note that a mention may lead to; empty when it leads to something else.
QString keyOf(const Mention &mention, QStringView text)
{
    const QStringView address = text.sliced(mention.address.location, mention.address.length);
    if (mention.form == Mention::Form::Name || mention.form == Mention::Form::Embed)
        return isCollectedMedia(address) ? QString() : WikiLinks::key(address.first(address.indexOf(u'#') < 0 ? address.size() : address.indexOf(u'#')));
    if (LinkPath::hasScheme(address))
        return {};
    // A note may be named without its ending.
    const QString path = LinkPath::decoded(LinkPath::path(address)).value_or(QString());
    const QStringView name = lastPart(path);
    const qsizetype dot = name.lastIndexOf(u'.');
    // "work/Plan.md" and "work/Plan" both give "Plan", while "photo.png" leads to no note. A dot
    // at the very start begins no ending.
    if (dot > 0 && !markdownExtensions().contains(name.sliced(dot + 1).toString().toLower()))
        return {};
    return WikiLinks::key(dot <= 0 ? name : name.first(dot));
}

} // namespace

const ScannedPattern &WikiLinks::regex()
{
    // (?<!!)\[\[(?!#?[\]|\n])([^\]\|#\n]*)(#[^\]\|\n]*)?(?:\|([^\]\n]*))?\]\](?!\((?:#[^)\s]*|[^)\s]*/[^)\s]*)\))
    static const ScannedPattern pattern(InlineScanners::wikiLinks);
    return pattern;
}

WikiLinks::Parts WikiLinks::parts(const QString &link)
{
    // The first "#" divides: "Plan#Goals#Week" has the target "Plan" and the heading "Goals#Week".
    const qsizetype mark = link.indexOf(u'#');
    return mark < 0 ? Parts{link, {}} : Parts{link.first(mark), link.sliced(mark + 1).trimmed()};
}

QString WikiLinks::name(QStringView target)
{
    // Blanks go first, or the ending in "Plan.md " would not be recognized.
    QStringView name = lastPart(Trim::blanks(target));
    if (name.endsWith(".md"_L1, Qt::CaseInsensitive))
        name.chop(3);
    return name.toString();
}

QString WikiLinks::key(QStringView target) { return FileNames::key(name(target)); }

QSet<QString> WikiLinks::linkKeys(const QList<Mention> &mentions, QStringView text)
{
    QSet<QString> keys;
    for (const Mention &mention : mentions)
        keys.insert(keyOf(mention, text));
    keys.remove({});
    return keys;
}

bool WikiLinks::canMean(QStringView name)
{
    // Each of these would end the target within the brackets.
    return std::ranges::none_of(name, [](QChar unit) { return u"#|]"_s.contains(unit); });
}

std::optional<WikiLinks::LinkingLine> WikiLinks::linkingLine(QStringView text, const QString &key)
{
    const QList<Mention> mentions = Mentions::outsideCode(text);
    const auto link = std::ranges::find_if(mentions, [&](const Mention &mention) { return keyOf(mention, text) == key; });
    if (link == mentions.end())
        return {};
    const TextRange line = Lines::lineRange(text, link->range);
    QStringView words = Trim::blanksAndNewlines(text.sliced(line.location, line.length));
    // The words are a view into the text, so the distance between the two beginnings is an offset.
    const qsizetype place = link->range.location - (words.begin() - text.begin());
    // A link that ends behind the first 200 units moves the window. One at 350 with a length of 20
    // makes it start at 250, or at the start of the character there, with about 100 units before
    // the link.
    if (place + link->range.length > contextLength)
        words = words.sliced(Characters::range(words, std::max<qsizetype>(0, place - contextLength / 2)).location);
    words = Characters::prefix(words, contextLength);
    const TextRange shown{words.begin() - text.begin(), words.size()};
    // A link longer than the window is cut to the part that shows, then counted from the window's
    // start.
    return LinkingLine{words.toString(), link->range.intersection(shown).shifted(-shown.location)};
}
