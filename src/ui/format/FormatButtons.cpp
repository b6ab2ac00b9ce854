/*
 * Builds grouped format buttons that mirror the format at the selection and report clicks through
 * the chosen signal. The constructor fills m_buttons group by group, and that list then serves
 * both for refreshing the checked states and for the order of the arrow keys. A button never
 * checks itself: a click emits the signal, the receiver changes the text, and refresh() reads the
 * new state from the editor. Group draws the lines between neighbours, so a change in a button's
 * look also has to repaint its group.
 */
#include "ui/format/FormatButtons.h"

#include "base/InterfaceText.h"
#include "ui/writing/EditorView.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/SymbolIcon.h"

#include <QAbstractButton>
#include <QBoxLayout>
#include <QKeyEvent>

using namespace Qt::StringLiterals;

namespace {

constexpr int rowHeight = 32, lineHeight = 16, margin = 12, leastWidth = 272;

/// The ground of buttons that belong together.
class Group : public QWidget {
public:
    // The fixed height is needed because the buttons ignore their own size hints and take whatever
    // room the group gives them.
    explicit Group(QWidget *parent) : QWidget(parent) { setFixedHeight(rowHeight); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        ControlPainting::box(painter, rect(), 8, Palette::codeBackground.faded(0.7f)(), Palette::rule.faded(0.6f)());
        // A line beside a coloured button would only blur its edge.
        const auto isPlain = [](const QAbstractButton *button) { return !button->isChecked() && !button->underMouse() && !button->hasFocus(); };
        // Pairing neighbours relies on the children coming in the order in which addGroup()
        // created them, which is from left to right.
        const auto buttons = findChildren<QAbstractButton *>();
        // Starts at the second button, as a line belongs to the left edge of a button that has a
        // neighbour before it. Five plain buttons get four lines; when the third is checked, the
        // lines on both of its sides go and two remain.
        for (qsizetype next = 1; next < buttons.size(); ++next) {
            if (isPlain(buttons[next - 1]) && isPlain(buttons[next]))
                painter.fillRect(QRect(buttons[next]->x(), (height() - lineHeight) / 2, 1, lineHeight), Palette::rule.faded(0.7f)());
        }
    }
};

} // namespace

class FormatButtons::Button : public QAbstractButton {
public:
    Button(const Entry &entry, QWidget *parent) : QAbstractButton(parent), m_symbol(CommandTable::symbol(entry.command))
    {
        setCheckable(true);
        setAttribute(Qt::WA_Hover);
        setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored); // all of a group are as wide
        setAccessibleName(entry.title);
        setToolTip(CommandTable::help(entry.command, entry.title));
    }

protected:
    // Without this override a click would toggle the button, and it would look active even where
    // the command changed nothing. Only refresh() sets the checked state.
    void nextCheckState() override {} // the text says what is on

    bool event(QEvent *event) override
    {
        // These events repaint the button itself, but the lines are painted by the group, which
        // would keep its old picture without this call.
        if (event->type() == QEvent::Enter || event->type() == QEvent::Leave || event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)
            parentWidget()->update(); // the lines beside it come and go
        return QAbstractButton::event(event);
    }

    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        // Checked goes before hovered or focused, so a format in force keeps its colour under the
        // mouse.
        if (isChecked())
            ControlPainting::box(painter, rect().adjusted(2, 2, -2, -2), 6, Palette::highlight());
        else if (underMouse() || hasFocus())
            ControlPainting::box(painter, rect().adjusted(2, 2, -2, -2), 6, Palette::selectedRowOf(0.7f)());
        if (!m_symbol.isEmpty())
            return SymbolIcon::paint(painter, QRectF(rect()).adjusted(0, 7, 0, -7), m_symbol, Palette::text());
        painter.setFont(Fonts::interface(13, QFont::DemiBold));
        painter.setPen(Palette::text());
        painter.drawText(rect(), Qt::AlignCenter, u"[[ ]]"_s);
    }

private:
    const QString m_symbol; ///< empty: "[[ ]]"
};

