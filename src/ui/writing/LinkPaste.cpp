/*
 * Makes Markdown of what the clipboard holds, for the place of the selection. pasted() sorts it: a
 * lone web address goes to address(), which follows the chosen paste style, and HTML goes to
 * richText(). All of them answer alike: no value means that nothing special is made of it here, an
 * empty string that the edit is done already or comes later, and other text is what to put in.
 * Page titles that aren't known yet are asked of m_titles once the address or card stands in the
 * text.
 */
#include "ui/writing/LinkPaste.h"

#include "base/AppSettings.h"
#include "base/LocalFile.h"
#include "core/interchange/RichTextPaste.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/InlineFormatting.h"
#include "core/markdown/InlineMarks.h"
#include "core/markdown/Letters.h"
#include "core/markdown/LinkEditing.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/TitleLine.h"
#include "core/markdown/WebAddress.h"
#include "ui/media/LinkPreviews.h"
#include "ui/text/TextSurface.h"
#include "ui/writing/BlockInsertion.h"
#include "ui/writing/FilePaste.h"

#include <QFileInfo>
#include <QMimeData>
#include <QUrl>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool hasFiles(const QMimeData &data) { return std::ranges::any_of(data.urls(), [](const QUrl &url) { return localFile(url).has_value(); }); }

} // namespace

LinkPaste::LinkPaste(EditorHost &host, FilePaste &files)
    : m_host(host)
    , m_files(files)
    , m_titles(host)
{
}

/// Some programs offer what was copied as a page only.
bool LinkPaste::canPaste(const QMimeData &data) const { return data.hasHtml() && !hasFiles(data); }

std::optional<QString> LinkPaste::pasted(const QMimeData &data, bool asPlainText)
{
    const TextRange selection = m_host.surface().selectedRange();
    const StructureLine &line = m_host.lineAt(selection.location);
    // Checked before the address, so an address pasted into a code block doesn't become a link.
    if (asPlainText || hasFiles(data) || line.codeBlock)
        return {};
    const QString text = data.text().trimmed();
    // Comes before the HTML, so that an address which is offered as a page too is still taken as
    // an address.
    if (WebAddress::isWeb(text))
        return address(text);
    // A title takes the words of a line as they are; below them, a page keeps its styles.
    const bool isLine = data.hasText() && !text.contains(u'\n');
    // The text was trimmed above, so "Word" with a line break behind it still counts as one line.
    if (!data.hasHtml() || (isLine && isTitle(line)))
        return {};
    // So does a link, and code. Bold text takes all styles but its own.
    const QList<InlineSpan> around = isLine ? InlineMarks::around(selection.location, m_host.surface().text(), m_host.hasTitleLine()) : QList<InlineSpan>();
    // An empty list passes, so text of several lines and text without markup around it go on. A
    // single span that is no style is enough to stop.
    if (!std::ranges::all_of(around, LetterRules::isStyle, &InlineSpan::kind))
        return {};
    const auto markdown = richText(data);
    return markdown && !around.isEmpty() ? InlineFormatting::withoutStyles(around, *markdown) : markdown;
}

std::optional<QString> LinkPaste::richText(const QMimeData &data)
{
    Clipping clipping{data.data(u"text/html"_s), data.hasText() ? data.text() : QString()};
    const auto &attachments = m_host.surroundings().sources->attachments;
    const RichTextPaste::Pictures pictures = RichTextPaste::pictures(clipping.html);
    // With nowhere to keep pictures, or none to keep, the Markdown is ready at once. Otherwise the
    // work goes to m_files and this method returns before the text is there.
    if (!attachments || pictures == RichTextPaste::Pictures::None)
        return RichTextPaste::markdown(clipping);
    if (pictures == RichTextPaste::Pictures::Beside)
        clipping.rtf = data.data(u"text/rtf"_s);
    // Holds its own copies of the clipping and of the place for attachments, since `data` belongs
    // to the caller and may be gone when this runs.
    const auto work = [clipping, place = attachments()] {
        FilePaste::Brought brought;
        // Gives the path to write for a picture, relative to the note's folder, or nothing. A
        // picture whose extension isn't in imageExtensions() is left out without a word; a failed
        // import also leaves its error in `brought`, where a later one replaces it.
        const auto keep = [&](const ImportedFile &picture) -> std::optional<QString> {
            if (!imageExtensions().contains(picture.extension()))
                return {};
            const auto [files, error] = place.store.importImage(picture.data, picture.extension());
            if (!error)
                return LinkPath::relative(QFileInfo(place.note).path(), files.first().path);
            brought.files.error = error;
            return {};
        };
        brought.text = RichTextPaste::markdown(clipping, keep).value_or(clipping.plainText);
        return brought;
    };
    // The same text without its pictures, with the same way out to the plain text if no Markdown
    // comes of it.
    const auto words = [clipping] { return RichTextPaste::markdown(clipping).value_or(clipping.plainText).toUtf8(); };
    m_files.importSafely(work, u"md"_s, words);
    return QString();
}

