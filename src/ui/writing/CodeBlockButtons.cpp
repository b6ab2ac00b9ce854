/*
 * Puts a copy button and a language button over the code block under the pointer. A hover leads to
 * `showAt`, which looks up the block, remembers its range and the point, makes the buttons the
 * first time and places them. After a layout, the same is done again from the remembered point, as
 * long as a block is held. A click copies the code or opens a menu, whose choice is written into
 * the fence. While `m_isChoosing` is set, hovering, its end and text changes are ignored.
 */
#include "ui/writing/CodeBlockButtons.h"

#include "base/InterfaceText.h"
#include "core/markdown/CodeFence.h"
#include "core/markdown/CodeLanguages.h"
#include "ui/commands/CopiedData.h"
#include "ui/writing/OverlayButton.h"
#include "ui/text/TextSurface.h"

#include <QMenu>

#include <utility>

using namespace Qt::StringLiterals;

namespace {

/// What names the language of a block. A fence behind an item's marker stands in the line above its block.
std::optional<TextRange> languageWord(const EditorHost &host, const QString &text, qsizetype block)
{
    const DocumentStructure &structure = host.structure();
    const auto above = structure.lineBeside(structure.lineIndex(block), -1);
    // Where the line above is no list item, or has no such word, the block's own first line is
    // asked.
    const auto ofItem = above && above->kind.isListItem() ? CodeLanguages::infoRange(text, above->start) : std::nullopt;
    return ofItem ? ofItem : CodeLanguages::infoRange(text, block);
}

} // namespace

CodeBlockButtons::CodeBlockButtons(EditorHost &host)
    : m_host(host)
{
    m_copied.setSingleShot(true);
    m_copied.setInterval(1200);
    QObject::connect(&m_copied, &QTimer::timeout, &m_life, [this] { showCopied(false); });
}

void CodeBlockButtons::makeButtons()
{
    m_copy = new OverlayButton(&m_host.surface());
    m_copy->setObjectName(u"codeCopy"_s);
    m_copy->setToolTip(interfaceText(u"コードをコピー"));
    showCopied(false);
    QObject::connect(m_copy, &QAbstractButton::clicked, &m_life, [this] { copy(); });
    m_language = new OverlayButton(&m_host.surface());
    m_language->setObjectName(u"codeLanguage"_s);
    m_language->setToolTip(interfaceText(u"言語を選ぶ"));
    QObject::connect(m_language, &QAbstractButton::clicked, &m_life, [this] { showLanguages(); });
}

// Where they are

void CodeBlockButtons::hovered(QPointF point)
{
    // On its way to a button, the pointer may leave the block.
    const auto isNear = [point](const QWidget *button) {
        // The margin of 4 pixels covers the gap that `place` leaves between the buttons, so the
        // pointer can cross from one to the other.
        return button && !button->isHidden() && QRectF(button->geometry()).adjusted(-4, -4, 4, 4).contains(point);
    };
    if (!m_isChoosing && !isNear(m_copy) && !isNear(m_language))
        showAt(point);
}

void CodeBlockButtons::showAt(QPointF point)
{
    const auto block = m_host.codeBlockAt(point);
    if (!block || block->box.height() < 28)
        return hide();
    m_point = point;
    // `language()` reads `m_block` without a check, so the range has to be set before `place` is
    // called.
    m_block = block->range;
    if (!m_copy)
        makeButtons();
    place(block->box);
}

void CodeBlockButtons::place(const QRectF &box)
{
    // With a box from x = 100 to 500 and its top at 40, the copy button stands at 468, 48. A
    // language button 60 wide then starts at 468 - 4 - 60 = 404.
    m_copy->setGeometry(qRound(box.right() - 32), qRound(box.top() + 8), 24, 24);
    m_copy->show();
    m_language->setText(CodeLanguages::displayName(language()).value_or(interfaceText(u"言語")));
    const int width = std::clamp(m_language->sizeHint().width(), 48, 160);
    m_language->setGeometry(m_copy->x() - 4 - width, m_copy->y(), width, 24);
    // In a block too narrow for both, the language button would reach past the left edge, so the
    // copy button stands alone.
    m_language->setVisible(box.left() + 8 <= m_language->x());
}

