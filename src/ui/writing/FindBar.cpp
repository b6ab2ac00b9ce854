/*
 * Finds and replaces text in one editor and marks what was found. A new search text, a step or a
 * replacement ends in goFrom(), which picks the nearest place, and goTo(), which selects it and
 * has showPlaces() renew the marks and the count. The places are kept in m_places and searched
 * anew by places() only after m_isStale was set, so whatever changes the wanted text has to set
 * it. Which place is the current one hangs on m_current and m_selected together: once the
 * selection is another, there is none.
 */
#include "ui/writing/FindBar.h"

#include "base/InterfaceText.h"
#include "core/notes/SearchHits.h"
#include "core/notes/SearchText.h"
#include "ui/commands/DoubleClicks.h"
#include "ui/writing/EditorView.h"
#include "ui/writing/FindField.h"
#include "ui/writing/TabRound.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"
#include "ui/theme/ControlPainting.h"
#include "ui/theme/EditorColors.h"
#include "ui/theme/SymbolIcon.h"

#include <QEvent>
#include <QGridLayout>
#include <QKeyEvent>
#include <QPainter>
#include <QPushButton>
#include <QScrollBar>
#include <QSignalBlocker>
#include <QToolButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int refreshDelay = 150; // ms
constexpr int leastGapToText = 8;

/// What was searched last: the next search in any note begins with it.
QString &lastWanted()
{
    static QString text;
    return text;
}

/// The same for two texts that nobody could tell apart: letters may be composed or not, and places where a word may be divided don't show.
QString asRead(const QString &text)
{
    // An e followed by a combining accent equals the single letter é, and a word with a soft
    // hyphen in it equals the same word without.
    return text.normalized(QString::NormalizationForm_C).remove(QChar(QChar::SoftHyphen)).remove(u'\u200B');
}

QToolButton *symbolButton(const QString &symbol, const QString &name, const QString &help)
{
    auto *button = new QToolButton;
    button->setIcon(SymbolIcon::icon(symbol));
    button->setIconSize({18, 18});
    button->setAutoRaise(true);
    // A click leaves the focus where it is, so typing in the field can go on.
    button->setFocusPolicy(Qt::NoFocus);
    button->setAccessibleName(name);
    button->setToolTip(help);
    return button;
}

QToolButton *symbolButton(Command command)
{
    return symbolButton(CommandTable::symbol(command), CommandTable::title(command), CommandTable::help(command));
}

QPushButton *textButton(QStringView title)
{
    auto *button = new QPushButton(interfaceText(title));
    // Reached with Tab, but a click doesn't take the focus out of the field.
    button->setFocusPolicy(Qt::TabFocus);
    return button;
}

/// The last stands at the right edge.
QWidget *row(const QList<QWidget *> &parts)
{
    auto *row = new QWidget;
    auto *layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->setSpacing(4);
    for (QWidget *part : parts) {
        if (part == parts.last())
            layout->addStretch();
        layout->addWidget(part);
    }
    return row;
}

} // namespace

FindBar::FindBar(EditorView &editor)
    : QWidget(editor.editorScrollView())
    , m_editor(editor)
    , m_surface(*editor.textSurface())
    , m_search(new FindField(interfaceText(u"このメモ内を検索")))
    , m_replacement(new FindField(interfaceText(u"置き換える文字")))
{
    hide();
    addRows();
    // Each start() begins the delay anew, so the search runs once, 150 ms after the last change.
    m_refresh.setSingleShot(true);
    m_refresh.setInterval(refreshDelay);
    connect(&m_refresh, &QTimer::timeout, this, &FindBar::showPlaces);
    connect(&m_surface.store(), &TextStore::moved, this, [this](const TextEdit &edit) {
        // Noted even while the bar is hidden, since step() and places() also work without it; only
        // the marks can wait until it opens.
        m_isStale = m_isStale || edit.changesText;
        if (edit.changesText && !isHidden())
            m_refresh.start();
    });
    // Marks are handed over with their colours, so other colours need new marks.
    connect(&Appearance::shared(), &Appearance::changed, this, &FindBar::showPlaces);
    connect(m_search, &QLineEdit::textChanged, this, &FindBar::searchTextChanged);
    connect(m_search, &FindField::confirmed, this, [this](Qt::KeyboardModifiers modifiers) {
        step(modifiers.testFlag(Qt::ShiftModifier) ? Direction::Backward : Direction::Forward);
    });
    connect(m_replacement, &FindField::confirmed, this, &FindBar::replace);
    parentWidget()->installEventFilter(this);
}

