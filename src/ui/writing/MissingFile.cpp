/*
 * Decides which notice, a symbol and a text, stands in for a linked or embedded file that can't be
 * shown. A span is first checked for its kind and its place in the line, then its target is
 * resolved to a path, and the path is held against what the shared media services know of it. Each
 * text is a message, a full-width colon and a file name; problem() and file() cut it at the first
 * such colon, so a message must end in one and hold no other.
 */
#include "ui/writing/MissingFile.h"

#include "base/InterfaceText.h"
#include "base/Trim.h"
#include "core/markdown/FileExtensions.h"
#include "ui/media/FileSymbol.h"
#include "ui/media/LinkedFiles.h"
#include "ui/media/MediaFacts.h"
#include "ui/media/Pictures.h"
#include "ui/media/SeenFiles.h"

#include <QFileInfo>
#include <QHash>

using namespace Qt::StringLiterals;

namespace {

/// What follows a blank counts as the title of a link.
QString symbolOf(const QString &fileName)
{
    // Only the extension is passed on, behind a made-up name: "my plan.pdf" is asked for as
    // "a.pdf", so a blank in the name can't cut the extension off.
    const QString extension = QFileInfo(fileName).suffix();
    return extension.isEmpty() ? u"doc"_s : fileSymbol(u"a."_s + extension);
}

} // namespace

std::optional<MissingFile> MissingFile::behind(const InlineSpan &span, QStringView line, const QString &folder)
{
    using Kind = InlineSpan::Kind;
    const bool isEmbed = span.kind == Kind::Image, isPicture = isEmbed || span.kind == Kind::ImageText;
    // The trimmed line is as long as the span, so nothing else stands in it.
    const bool isAlone = isPicture && isCollectedMedia(*span.target) && Trim::blanks(line).size() == span.range.length;
    // An embed must have its line to itself. A link or an ImageText span goes on from anywhere in
    // a line, and other kinds get no notice.
    if (isEmbed ? !isAlone : !isPicture && span.kind != Kind::Link)
        return {};
    const auto file = LinkedFiles::shared().find(*span.target, isEmbed ? LinkedFiles::Kind::Embed : LinkedFiles::Kind::Link, folder);
    // An empty path ends the matter for a link, while an embed goes on and is reported by the name
    // in its target.
    if (!file || (file->path.isEmpty() && !isEmbed))
        return {};
    const auto missing = at(file->path, QFileInfo(*span.target).fileName());
    return !missing && isAlone && MediaFacts::shared().isUnreadable(file->path) ? unreadable(file->path) : missing;
}

std::optional<MissingFile> MissingFile::at(const QString &path, const QString &name)
{
    const QFileInfo file(path);
    if (!path.isEmpty() && !SeenFiles::shared().isMissing(path)) {
        // A refused file gets a notice only if it is collected media of which no picture is kept.
        const bool isHidden = SeenFiles::shared().isRefused(path) && isCollectedMedia(path) && Pictures::shared().kept(path, {}).isNull();
        return isHidden ? std::optional(MissingFile{symbolOf(file.fileName()), interfaceText(u"いまは読み込めません：") + file.fileName()}) : std::nullopt;
    }
    const QString shown = path.isEmpty() ? name : file.fileName();
    // A synchronised folder may hold a stand-in for a file that is still on its way.
    if (const auto standIn = path.isEmpty() ? std::nullopt : SeenFiles::shared().file(file.path() + u"/."_s + shown + u".icloud"_s); standIn && standIn->exists)
        return MissingFile{u"icloud.and.arrow.down"_s, interfaceText(u"iCloud から読み込み中：") + shown};
    static const QHash<QString, QString> problems{
        {u"photo"_s, u"画像が見つかりません："_s},
        {u"doc.richtext"_s, u"PDF が見つかりません："_s},
        {u"film"_s, u"動画が見つかりません："_s},
        {u"music.note"_s, u"オーディオが見つかりません："_s},
    };
    // A symbol that isn't in the table gets the general message and the plain document symbol.
    const QString symbol = symbolOf(shown);
    const auto problem = problems.constFind(symbol);
    return problem == problems.cend() ? MissingFile{u"doc"_s, interfaceText(u"ファイルが見つかりません：") + shown}
                                      : MissingFile{symbol, interfaceText(*problem) + shown};
}

MissingFile MissingFile::unreadable(const QString &path)
{
    const QString name = QFileInfo(path).fileName();
    return {symbolOf(name), interfaceText(u"表示できないファイルです：") + name};
}