void CodeBlockButtons::hide()
{
    // With no block held, the next layout doesn't bring the buttons back.
    m_block.reset();
    for (QWidget *button : {m_copy, m_language}) {
        if (button)
            button->hide();
    }
}

void CodeBlockButtons::hoverEnded()
{
    if (!m_isChoosing)
        hide();
}

void CodeBlockButtons::textChanged()
{
    if (!m_isChoosing)
        hide();
}

/// The block may stand elsewhere, have another language, or be gone, whoever changed the text.
void CodeBlockButtons::laidOut()
{
    if (m_block)
        showAt(m_point);
}

// What they do

void CodeBlockButtons::copy()
{
    if (!m_block)
        return;
    copyText(CodeFence::codeIn(m_host.surface().store().view(*m_block).toString()), &m_copied, [this] {
        showCopied(true);
        // Starting the timer while it runs begins its time anew, so a second copy shows its check
        // mark for the full 1.2 seconds.
        m_copied.start();
    });
}

void CodeBlockButtons::showCopied(bool isCopied)
{
    m_copy->setSymbol(isCopied ? u"checkmark"_s : u"doc.on.doc"_s, isCopied);
    m_copy->setAccessibleName(isCopied ? interfaceText(u"コピーしました") : interfaceText(u"コードをコピー"));
}

/// As the fence names it.
QString CodeBlockButtons::language() const
{
    const auto number = m_host.lineAt(m_block->location).codeBlock;
    return number ? m_host.structure().codeLanguage(*number) : QString();
}

void CodeBlockButtons::showLanguages()
{
    if (!m_block)
        return;
    const QString word = language();
    const CodeLanguages::Language *current = CodeLanguages::find(word);
    auto *menu = new QMenu(m_language);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const auto add = [&](const QString &title, const QString &id, bool isCurrent) {
        QAction *action = menu->addAction(title);
        action->setCheckable(true);
        action->setChecked(isCurrent);
        QObject::connect(action, &QAction::triggered, &m_life, [this, id] { setLanguage(id); });
    };
    // A name that `CodeLanguages` doesn't know has no display name either, so this entry is
    // checked for it too. Its empty id takes the word out of the fence.
    add(interfaceText(u"指定なし"), {}, !CodeLanguages::displayName(word));
    menu->addSeparator();
    // Taken by reference, because the current language is recognized by its address: a copy would
    // not match.
    for (const CodeLanguages::Language &language : CodeLanguages::all())
        add(language.displayName, language.id, current == &language);
    // `popup` returns at once, so the flag has to outlast this function. It is cleared when the
    // menu hides.
    m_isChoosing = true;
    QObject::connect(menu, &QMenu::aboutToHide, &m_life, [this] { m_isChoosing = false; });
    menu->popup(m_language->mapToGlobal(QPoint(0, m_language->height() + 4)));
}

void CodeBlockButtons::setLanguage(const QString &id)
{
    TextSurface &surface = m_host.surface();
    const auto word = m_block ? languageWord(m_host, surface.text(), m_block->location) : std::nullopt;
    if (!word)
        return;
    const qsizetype growth = id.size() - word->length;
    // Keeps the selection at the same text. When "js" at 3 to 5 becomes "python", the growth is 4:
    // offset 2 stays, 10 becomes 14, and 4, inside the old word, goes to the end of the new one at
    // 9.
    const auto moved = [&](qsizetype offset) {
        if (offset < word->location)
            return offset;
        return offset >= word->end() ? offset + growth : word->location + id.size();
    };
    const TextRange selection = surface.selectedRange();
    // The menu may have closed by now and cleared the flag. Without it, `textChanged` would hide
    // the buttons and forget the block during the edit.
    const bool wasChoosing = std::exchange(m_isChoosing, true);
    m_host.apply({TextReplacement{*word, id}, TextRange::between(moved(selection.location), moved(selection.end()))}, false);
    m_isChoosing = wasChoosing;
    showAt(m_point);
}
