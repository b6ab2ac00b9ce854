/*
 * Edits, opens, copies and converts links, through a form or the context menu. Both stay open
 * while the text may change, so they remember the range and its original text, and act only if
 * that text still stands there. Edits from the form go through replace(), those from the menu
 * through addItem() and on to convert(). `m_titles` is also the context of the signal connections:
 * as a member it ends together with this object, and the connections with it.
 */
#include "ui/writing/LinkCommands.h"

#include "base/InterfaceText.h"
#include "core/markdown/LinkPath.h"
#include "core/markdown/WebAddress.h"
#include "ui/commands/CopiedData.h"
#include "ui/writing/LinkFollowing.h"
#include "ui/writing/LinkForm.h"
#include "ui/text/TextSurface.h"

#include <QMenu>

#include <algorithm>

using namespace Qt::StringLiterals;
using Form = WebLink::Form;

namespace {

/// The note may have been changed from elsewhere while a menu or the form was open.
bool stillHolds(const QString &text, TextRange range, const QString &original)
{
    // The end is checked first, since sliced() must not reach beyond the text.
    return range.end() <= text.size() && QStringView(text).sliced(range.location, range.length) == original;
}

} // namespace

LinkCommands::LinkCommands(EditorHost &host)
    : m_host(host)
    , m_titles(host)
{
}

// The form

bool LinkCommands::performCommand(Command command)
{
    const TextSurface &surface = m_host.surface();
    if (command != Command::mdLink || !surface.isVisible())
        return false;
    // During composition the command still counts as handled, but no form opens.
    if (!surface.hasMarkedText())
        editSelected();
    return true;
}

void LinkCommands::editSelected()
{
    const TextSurface &surface = m_host.surface();
    const auto [selection, selected] = m_host.piece(surface.selectedRange());
    // The cases go from the most to the least specific: a link around the selection, a selection
    // that is a web address, any other text. A card skips the first case, as only the other forms
    // have a label to edit.
    if (const auto link = WebLinks::around(selection, surface.text(), m_host.structure()); link && link->form != Form::Card)
        edit(link->range, link->label, link->address);
    else if (const QString address = WebAddress::withScheme(selected); WebAddress::isWeb(address))
        edit(selection, address == selected ? QString() : selected, address);
    else
        edit(selection, WebLinks::labelOf(selected), {});
}

void LinkCommands::edit(TextRange range, const QString &label, const QString &address)
{
    TextSurface &surface = m_host.surface();
    // Only one form is open at a time.
    if (m_form)
        m_form->close();
    // This copy lets replace() notice both an unchanged result and a note that has changed
    // meanwhile.
    const QString original = surface.store().view(range).toString();
    m_form = new LinkForm(surface.window(), label, address, original);
    QObject::connect(m_form, &LinkForm::applied, &m_titles, [this, range, original](const QString &markdown) { replace(range, original, markdown); });
    QObject::connect(m_form, &LinkForm::left, &m_titles, [this] { m_host.surface().takeInput(); });
    // The caret's rectangle is moved from the flow to the surface here, and from there to the
    // window below, where the form lives.
    const QRectF place = surface.flow().caretRect({range.location}).translated(surface.textOrigin());
    m_form->showAt({surface.mapTo(surface.window(), place.topLeft().toPoint()), place.size().toSize()});
}

void LinkCommands::replace(TextRange range, const QString &original, const QString &markdown)
{
    if (markdown != original && stillHolds(m_host.surface().text(), range, original))
        m_host.replacePiece(range, markdown);
}

void LinkCommands::hidden()
{
    // Disconnecting comes before closing, so the closing form can neither write to the note nor
    // take the input back to it. The pointer is null if the form is already gone.
    if (m_form) {
        m_form->disconnect(&m_titles);
        m_form->close();
    }
}

// The menu

std::optional<WebLink> LinkCommands::linkAt(QPointF point) const
{
    const TextSurface &surface = m_host.surface();
    const auto block = m_host.blocks().hit(surface.flow(), point - surface.textOrigin());
    // A block under the point takes precedence, and then no link in the text is looked for.
    const auto span = block ? std::nullopt : LinkFollowing::linkBeside(m_host, point);
    if (!block && !span)
        return {};
    const QList<WebLink> links = WebLinks::in(block ? block->placed.range : span->range, surface.text(), m_host.structure());
    return links.isEmpty() ? std::nullopt : std::optional(links.first());
}

