#include "core/notes/AttachmentRef.h"

#include "base/FileNames.h"
#include "base/Pattern.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/UnitPair.h"

#include <utility>

using namespace Qt::StringLiterals;

namespace {

const Pattern &imageLink()
{
    static const Pattern pattern(uR"(!\[[^\]\n]*\]\(((?:\([^()\s]*\)|[^)\s])+))");
    return pattern;
}

const Pattern &embed()
{
    static const Pattern pattern(uR"(!\[\[([^\]\|\n]+))");
    return pattern;
}

const Pattern &fileLink()
{
    static const Pattern pattern(
        uR"((?<!!)\[[^\]\n]*\]\(([^)\s]+\.(?:pdf|docx?|xlsx?|pptx?|key|numbers|pages|zip|csv|mov|mp4|m4a|mp3))\))",
        Pattern::CaseInsensitive);
    return pattern;
}

const Pattern &pdfLink()
{
    static const Pattern pattern(uR"((?<!!)\[\[([^\]\|\n]+\.pdf)(?:\|[^\]\n]*)?\]\])", Pattern::CaseInsensitive);
    return pattern;
}

bool isWeb(QStringView target)
{
    return target.startsWith("http://"_L1) || target.startsWith("https://"_L1);
}

/// The key of the file name that a target ends with.
QString fileName(QStringView target)
{
    target = target.first(target.indexOf(u'|') < 0 ? target.size() : target.indexOf(u'|'));
    const QString path = LinkPath::decoded(target).value_or(target.toString());
    return FileNames::key(QStringView(path).sliced(path.lastIndexOf(u'/') + 1));
}

} // namespace

AttachmentRef::Found AttachmentRef::find(QStringView text)
{
    Found found;
    qsizetype start = text.size();
    const auto collect = [&](const Pattern &pattern, Kind kind) {
        bool isFirst = true;
        pattern.forEach(text, [&](const Pattern::Match &match) {
            const QStringView target = match.text(1);
            // Of each kind only the first counts, a web address included; what stands earlier in the text wins.
            if (std::exchange(isFirst, false) && !isWeb(target) && match.range().location < start) {
                start = match.range().location;
                found.first = AttachmentRef{kind, target.toString()};
            }
            const QString name = isWeb(target) ? QString() : fileName(target);
            if (!name.isEmpty() && !found.names.contains(name))
                found.names.append(name);
            return true;
        });
    };
    const bool hasImage = UnitPair::hasImage(text);
    const bool hasLink = UnitPair::hasLink(text);
    const bool hasWikiLink = UnitPair::hasWikiLink(text);
    if (hasImage && hasLink)
        collect(imageLink(), Kind::Image);
    if (hasImage && hasWikiLink)
        collect(embed(), Kind::Embed);
    if (hasLink)
        collect(fileLink(), Kind::File);
    if (hasWikiLink)
        collect(pdfLink(), Kind::Embed);
    return found;
}
