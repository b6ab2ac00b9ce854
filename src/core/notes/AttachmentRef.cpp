#include "core/notes/AttachmentRef.h"

#include "base/FileNames.h"
#include "base/Pattern.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/UnitPair.h"

#include <QSet>

using namespace Qt::StringLiterals;

namespace {

const Pattern &imageLink()
{
    static const Pattern pattern(uR"(!\[[^\]\n]*\]\(<?((?<=<)[^<>\n]+|(?:\([^()\s]*\)|[^)\s])+))");
    return pattern;
}

const Pattern &embed()
{
    static const Pattern pattern(uR"(!\[\[([^\]\|\n]+))");
    return pattern;
}

/// Also of a label that ends with a bracket or a picture.
const Pattern &fileLink()
{
    static const Pattern pattern(
        uR"((?:(?<!!)\[[^\]\n]*|[\])])\]\(([^)\s]+\.(?:pdf|docx?|xlsx?|pptx?|key|numbers|pages|zip|csv|mov|mp4|m4a|mp3))\))",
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

/// The key of the file that a note names; empty for notes and addresses of the web.
QString fileKey(Mention::Form form, QStringView address)
{
    const bool isName = form == Mention::Form::Name || form == Mention::Form::Embed;
    if (isName ? address.startsWith("http://"_L1) || address.startsWith("https://"_L1) : LinkPath::hasScheme(address))
        return {};
    const QStringView written = isName ? address : LinkPath::path(address);
    const QString path = LinkPath::decoded(written).value_or(written.toString());
    const QStringView name = QStringView(path).sliced(path.lastIndexOf(u'/') + 1);
    const QString ending = name.sliced(name.lastIndexOf(u'.') + 1).toString().toLower();
    const bool isFile = form == Mention::Form::Embed || (form == Mention::Form::Name ? isCollectedMedia(name) : name.contains(u'.') && !markdownExtensions().contains(ending));
    return isFile ? FileNames::key(name) : QString();
}

} // namespace

AttachmentRef::Found AttachmentRef::find(QStringView text, const QList<Mention> &mentions)
{
    Found found;
    QSet<QString> known;
    for (const Mention &mention : mentions) {
        const QString key = fileKey(mention.form, text.sliced(mention.address.location, mention.address.length));
        if (key.isEmpty() || known.contains(key))
            continue;
        known.insert(key);
        found.names.append(key);
    }
    qsizetype start = text.size();
    const auto look = [&](const Pattern &pattern, Kind kind) {
        // Of each kind only the first counts, a web address included; what stands earlier in the text wins.
        const auto match = pattern.firstMatch(text);
        if (match && !isWeb(match->text(1)) && match->range().location < start) {
            start = match->range().location;
            found.first = AttachmentRef{kind, match->text(1).toString()};
        }
    };
    const bool hasImage = UnitPair::hasImage(text);
    const bool hasLink = UnitPair::hasLink(text);
    const bool hasWikiLink = UnitPair::hasWikiLink(text);
    if (hasImage && hasLink)
        look(imageLink(), Kind::Image);
    if (hasImage && hasWikiLink)
        look(embed(), Kind::Embed);
    if (hasLink)
        look(fileLink(), Kind::File);
    // Most notes link to others, but few to PDFs.
    const auto isPdf = [text](const Mention &mention) {
        return text.sliced(mention.address.location, mention.address.length).endsWith(".pdf"_L1, Qt::CaseInsensitive);
    };
    if (hasWikiLink && std::ranges::any_of(mentions, isPdf))
        look(pdfLink(), Kind::Embed);
    return found;
}