void LinkCommands::addMenuItems(QMenu &menu, QPointF point)
{
    const TextSurface &surface = m_host.surface();
    const QList<WebLink> selected = surface.selectedRange().isEmpty()
        ? QList<WebLink>()
        : WebLinks::in(surface.selectedRange(), surface.text(), m_host.structure());
    // They come before what any text offers.
    QMenu items;
    // Several selected links are handled together, wherever the click was. Otherwise the link
    // under the point wins over a single selected one. The last case is for links that WebLinks
    // doesn't find, which can be opened, and copied if they have a scheme.
    if (selected.size() > 1)
        addItemsFor(items, selected);
    else if (const auto link = linkAt(point); link || !selected.isEmpty())
        addItemsFor(items, link.value_or(selected.value(0)));
    else if (const auto span = LinkFollowing::linkBeside(m_host, point)) {
        addItem(items, interfaceText(u"リンクを開く"), span->range, [this, span = *span] { LinkFollowing::follow(m_host, span); });
        if (const QString target = span->target.value_or(QString()); LinkPath::hasScheme(target))
            addItem(items, interfaceText(u"リンクをコピー"), span->range, [target] { copyText(target); });
    }
    if (items.isEmpty())
        return;
    // This is null if the menu was empty; insertAction() and insertSeparator() then append.
    QAction *first = menu.actions().value(0);
    for (QAction *item : items.actions()) {
        // The actions belong to the local `items`, which would delete them at the end of this
        // method. The new parent keeps them alive.
        item->setParent(&menu);
        menu.insertAction(first, item);
    }
    menu.insertSeparator(first);
}

void LinkCommands::addItem(QMenu &menu, const QString &title, TextRange range, const Action &action)
{
    // The text is remembered when the menu is built and compared when the item is chosen; if it
    // differs, the item does nothing.
    const QString original = m_host.surface().store().view(range).toString();
    QObject::connect(menu.addAction(title), &QAction::triggered, &m_titles, [this, range, original, action] {
        if (stillHolds(m_host.surface().text(), range, original))
            action();
    });
}

void LinkCommands::addItemsFor(QMenu &menu, const WebLink &link)
{
    const auto add = [&](const QString &title, const Action &action) { addItem(menu, title, link.range, action); };
    add(interfaceText(u"リンクを開く"), [this, link] { LinkFollowing::openTarget(m_host, link.address); });
    add(interfaceText(u"リンクをコピー"), [link] { copyText(link.address); });
    if (link.form == Form::Text)
        add(interfaceText(u"リンクを編集…"), [this, link] { edit(link.range, link.label, link.address); });
    menu.addSeparator();
    const std::pair<Form, QString> forms[] = {{Form::Text, interfaceText(u"テキストリンクに変換")}, {Form::Card, interfaceText(u"カードに変換")},
                                              {Form::Address, interfaceText(u"URLに変換")}};
    // The link's present form is left out: a card offers text and address.
    for (const auto &[form, title] : forms) {
        if (form != link.form)
            add(title, [this, link, form = form] { convert({link}, form); });
    }
}

void LinkCommands::addItemsFor(QMenu &menu, const QList<WebLink> &links)
{
    const std::pair<Form, QString> forms[] = {{Form::Text, interfaceText(u"%1件をテキストリンクに変換")}, {Form::Card, interfaceText(u"%1件をカードに変換")},
                                              {Form::Address, interfaceText(u"%1件をURLに変換")}};
    // The range spans from the first link to the last, so a change to the text between them also
    // stops the conversion. The list must not be empty.
    const TextRange whole = links.first().range.united(links.last().range);
    for (const auto &[form, title] : forms) {
        // Only links that would change are counted: with three links, one of them a card, the item
        // for cards says 2, though convert() gets all three.
        const auto count = std::ranges::count_if(links, [form = form](const WebLink &link) { return link.form != form; });
        if (count > 0)
            addItem(menu, title.arg(count), whole, [this, links, form = form] { convert(links, form); });
    }
}

void LinkCommands::convert(const QList<WebLink> &links, Form form)
{
    TextSurface &surface = m_host.surface();
    const WebLinks::Conversion conversion = WebLinks::converted(links, form, surface.text());
    const TextReplacement &edit = conversion.edit;
    // Together with the break after the edit, this makes the conversion an undo step of its own.
    surface.breakUndoCoalescing();
    // Of several links, one sees what has become of them; with one, the caret stays where it was.
    const auto selection = links.size() > 1 ? std::optional(TextRange{edit.range.location, edit.text.size()}) : std::nullopt;
    const bool isDone = surface.changeText(edit.range, edit.text, selection);
    surface.breakUndoCoalescing();
    for (const WebLinks::Conversion::Untitled &untitled : conversion.untitled) {
        // Titles are asked for only once the edit has gone through, as without it the links to be
        // titled aren't in the text.
        if (isDone)
            m_titles.ask(untitled.range, untitled.link);
    }
}