// Without a title line, or where none is found, no line counts as the title.
bool LinkPaste::isTitle(const StructureLine &line) const
{
    const QString &text = m_host.surface().text();
    const auto title = m_host.hasTitleLine() ? TitleLine::locate(text, TitleLine::frontMatterEnd(text)) : std::nullopt;
    return title && title->line.location == line.start;
}

/// Nothing where it is to stand as it is.
std::optional<QString> LinkPaste::address(const QString &address)
{
    const TextSurface &surface = m_host.surface();
    const TextRange selection = surface.selectedRange();
    const auto around = WebLinks::around(selection, surface.text(), m_host.structure());
    // Words selected in a link with a label keep that label and get the new address: the whole
    // link is replaced, and the caret goes behind it. If no link can be made of the two, the
    // checks below decide.
    if (around && around->form == WebLink::Form::Text && !selection.isEmpty()) {
        const QString link = surface.store().view(around->range).toString();
        if (const auto other = LinkEditing::linkMarkdown(around->label, address, link)) {
            m_host.apply({TextReplacement{around->range, *other}, {around->range.location + other->size(), 0}});
            return QString();
        }
    }
    // Both edges lie outside: with a link from 10 to 30, a caret at 10 or 30 is beside it, one at
    // 11 is in it. Behind an opening parenthesis the address is left alone too, as it may be a
    // link's target.
    const bool isInLink = around && around->range.location < selection.location && selection.end() < around->range.end();
    if (isInLink || QStringView(surface.text()).first(selection.location).endsWith(u'('))
        return {};
    if (!selection.isEmpty())
        return linkedSelection(address);
    // Right behind another address or a Latin word, it would be read as a part of that.
    const bool followsAddress = around && around->form == WebLink::Form::Address && around->range.end() == selection.location;
    // A blank stands in for the missing letter at the text's start. Behind "see" a gap is needed;
    // behind "見" it isn't, since that lies above 0x80.
    const QChar before = selection.location > 0 ? surface.text()[selection.location - 1] : u' ';
    const bool needsGap = followsAddress || (before.unicode() < 0x80 && before.isLetterOrNumber());
    const QString gap = needsGap ? u" "_s : QString();

    const auto preview = LinkPreviews::shared().preview(address);
    const QString title = preview ? WebLinks::label(preview->title) : QString();
    switch (AppSettings::pasteStyle.value()) {
    case LinkPasteStyle::Title:
        // A title that is known already gives the finished link. Otherwise the bare address goes
        // in now, and its title follows.
        if (!title.isEmpty())
            return gap + WebLinks::written(WebLink::Form::Text, title, address).value_or(address);
        titleLater(address);
        return gap + address;
    case LinkPasteStyle::Card:
        return insertCard(address);
    case LinkPasteStyle::Address:
        break;
    }
    // Without a gap the address would go in just as it was copied, so there is nothing to change.
    return needsGap ? std::optional(gap + address) : std::nullopt;
}

/// The address becomes that of the selected words.
std::optional<QString> LinkPaste::linkedSelection(const QString &address)
{
    // piece() leaves out the blanks at both ends, so they stay in the text outside the link.
    // Blanks alone, or words over several lines, can't be a label, and the paste goes on without a
    // link.
    const auto [range, words] = m_host.piece(m_host.surface().selectedRange());
    const auto link = words.isEmpty() || words.contains(u'\n') ? std::nullopt : WebLinks::written(WebLink::Form::Text, WebLinks::labelOf(words), address);
    if (!link)
        return {};
    m_host.replacePiece(range, *link);
    return QString();
}

/// The address is put in as any text; then its place is known.
void LinkPaste::titleLater(const QString &address)
{
    // Taken before the address is put in. The queued call runs after that and searches from here,
    // which passes over a gap before the address. If the address isn't found, no title is asked
    // for. The call is bound to m_titles and is dropped if that is destroyed first.
    const qsizetype place = m_host.surface().selectedRange().location;
    QMetaObject::invokeMethod(&m_titles, [this, address, place] {
        const qsizetype start = m_host.surface().text().indexOf(address, place);
        if (start >= 0)
            m_titles.ask({start, address.size()}, {WebLink::Form::Text, {}, address, {}});
    }, Qt::QueuedConnection);
}

QString LinkPaste::insertCard(const QString &address)
{
    // The host serves as the card's label until the title is known.
    const QString card = WebLinks::written(WebLink::Form::Card, WebLinks::host(address), address).value_or(address);
    EditResult inserted;
    m_host.putIn([&] {
        inserted = insertedBlock(m_host, m_host.surface().selectedRange(), card);
        m_host.apply(inserted);
    });
    // The edit may hold more than the card. If it starts at 40 and the card is found at 2 in its
    // text, the card stands at 42.
    m_titles.ask({inserted.edit->range.location + inserted.edit->text.indexOf(card), card.size()}, {WebLink::Form::Card, {}, address, {}});
    return {};
}