void FindBar::addRows()
{
    auto *previous = symbolButton(Command::findPrevious);
    auto *next = symbolButton(Command::findNext);
    auto *end = symbolButton(u"xmark.circle.fill"_s, interfaceText(u"検索を終わる"), interfaceText(u"検索を終わる"));
    auto *one = textButton(u"置換");
    auto *all = textButton(u"すべて置換");
    for (QAbstractButton *step : std::initializer_list<QAbstractButton *>{previous, next, one})
        DoubleClicks::countAll(*step);
    connect(previous, &QToolButton::clicked, this, [this] { step(Direction::Backward); });
    connect(next, &QToolButton::clicked, this, [this] { step(Direction::Forward); });
    connect(end, &QToolButton::clicked, this, &FindBar::close);
    connect(one, &QPushButton::clicked, this, &FindBar::replace);
    connect(all, &QPushButton::clicked, this, &FindBar::replaceAll);

    auto *layout = new QGridLayout(this);
    layout->setContentsMargins(12, 6, 8, 7);
    layout->setSpacing(6);
    layout->addWidget(m_search, 0, 0);
    layout->addWidget(row({previous, next, end}), 0, 1);
    layout->addWidget(m_replacement, 1, 0);
    layout->addWidget(m_replaceButtons = row({one, all}), 1, 1);
    layout->setColumnStretch(0, 1);
}

void FindBar::perform(FindAction action)
{
    switch (action) {
    case FindAction::Show: return open(false);
    case FindAction::Replace: return open(true);
    case FindAction::Next: return step(Direction::Forward);
    case FindAction::Previous: return step(Direction::Backward);
    case FindAction::Hide: return close();
    }
}

// Opening and closing

void FindBar::open(bool replaces)
{
    m_replacement->setVisible(replaces);
    m_replaceButtons->setVisible(replaces);
    // Has to be asked before show(), after which the bar is no longer hidden. When the focus is in
    // the bar already, as on going from finding to replacing, origin and search text stay.
    const bool comesFromText = isHidden() || m_surface.hasInput();
    show();
    raise();
    takeRoom(sizeHint().height());
    if (comesFromText) {
        const TextRange selection = m_surface.selectedRange();
        // Before setText() below, which runs searchTextChanged() at once and searches from here.
        // The first place found is then usually the selection itself.
        m_origin = selection.location;
        const QString selected = m_surface.text().mid(selection.location, selection.length);
        if (!selected.isEmpty() && !selected.contains(u'\n'))
            m_search->setText(selected);
        else if (m_wanted.isEmpty())
            takeLastWanted();
    }
    m_search->setFocus(Qt::ShortcutFocusReason);
    m_search->selectAll();
    showPlaces();
}

void FindBar::close()
{
    // Hidden first: showPlaces() then takes the marks away instead of renewing them.
    hide();
    takeRoom(0);
    showPlaces();
    m_editor.focusEditor();
}

void FindBar::takeRoom(int height)
{
    TextScrollArea *area = m_surface.scrollArea();
    QScrollBar *scroller = area->verticalScrollBar();
    // Where the text would be scrolled to without the bar. Taking the old shift off first keeps
    // shifts from adding up when an open bar gets taller, and brings the old place back on
    // closing.
    const int place = scroller->value() - m_shift;
    m_room = height;
    // With a bar of 70 and a margin of 20, a text scrolled to 500 shifts by the full 70 and seems
    // to stand still. At the very top the shift is min(70, 0 + 20 - 8) = 12, which leaves 8
    // between bar and text.
    m_shift = std::min(height, place + int(m_surface.textMargins().top()) - leastGapToText);
    area->setRoomAbove(height);
    scroller->setValue(place + m_shift);
    setGeometry(0, 0, area->width(), height);
}

