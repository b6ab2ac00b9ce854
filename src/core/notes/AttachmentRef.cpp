/*
 * Judges by spelling alone which files a note's text names. `find` goes through the mentions
 * twice: once to gather the keys of the named files, once to pick the reference that stands for
 * the note. The two passes have different rules, so a file can be among the names without being a
 * candidate for the first reference. The mentions hold positions, so they must come from the very
 * text that is passed with them.
 */
#include "core/notes/AttachmentRef.h"

#include "base/FileNames.h"
#include "core/markdown/Ahead.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/LinkPath.h"

#include <QSet>

using namespace Qt::StringLiterals;

namespace {

bool isWeb(QStringView target)
{
    return target.startsWith("http://"_L1) || target.startsWith("https://"_L1);
}

/// The ways to name a file that can stand for the note. Of each only the first counts, a web address included.
enum class Way { Image, Embed, Document, Pdf };

std::optional<Way> wayOf(const Mention &mention, QStringView text, Ahead<NextAnyOf> &labelEnd)
{
    const auto &[form, range, address] = mention;
    const QStringView target = text.sliced(address.location, address.length);
    if (form == Mention::Form::Embed)
        return Way::Embed;
    if (form == Mention::Form::Name)
        return target.endsWith(".pdf"_L1, Qt::CaseInsensitive) ? std::optional(Way::Pdf) : std::nullopt;
    if (form != Mention::Form::Path && form != Mention::Form::Enclosed)
        return {};
    // "[![](a.png)](b.pdf)" shows a picture, and leads to the document.
    const qsizetype bracket = address.location - (form == Mention::Form::Enclosed ? 2 : 1);
    // In "![a](b.png)" the mention starts at 1 and the address at 5, so the parenthesis is at 4
    // and the label must end at 3. An enclosed address has a "<" in between, hence the 2.
    if (range.location > 0 && text[range.location - 1] == u'!' && labelEnd.from(range.location) == bracket - 1)
        return Way::Image;
    static const QSet<QString> documents{u"pdf"_s, u"doc"_s, u"docx"_s, u"xls"_s, u"xlsx"_s, u"ppt"_s, u"pptx"_s, u"key"_s, u"numbers"_s,
                                         u"pages"_s, u"zip"_s, u"csv"_s, u"mov"_s, u"mp4"_s, u"m4a"_s, u"mp3"_s};
    // The closing parenthesis must follow the address directly. Otherwise `dot` becomes 0 and the
    // link is no document, just like a name that starts with its only dot.
    const bool isWhole = form == Mention::Form::Path && address.end() < text.size() && text[address.end()] == u')';
    const qsizetype dot = isWhole ? target.lastIndexOf(u'.') : 0;
    return dot > 0 && documents.contains(target.sliced(dot + 1).toString().toLower()) ? std::optional(Way::Document) : std::nullopt;
}

std::optional<AttachmentRef> firstOf(const QList<Mention> &mentions, QStringView text)
{
    Ahead labelEnd(NextAnyOf{text, u"]"});
    QSet<Way> known;
    for (const Mention &mention : mentions) {
        const auto way = wayOf(mention, text, labelEnd);
        if (!way || known.contains(*way))
            continue;
        // Noted before the test for the web, so a web address uses up its way: a web image, then
        // "![](b.png)", then "![[c.png]]" gives c.png.
        known.insert(*way);
        const QStringView target = text.sliced(mention.address.location, mention.address.length);
        using Kind = AttachmentRef::Kind;
        if (!isWeb(target))
            return AttachmentRef{*way == Way::Image ? Kind::Image : *way == Way::Document ? Kind::File : Kind::Embed, target.toString()};
    }
    return {};
}

/// The key of the file that a note names; empty for notes and addresses of the web.
QString fileKey(Mention::Form form, QStringView address)
{
    const bool isName = form == Mention::Form::Name || form == Mention::Form::Embed;
    // Wiki names are ruled out only by the two web prefixes, paths by any scheme.
    if (isName ? address.startsWith("http://"_L1) || address.startsWith("https://"_L1) : LinkPath::hasScheme(address))
        return {};
    const QStringView written = isName ? address : LinkPath::path(address);
    const QString path = LinkPath::decoded(written).value_or(written.toString());
    const QStringView name = QStringView(path).sliced(path.lastIndexOf(u'/') + 1);
    const QString ending = name.sliced(name.lastIndexOf(u'.') + 1).toString().toLower();
    // An embed always counts as a file, a wiki name only if it is collected media, a path if its
    // last part has a dot and no Markdown ending. "a/b%20c.PNG" gives "b c.png", "a/x.md" nothing.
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
        // Keys are compared, so "A.png" and "a.png" give one name, at the place of the first.
        if (key.isEmpty() || known.contains(key))
            continue;
        known.insert(key);
        found.names.append(key);
    }
    found.first = firstOf(mentions, text);
    return found;
}
