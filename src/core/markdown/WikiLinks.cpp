#include "core/markdown/WikiLinks.h"

#include "base/Characters.h"
#include "base/FileNames.h"
#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/InlineScanners.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/UnitPair.h"

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype contextLength = 200;

bool isImage(const Pattern::Match &link) { return !link.text(1).isEmpty(); }

QStringView lastPart(QStringView path) { return path.sliced(path.lastIndexOf(u'/') + 1); }

} // namespace

const ScannedPattern &WikiLinks::regex()
{
    // (?<!!)\[\[(?!#?[\]|\n])([^\]\|#\n]*)(#[^\]\|\n]*)?(?:\|([^\]\n]*))?\]\](?!\((?:#[^)\s]*|[^)\s]*/[^)\s]*)\))
    static const ScannedPattern pattern(InlineScanners::wikiLinks);
    return pattern;
}

WikiLinks::Parts WikiLinks::parts(const QString &link)
{
    const qsizetype mark = link.indexOf(u'#');
    return mark < 0 ? Parts{link, {}} : Parts{link.first(mark), link.sliced(mark + 1).trimmed()};
}

QString WikiLinks::name(QStringView target)
{
    QStringView name = lastPart(Trim::blanks(target));
    if (name.endsWith(".md"_L1, Qt::CaseInsensitive))
        name.chop(3);
    return name.toString();
}

QString WikiLinks::key(QStringView target) { return FileNames::key(name(target)); }

QSet<QString> WikiLinks::linkKeys(const QList<Mention> &mentions, QStringView text)
{
    QSet<QString> keys;
    for (const Mention &mention : mentions) {
        const QStringView address = text.sliced(mention.address.location, mention.address.length);
        if (mention.form == Mention::Form::Name || mention.form == Mention::Form::Embed) {
            if (!isCollectedMedia(address))
                keys.insert(key(address.first(address.indexOf(u'#') < 0 ? address.size() : address.indexOf(u'#'))));
        } else if (!LinkPath::hasScheme(address)) {
            // A note may be named without its ending.
            const QString path = LinkPath::decoded(LinkPath::path(address)).value_or(QString());
            const QStringView name = lastPart(path);
            const qsizetype dot = name.lastIndexOf(u'.');
            if (dot <= 0 || markdownExtensions().contains(name.sliced(dot + 1).toString().toLower()))
                keys.insert(key(dot <= 0 ? name : name.first(dot)));
        }
    }
    keys.remove({});
    return keys;
}

bool WikiLinks::canMean(QStringView name)
{
    return std::ranges::none_of(name, [](QChar unit) { return u"#|]"_s.contains(unit); });
}

std::optional<QString> WikiLinks::linkingLine(QStringView text, const QString &key, const QString &fileName)
{
    std::optional<TextRange> found;
    regex().forEach(text, [&](const Pattern::Match &link) {
        if (WikiLinks::key(link.text(1)) == key)
            found = link.range();
        return !found;
    });
    if (!found && UnitPair::hasLink(text)) {
        MarkdownRegex::link().forEach(text, [&](const Pattern::Match &link) {
            const QString target = LinkPath::decoded(link.text(3)).value_or(link.text(3).toString());
            if (!isImage(link) && FileNames::key(lastPart(target)) == fileName)
                found = link.range();
            return !found;
        });
    }
    if (!found)
        return {};
    const TextRange line = Lines::lineRange(text, *found);
    return Characters::prefix(Trim::blanksAndNewlines(text.sliced(line.location, line.length)), contextLength).toString();
}