bool FindBar::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == parentWidget() && event->type() == QEvent::Resize)
        setGeometry(0, 0, parentWidget()->width(), m_room);
    // What the text itself has no use for.
    if (watched == parentWidget() && event->type() == QEvent::KeyPress && !isHidden() && !m_surface.hasMarkedText()
        && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Escape) {
        // Escape in a field of the bar arrives here too, as neither the field nor the bar uses it
        // up.
        close();
        return true;
    }
    return QWidget::eventFilter(watched, event);
}

bool FindBar::focusNextPrevChild(bool next)
{
    // Tab goes round within the bar; answering true keeps Qt from moving the focus on into the
    // text.
    tabRound(QWidgetList{m_search, m_replacement} + m_replaceButtons->findChildren<QWidget *>(Qt::FindDirectChildrenOnly), next);
    return true;
}

void FindBar::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), Palette::listBackground());
    ControlPainting::rule(painter, QRect(0, height() - 1, width(), 1));
}

// Searching

const QList<TextRange> &FindBar::places()
{
    // The flag is cleared as it is read, so repeated calls cost nothing until the text or the
    // wanted text changes. The reference shows other places after the next search; whoever changes
    // the list needs a copy.
    if (std::exchange(m_isStale, false))
        m_places = SearchText::eachIgnoringMarkdown(SearchText::fold(m_wanted), m_surface.text());
    return m_places;
}

/// The first of them that begins there or behind. They are in order, and there may be hundreds of thousands.
QList<TextRange>::const_iterator FindBar::placeFrom(qsizetype offset) const
{
    // Looks at m_places as they are, so places() must have been called since the last change.
    return std::ranges::lower_bound(m_places, offset, {}, &TextRange::location);
}

void FindBar::searchTextChanged()
{
    m_wanted = m_search->text();
    m_isStale = true;
    m_current.reset();
    // An emptied field doesn't wipe out what was searched last.
    if (!m_wanted.isEmpty())
        lastWanted() = m_wanted;
    // From the origin and not from the current place: if "n" is found at 120 and "no" at 150,
    // deleting the "o" leads back to 120.
    goFrom(m_origin, Direction::Forward);
}

/// Goes nowhere yet: whoever only opens the bar stays where they read.
void FindBar::takeLastWanted()
{
    // Otherwise setText() would run searchTextChanged(), which goes to a place. What that does for
    // m_wanted and m_isStale is done by hand here.
    const QSignalBlocker quiet(m_search);
    m_search->setText(m_wanted = lastWanted());
    m_isStale = true;
}

void FindBar::step(Direction direction)
{
    if (m_wanted.isEmpty())
        takeLastWanted();
    // Nothing was ever searched, so the bar opens to ask for a text.
    if (m_wanted.isEmpty())
        return open(false);
    const TextRange origin = current().value_or(m_surface.selectedRange());
    goFrom(direction == Direction::Forward ? origin.end() : origin.location, direction);
}

void FindBar::goFrom(qsizetype offset, Direction direction)
{
    const QList<TextRange> &places = this->places();
    if (places.isEmpty())
        return showPlaces();
    // With places at 2–5, 8–11 and 20–23, forward from 11 gives 20–23, and forward from 23 finds
    // none and starts over at 2–5.
    if (direction == Direction::Forward) {
        const auto next = placeFrom(offset);
        goTo(next == places.end() ? places.first() : *next);
    } else {
        // The last place that ends at or before the offset. Among the same three, backward from 8
        // gives 2–5, and backward from 2 goes round to 20–23. This relies on the ends being in
        // order as well.
        const auto behind = std::ranges::upper_bound(places, offset, {}, &TextRange::end);
        goTo(behind == places.begin() ? places.last() : *std::prev(behind));
    }
}