FormatButtons::FormatButtons(const EditorView &editor) : m_editor(editor)
{
    using State = FormatState;
    using Kind = InlineSpan::Kind;
    // Makes a predicate for one inline style. It captures the style by value, since the predicate
    // lives on in m_buttons after the constructor has returned.
    const auto has = [](Kind style) { return [style](const State &state) { return state.styles.has(style); }; };
    setMinimumWidth(leastWidth);
    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins(margin, 6, margin, 6);
    rows->setSpacing(8);
    auto *lower = new QHBoxLayout;
    addGroup(*rows,
             {{Command::mdBold, false, has(Kind::Bold)},
              {Command::mdItalic, false, has(Kind::Italic)},
              {Command::mdStrikethrough, false, has(Kind::Strike)},
              {Command::mdHighlight, false, has(Kind::Highlight)},
              {Command::mdInlineCode, false, has(Kind::Code), interfaceText(u"コード")}});
    rows->addLayout(lower);
    addGroup(*lower,
             {{Command::mdBulletList, false, std::mem_fn(&State::bulletList)},
              {Command::mdNumberedList, false, std::mem_fn(&State::numberedList)},
              {Command::mdQuote, false, std::mem_fn(&State::quote)},
              {Command::mdHorizontalRule, true, std::mem_fn(&State::horizontalRule)}});
    // These entries name no predicate and so take the default of Entry, which is false: the
    // buttons never show as checked. They close the menu when clicked.
    addGroup(*lower,
             {{Command::mdLink, true},
              {Command::mdWikiLink, true},
              {Command::mdInsertFootnote, true}});
    refresh();
    setFocusPolicy(Qt::StrongFocus); // the menu's arrow keys come here
    // Has to come after the groups are added, because first() needs a list that is not empty.
    setFocusProxy(m_buttons.first().first);
}

qsizetype FormatButtons::focusedPlace() const
{
    return std::find_if(m_buttons.begin(), m_buttons.end(), [](const auto &entry) { return entry.first->hasFocus(); }) - m_buttons.begin();
}

/// Arrow keys go from button to button, and behind the last one back to the menu.
bool FormatButtons::focusNextPrevChild(bool next)
{
    // With no button focused, focusedPlace() is the size of the list. Of 12 buttons, going back
    // then gives place 11, the last button, while going on gives 13, which is out of range and
    // handled by QWidget.
    const qsizetype place = focusedPlace() + (next ? 1 : -1);
    if (place < 0 || place >= m_buttons.size())
        return QWidget::focusNextPrevChild(next);
    m_buttons[place].first->setFocus();
    return true;
}

void FormatButtons::keyPressEvent(QKeyEvent *event)
{
    const qsizetype place = focusedPlace();
    // The check on the place matters because focusedPlace() points behind the list when no button
    // has the focus.
    if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && place < m_buttons.size())
        m_buttons[place].first->click(); // the menu would only close
    else
        QWidget::keyPressEvent(event);
}

void FormatButtons::addGroup(QBoxLayout &row, const QList<Entry> &entries)
{
    auto *group = new Group(this);
    // The stretch is the number of buttons, so that groups in one row share the width by it: the
    // lower row is split 4 to 3, which makes its buttons about equally wide.
    row.addWidget(group, int(entries.size()));
    auto *buttons = new QHBoxLayout(group);
    buttons->setContentsMargins({});
    buttons->setSpacing(0);
    for (const Entry &entry : entries) {
        auto *button = new Button(entry, group);
        buttons->addWidget(button);
        // The order counts: the receiver carries out the command during the signal, and only then
        // can refresh() read the new format. A button that closes the menu stops after the signal,
        // as there is nothing left to update or focus.
        connect(button, &QAbstractButton::clicked, this, [this, button, command = entry.command, closes = entry.closes] {
            emit chosen(command, closes);
            if (closes)
                return;
            refresh();
            button->setFocus(); // the text has taken it
        });
        // The place in this list is also the button's place for the arrow keys.
        m_buttons.append({button, entry.isActive});
    }
}

void FormatButtons::refresh()
{
    // One state is read for all the buttons, so they agree with each other.
    const FormatState state = m_editor.formatState();
    for (const auto &[button, isActive] : std::as_const(m_buttons))
        button->setChecked(isActive(state));
    // The direct children are the groups. Checking a button repaints that button alone, while the
    // lines next to it depend on its state as well.
    for (QWidget *group : findChildren<QWidget *>(Qt::FindDirectChildrenOnly))
        group->update();
}
