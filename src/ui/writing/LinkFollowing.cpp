/*
 * Takes a link to its goal: a place in this note, another note, a file, a tag or an address.
 * follow() chooses by the kind of span, openTarget() by the look of the target. Places in the note
 * are jumped to directly, while the rest is passed on through the callbacks in the surroundings.
 * Files are looked up through whenFound(), which answers later and drops the answer if the surface
 * is no longer visible.
 */
#include "ui/writing/LinkFollowing.h"

#include "base/AskDrive.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/MarkdownText.h"
#include "core/notes/EmbeddedFile.h"
#include "core/notes/LinkedFile.h"
#include "core/session/NoteOutline.h"
#include "ui/media/LinkedFiles.h"
#include "ui/text/TextSurface.h"

#include <QFileInfo>
#include <QUrl>

using namespace Qt::StringLiterals;
using File = LinkedFiles::File;

namespace {

bool isNote(const QString &file) { return markdownExtensions().contains(QFileInfo(file).suffix().toLower()); }

template <typename... Arguments, typename... Given>
void request(const std::function<void(Arguments...)> &asked, const Given &...arguments)
{
    // A callback may be unset, and calling an empty std::function throws.
    if (asked)
        asked(arguments...);
}

void goTo(EditorHost &host, std::optional<qsizetype> place)
{
    if (place)
        host.jumpTo(*place);
}

void goToHeading(EditorHost &host, QStringView name)
{
    // The jump goes to the end of the heading. A name that isn't in the outline gets a message
    // instead.
    if (const auto heading = MarkdownText::headingNamed(name, MarkdownText::outline(host.surface().text())))
        goTo(host, heading->range.end());
    else
        request(host.surroundings().requests->tell, NoteOutline::missing(name));
}

/// What stands behind the "#".
QString headingIn(const QString &target)
{
    const qsizetype mark = target.indexOf(u'#');
    // "plan.md#Part" gives "Part". Without a "#", or if the rest can't be decoded, the name is
    // empty.
    return mark < 0 ? QString() : LinkPath::decoded(QStringView(target).sliced(mark + 1)).value_or(QString());
}

/// A slow drive takes its time to say what `find` asks. Whoever has gone on to another note by then stays there.
void whenFound(EditorHost &host, const std::function<std::optional<QString>()> &find, const std::function<void(const File &)> &then)
{
    // `look` holds nothing but `find`, and the lambdas passed as `find` copy the target and
    // folder, so the search doesn't depend on the editor.
    const auto look = [find] {
        const QString path = find().value_or(QString());
        return File{path, !path.isEmpty() && QFileInfo::exists(path)};
    };
    TextSurface &surface = host.surface();
    askDrive(look, &surface, [&surface, then](const File &file) {
        if (surface.isVisible())
            then(file);
    }).isThere();
}

void openWikiLink(EditorHost &host, const QString &target)
{
    const NoteSurroundings &note = host.surroundings();
    if (target.startsWith(u'#'))
        return goToHeading(host, target.sliced(1));
    // No extension, "txt" or a Markdown one means a note, which needs no search here. "photo.png"
    // is searched for as a file, and treated as a note's name if there is none.
    const QString extension = QFileInfo(target).suffix().toLower();
    if (extension.isEmpty() || extension == u"txt" || markdownExtensions().contains(extension))
        return request(note.requests->openWikiLink, target);
    const auto find = [target, folder = note.folder] { return EmbeddedFile::find(target, folder); };
    // The requests are captured by reference, so they must outlive the search.
    whenFound(host, find, [target, &requests = *note.requests](const File &file) {
        if (file.exists)
            request(requests.previewFile, file.path);
        else
            request(requests.openWikiLink, target);
    });
}

void openFile(EditorHost &host, const QString &target)
{
    const NoteSurroundings &note = host.surroundings();
    const auto find = [target, folder = note.folder] { return LinkedFile::find(target, folder); };
    whenFound(host, find, [target, &requests = *note.requests](const File &file) {
        // The test for a note comes before that for existence, so even a missing note goes to
        // openNote. Another missing file goes to openAddress as a local URL, and an empty path
        // leads nowhere.
        if (isNote(file.path))
            request(requests.openNote, file.path, headingIn(target));
        else if (file.exists)
            request(requests.previewFile, file.path);
        else if (!file.path.isEmpty())
            request(requests.openAddress, QUrl::fromLocalFile(file.path));
    });
}

} // namespace

void LinkFollowing::openTarget(EditorHost &host, const QString &target)
{
    const NoteSurroundings &note = host.surroundings();
    // The scheme is tested first, so a "#" within a full address stays part of it. A target that
    // begins with "#" means this note.
    if (LinkPath::hasScheme(target))
        request(note.requests->openAddress, QUrl(target));
    else if (target.startsWith(u'#'))
        goToHeading(host, headingIn(target));
    else
        openFile(host, target);
}

std::optional<InlineSpan> LinkFollowing::linkBeside(const EditorHost &host, QPointF point)
{
    // The exact point comes first, then 2 pixels to either side, so a click just off the edge of a
    // link still finds it.
    for (const qreal aside : {0.0, 2.0, -2.0}) {
        if (const auto span = host.linkUnder(point + QPointF(aside, 0)))
            return span;
    }
    return {};
}

void LinkFollowing::follow(EditorHost &host, const InlineSpan &span)
{
    const QString target = span.target.value_or(QString());
    if (target.isEmpty())
        return;
    switch (span.kind) {
    case InlineSpan::Kind::WikiLink:
        return openWikiLink(host, target);
    case InlineSpan::Kind::Tag:
        return request(host.surroundings().requests->showTag, target);
    case InlineSpan::Kind::Footnote:
        // A footnote without a definition gives no place, and goTo() then does nothing.
        return goTo(host, host.structure().footnoteDefinitionEnd(target));
    default:
        return openTarget(host, target);
    }
}

void LinkFollowing::goToReference(EditorHost &host, const QString &footnote)
{
    goTo(host, host.structure().footnoteReferenceEnd(footnote));
}