void FindBar::goTo(TextRange place)
{
    m_editor.flash(place); // opens folds, which would push the selection out
    m_editor.selectFound(place);
    m_surface.scrollRangeToVisible(place); // the selection may have brought markup to light
    // Read back, as the selection may come out different from the place. Both members must be set
    // before showPlaces(), which asks current().
    m_selected = m_surface.selectedRange();
    m_current = place;
    showPlaces();
}

std::optional<TextRange> FindBar::current()
{
    // m_current doesn't move with edits. It counts only while the selection is untouched and a
    // search of the present text still finds exactly this range.
    if (!m_current || m_surface.selectedRange() != m_selected)
        return {};
    const QList<TextRange> &places = this->places();
    const auto place = placeFrom(m_current->location);
    return place != places.end() && *place == m_current ? m_current : std::nullopt;
}

/// What was found, in the text and in the field.
void FindBar::showPlaces()
{
    // What the timer was waiting to do happens now.
    m_refresh.stop();
    QList<TextFlow::Marks> marks;
    if (!isHidden()) {
        const std::optional<TextRange> current = this->current();
        marks.append({places(), EditorColors::searchHit()});
        if (current)
            marks.append({{*current}, Palette::searchYellow(), EditorColors::text.in(Look{})}); // dark letters in every look
        // The third of twelve places reads "3 / 12"; without a current one only "12" is shown.
        const QString number = current ? QString::number(placeFrom(current->location) - m_places.cbegin() + 1) + u" / "_s : QString();
        m_search->setNote(m_wanted.isEmpty()     ? QString()
                          : m_places.isEmpty() ? interfaceText(u"見つかりません")
                                               : number + QString::number(m_places.size()));
    }
    m_surface.flow().setMarks(marks, TextFlow::Marker::FindBar);
}

// Replacing

/// Finding is generous, but "Ann" isn't "ann", and ゆき isn't ユキ. Markup that divides a place would go with it, perhaps an address.
bool FindBar::canReplace(TextRange place) const
{
    // The piece is compared with its markup, which the search itself had passed over.
    return asRead(m_surface.text().mid(place.location, place.length)) == asRead(m_wanted);
}

void FindBar::tellReplaced(qsizetype count) { m_search->setNote(interfaceText(u"置換しました: ") + QString::number(count)); }

void FindBar::replace()
{
    const std::optional<TextRange> place = current();
    // Without a current place the first press only goes to one, and the next press replaces it.
    if (!place || !canReplace(*place)) {
        step(Direction::Forward);
        // After step(), whose showPlaces() would write the count over this message.
        if (place && std::ranges::none_of(places(), [this](TextRange other) { return canReplace(other); }))
            tellReplaced(0);
        return;
    }
    const std::optional<QString> text = m_surface.replacementFor(*place, m_replacement->text());
    if (!text)
        return goFrom(place->end(), Direction::Forward);
    // Going on behind the new text keeps it from being found in itself: "a" at 10 replaced by "aa"
    // continues at 12.
    const qsizetype behind = place->location + text->size();
    m_editor.replaceCharacters(*place, *text, TextRange{behind, 0});
    goFrom(behind, Direction::Forward);
}

void FindBar::replaceAll()
{
    // Before the search, so that no edit still waiting can shift the places found.
    m_editor.flushPendingEdits();
    // A copy, because places are taken out of it and m_places has to stay whole.
    QList<TextRange> places = this->places();
    if (places.isEmpty())
        return;
    places.removeIf([this](TextRange place) { return !canReplace(place); });
    if (places.isEmpty())
        return tellReplaced(0);
    m_surface.flow().setMarks({}, TextFlow::Marker::FindBar); // they needn't move with the text
    const qsizetype count = m_surface.changeTexts(places, m_replacement->text());
    // Before the message, since this sets the field's note as well.
    showPlaces();
    tellReplaced(count);
    m_editor.focusEditor(); // where undo takes it back
}
