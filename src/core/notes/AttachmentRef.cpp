#include "core/notes/AttachmentRef.h"

#include "base/Pattern.h"

#include <QStringDecoder>
#include <QUrl>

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

/// Which patterns can match at all: most notes need none of them.
struct Signs {
    bool image;
    bool embed;
    bool link;
    bool wikiPdf;

    explicit Signs(QStringView text)
        : image(text.contains("!["_L1))
        , embed(image && text.contains("![["_L1))
        , link(text.contains("]("_L1))
        , wikiPdf(text.contains("[["_L1) && text.contains(".pdf"_L1, Qt::CaseInsensitive))
    {
    }
};

/// The name that a target ends with, decoded.
QString fileName(QStringView target)
{
    target = target.first(target.indexOf(u'|') < 0 ? target.size() : target.indexOf(u'|'));
    const QByteArray bytes = QByteArray::fromPercentEncoding(target.toUtf8());
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString decoded = decoder(bytes);
    const QString path = decoder.hasError() ? target.toString() : decoded;
    return path.sliced(path.lastIndexOf(u'/') + 1).toLower();
}

} // namespace

std::optional<AttachmentRef> AttachmentRef::first(QStringView text)
{
    const Signs signs(text);
    std::optional<AttachmentRef> found;
    qsizetype start = text.size();
    // Of each kind only the first counts, a web address included; what stands earlier in the text wins.
    const auto consider = [&](bool possible, const Pattern &pattern, Kind kind) {
        const auto match = possible ? pattern.firstMatch(text) : std::nullopt;
        if (!match || match->range().location >= start || isWeb(match->text(1)))
            return;
        start = match->range().location;
        found = AttachmentRef{kind, match->text(1).toString()};
    };
    consider(signs.image && signs.link, imageLink(), Kind::Image);
    consider(signs.embed, embed(), Kind::Embed);
    consider(signs.link, fileLink(), Kind::File);
    consider(signs.wikiPdf, pdfLink(), Kind::Embed);
    return found;
}

QStringList AttachmentRef::names(QStringView text)
{
    const Signs signs(text);
    QStringList names;
    const auto collect = [&](bool possible, const Pattern &pattern) {
        if (!possible)
            return;
        pattern.forEach(text, [&names](const Pattern::Match &match) {
            const QString name = isWeb(match.text(1)) ? QString() : fileName(match.text(1));
            if (!name.isEmpty() && !names.contains(name))
                names.append(name);
            return true;
        });
    };
    collect(signs.image && signs.link, imageLink());
    collect(signs.embed, embed());
    collect(signs.link, fileLink());
    collect(signs.wikiPdf, pdfLink());
    return names;
}
