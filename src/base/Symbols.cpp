#include "base/Symbols.h"

#include <algorithm>

namespace {

struct Symbol {
    QStringView name;
    char16_t glyph;
};

/// In the order of their names; beside each the font's own name for the glyph.
constexpr Symbol symbols[] = {
    {u"arrow.down.to.line", u'\xF4F3'}, // table-row-plus-after
    {u"arrow.left.to.line", u'\xF4ED'}, // table-column-plus-before
    {u"arrow.right.to.line", u'\xF4EC'}, // table-column-plus-after
    {u"arrow.up.forward.square", u'\xF3CC'}, // open-in-new
    {u"arrow.up.to.line", u'\xF4F4'}, // table-row-plus-before
    {u"bold", u'\xF264'}, // format-bold
    {u"checkmark", u'\xF12C'}, // check
    {u"checkmark.square", u'\xF135'}, // checkbox-marked-outline
    {u"chevron.down", u'\xF140'}, // chevron-down
    {u"chevron.left", u'\xF141'}, // chevron-left
    {u"chevron.left.forwardslash.chevron.right", u'\xF174'}, // code-tags
    {u"chevron.right", u'\xF142'}, // chevron-right
    {u"chevron.up", u'\xF143'}, // chevron-up
    {u"circle.dashed", u'\xF489'}, // selection
    {u"doc", u'\xF224'}, // file-outline
    {u"doc.on.doc", u'\xF18F'}, // content-copy
    {u"doc.richtext", u'\xF226'}, // file-pdf-box
    {u"doc.text", u'\xF219'}, // file-document
    {u"ellipsis", u'\xF1D8'}, // dots-horizontal
    {u"exclamationmark.bubble", u'\xF17E'}, // comment-alert-outline
    {u"exclamationmark.triangle", u'\xF02A'}, // alert-outline
    {u"exclamationmark.triangle.fill", u'\xF026'}, // alert
    {u"film", u'\xF230'}, // filmstrip
    {u"folder", u'\xF256'}, // folder-outline
    {u"folder.badge.plus", u'\xF257'}, // folder-plus
    {u"gearshape", u'\xF493'}, // settings
    {u"highlighter", u'\xF652'}, // marker
    {u"icloud", u'\xF163'}, // cloud-outline
    {u"icloud.and.arrow.down", u'\xF162'}, // cloud-download
    {u"info.circle", u'\xF2FD'}, // information-outline
    {u"italic", u'\xF277'}, // format-italic
    {u"lightbulb", u'\xF336'}, // lightbulb-outline
    {u"link", u'\xF339'}, // link-variant
    {u"list.bullet", u'\xF279'}, // format-list-bulleted
    {u"list.bullet.indent", u'\xF645'}, // file-tree
    {u"list.number", u'\xF27B'}, // format-list-numbers
    {u"magnifyingglass", u'\xF349'}, // magnify
    {u"minus", u'\xF374'}, // minus
    {u"music.note", u'\xF387'}, // music-note
    {u"number", u'\xF423'}, // pound
    {u"paperclip", u'\xF3E2'}, // paperclip
    {u"paperplane", u'\xF48A'}, // send
    {u"pause.fill", u'\xF3E4'}, // pause
    {u"photo", u'\xF2E9'}, // image
    {u"play.fill", u'\xF40A'}, // play
    {u"square.and.arrow.up", u'\xF497'}, // share-variant
    {u"square.and.pencil", u'\xF3ED'}, // pencil-box-outline
    {u"square.grid.2x2", u'\xF570'}, // view-grid
    {u"strikethrough", u'\xF281'}, // format-strikethrough-variant
    {u"tablecells", u'\xF4EB'}, // table
    {u"text.aligncenter", u'\xF260'}, // format-align-center
    {u"text.alignleft", u'\xF262'}, // format-align-left
    {u"text.alignright", u'\xF263'}, // format-align-right
    {u"text.quote", u'\xF27E'}, // format-quote
    {u"textformat", u'\xF284'}, // format-text
    {u"textformat.size", u'\xF27F'}, // format-size
    {u"textformat.superscript", u'\xF283'}, // format-superscript
    {u"trash", u'\xF1C0'}, // delete
    {u"vantu.sidebar.allnotes", u'\xF39E'}, // note-text
    {u"vantu.sidebar.archive", u'\xF03C'}, // archive
    {u"vantu.sidebar.files", u'\xF3E2'}, // paperclip
    {u"vantu.sidebar.folder", u'\xF24B'}, // folder
    {u"vantu.sidebar.pinned", u'\xF403'}, // pin
    {u"vantu.sidebar.tag", u'\xF423'}, // pound
    {u"vantu.sidebar.tasks", u'\xF134'}, // checkbox-marked-circle-outline
    {u"vantu.sidebar.templates", u'\xF14E'}, // clipboard-text
    {u"vantu.sidebar.trash", u'\xF1C0'}, // delete
    {u"vantu.sidebar.unfiled", u'\xF2FB'}, // inbox
    {u"xmark.circle.fill", u'\xF159'}, // close-circle
};
static_assert(std::ranges::is_sorted(symbols, {}, [](const Symbol &symbol) {
    return std::u16string_view(symbol.name.utf16(), size_t(symbol.name.size()));
}));

} // namespace

QString Symbols::glyph(QStringView name)
{
    const Symbol *found = std::ranges::lower_bound(symbols, name, {}, &Symbol::name);
    return found != std::end(symbols) && found->name == name ? QString(QChar(found->glyph)) : QString();
}
