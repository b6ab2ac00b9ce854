/*
 * Offers names for the tag, link, heading or code language being typed at the caret, and puts the
 * chosen one into the text. current() reads from the text what is being typed, candidates() finds
 * what fits, and update() shows or hides the panel accordingly. Requests for an update are
 * gathered into one queued call, and keyPressed() doesn't wait for it. The anchor, where a
 * completion began, ties the state together: the fetched names, the side the list stands on and
 * what was dismissed each hold for one anchor.
 */
#include "ui/writing/CaretCompletion.h"

#include "base/Pattern.h"
#include "core/markdown/CodeLanguages.h"
#include "ui/desktop/WaylandDesktop.h"
#include "ui/text/TextSurface.h"

#include <QFileInfo>
#include <QKeyEvent>

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = Completion::Kind;

namespace {

Qt::KeyboardModifiers held(const QKeyEvent &event)
{
    // Drops flags such as the keypad's, so that Enter there counts as a key without modifiers.
    return event.modifiers() & (Qt::ShiftModifier | Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
}

QStringList titles(const QList<EditorSources::Heading> &headings)
{
    QStringList titles;
    std::ranges::transform(headings, std::back_inserter(titles), &EditorSources::Heading::title);
    return titles;
}

/// Whether there is nothing left to complete; languages have short names, too.
bool isWritten(const QString &typed, const QString &candidate, Kind kind)
{
    const CodeLanguages::Language *language = kind == Kind::CodeLanguage ? CodeLanguages::find(typed) : nullptr;
    return typed.compare(candidate, Qt::CaseInsensitive) == 0 || (language && language->id == candidate);
}

/// A link would end at some signs; the heading is found without them, too.
QString inLink(QString heading)
{
    for (const QChar sign : u"[]|"_s)
        heading.replace(sign, u' ');
    return heading;
}

/// What stands behind a caret in the name of a link: 1: the rest of that.
const Pattern &restOfLink()
{
    // The rest must reach "]]" on the same line. Behind the caret in "[[No" with "te|label]]"
    // following, group 1 is "te", while the whole match takes in the label and the brackets.
    static const Pattern rest(uR"(^([^\[\]|#\n]*)(?:[|#][^\[\]\n]*)?\]\])"_s);
    return rest;
}

} // namespace

CaretCompletion::CaretCompletion(EditorHost &host)
    : m_host(host)
{
}

CaretCompletion::~CaretCompletion() { delete m_panel; }

// What is being typed, and what it could become

std::optional<Completion> CaretCompletion::current() const
{
    const TextSurface &surface = m_host.surface();
    // Where an input method puts its caret in what it composes says nothing.
    const auto marked = surface.markedRange();
    const TextRange selection = marked ? TextRange{marked->end(), 0} : surface.selectedRange();
    if (!selection.isEmpty())
        return {};
    const qsizetype caret = selection.location;
    const StructureLine &line = m_host.lineAt(caret);
    if (line.codeBlock) {
        const auto lines = m_host.structure().codeBlockLines(m_host.structure().lineIndex(caret));
        // The closing line of a block is a fence, too. Only the one the block starts with names a
        // language.
        const bool isOpening = line.kind.type == StructureLineKind::Fence && m_host.structure().lines[lines->first].start == line.start;
        const auto range = isOpening ? CodeLanguages::typedRange(surface.text(), line.start, caret, false) : std::nullopt;
        return range ? std::optional(Completion{Kind::CodeLanguage, *range, range->location}) : std::nullopt;
    }
    if (caret > line.contentEnd())
        return {};
    auto completion = Completion::at(surface.store().view(line.contentRange()), caret - line.start);
    if (!completion || !hasNames(*completion))
        return {};
    // Completion::at() saw only this line and counts from its start: in a line that starts at 100,
    // a range at 5 becomes 105.
    completion->range = completion->range.shifted(line.start);
    completion->anchor += line.start;
    return completion;
}

bool CaretCompletion::hasNames(const Completion &completion) const
{
    // A source may be an empty function, and calling that would throw. Languages need no source,
    // as they come from CodeLanguages.
    const EditorSources &sources = *m_host.surroundings().sources;
    switch (completion.kind) {
    case Kind::Tag: return bool(sources.tagNames);
    case Kind::WikiLink: return bool(sources.noteNames);
    case Kind::Heading: return bool(sources.headings);
    case Kind::CodeLanguage: break;
    }
    return true;
}

const CaretCompletion::Names &CaretCompletion::namesFor(const Completion &completion)
{
    // The names are fetched once and serve while letters are added, as the anchor stays the same.
    // update() drops them when the completion ends, so the next one gets fresh names.
    if (m_names && m_names->kind == completion.kind && m_names->anchor == completion.anchor && m_names->note == completion.note)
        return *m_names;
    const EditorSources &sources = *m_host.surroundings().sources;
    // This must be set before the headings are asked for, as the answer is compared with it. Until
    // they come the list is empty; an answer for another note is ignored.
    m_names = {completion.kind, completion.anchor, completion.note, {}, {}};
    if (completion.kind == Kind::Heading) {
        sources.headings(completion.note, &m_life, [this, note = completion.note](const QList<EditorSources::Heading> &headings) {
            if (!m_names || m_names->kind != Kind::Heading || m_names->note != note)
                return;
            m_names->headings = headings;
            m_names->all = CompletionNames(titles(headings));
            updateLater();
        });
    } else {
        m_names->all = CompletionNames(completion.kind == Kind::Tag ? sources.tagNames() : sources.noteNames());
    }
    return *m_names;
}

QStringList CaretCompletion::candidates(const Completion &completion)
{
    const QStringView typed = m_host.surface().store().view(completion.range);
    if (completion.kind == Kind::CodeLanguage)
        return CodeLanguages::candidates(typed.toString(), false);
    const CompletionNames &names = namesFor(completion).all;
    if (completion.kind == Kind::Tag)
        return names.tagsMatching(typed);
    QStringList found = names.matching(typed);
    // Hardly anybody links a note to itself.
    const auto &attachments = m_host.surroundings().sources->attachments;
    // For a note in "Plans.md" this is "Plans". It moves to the end of the list but can still be
    // chosen.
    const QString own = completion.kind == Kind::WikiLink && attachments ? QFileInfo(attachments().note).completeBaseName() : QString();
    if (const qsizetype place = found.indexOf(own); place >= 0)
        found.move(place, found.size() - 1);
    return found;
}

// The list

/// Once for all that happens in a turn: the text may be in the middle of a change.
void CaretCompletion::updateLater()
{
    // m_life is the context, so a call still waiting is dropped once that is gone.
    if (!std::exchange(m_isScheduled, true))
        QMetaObject::invokeMethod(&m_life, [this] { update(); }, Qt::QueuedConnection);
}

void CaretCompletion::update()
{
    // Cleared first, so that a request made during this update is queued anew.
    m_isScheduled = false;
    const TextSurface &surface = m_host.surface();
    const auto completion = surface.isFocused() && surface.isVisible() ? current() : std::nullopt;
    if (!completion) {
        m_names.reset();
        m_above.reset();
        return hide();
    }
    // While an input method composes, the list goes above, if it can. It keeps to that side after
    // the composition has ended, until another anchor comes, and so doesn't jump with each word.
    if (surface.hasMarkedText())
        m_above = completion->anchor;
    else if (m_above != completion->anchor)
        m_above.reset();
    const QString typed = surface.store().view(completion->range).toString();
    // After Escape no text is stored, so value_or() matches whatever is typed and the list stays
    // away for this anchor. After a choice the text is stored, and the list returns as soon as
    // what is typed differs from it.
    if (m_dismissed && m_dismissed->anchor == completion->anchor && m_dismissed->typed.value_or(typed) == typed)
        return hide();
    m_dismissed.reset();
    const QStringList found = candidates(*completion);
    found.isEmpty() ? hide() : show(*completion, found);
}

void CaretCompletion::show(const Completion &completion, const QStringList &candidates)
{
    TextSurface &surface = m_host.surface();
    // The panel is a child of the window, so a surface that has moved to another window needs a
    // new one.
    if (!m_panel || m_panel->parentWidget() != surface.window()) {
        delete m_panel;
        m_panel = new SuggestionPanel(surface.window(), SuggestionPanel::Place::Floating);
        surface.installEventFilter(m_panel);
        QObject::connect(m_panel, &SuggestionPanel::chosen, &m_life, [this](int row) { choose(m_panel->suggestions()[row].text); });
    }

    QList<SuggestionPanel::Suggestion> rows;
    for (const QString &candidate : candidates)
        rows.append({{}, candidate});
    if (completion.kind == Kind::Heading) {
        const QList<EditorSources::Heading> &headings = namesFor(completion).headings;
        // Indents count from the highest heading: levels 2 and 3 become 0 and 1. There is at least
        // one heading here, as update() shows no empty list, and the rows are titles of these
        // headings. Of equal titles, the first gives the level.
        const int top = std::ranges::min(headings, {}, &EditorSources::Heading::level).level;
        for (SuggestionPanel::Suggestion &row : rows)
            row.level = std::ranges::find(headings, row.text, &EditorSources::Heading::title)->level - top;
    }
    // What is typed to its end already shouldn't become something longer.
    const QString typed = surface.store().view(completion.range).toString();
    const auto written = std::ranges::find_if(candidates, [&](const QString &candidate) { return isWritten(typed, candidate, completion.kind); });
    // Whoever went down the list stays with that row. Of links, the best match is on top after each letter.
    const bool isLink = completion.kind == Kind::WikiLink || completion.kind == Kind::Heading;
    // This has to be read before offer() replaces the rows. If the row is gone, indexOf() gives -1
    // and the first one is taken.
    const qsizetype before = isLink && !m_panel->isHighlightedByChoice() ? -1 : candidates.indexOf(highlighted());
    const qsizetype row = written != candidates.end() ? written - candidates.begin() : std::max<qsizetype>(0, before);
    m_panel->setGeometry(place(completion, rows));
    m_panel->offer(rows, int(row));
}

/// Below the place where it was begun, or above it where there is no room or an input method shows its own list.
QRect CaretCompletion::place(const Completion &completion, const QList<SuggestionPanel::Suggestion> &rows) const
{
    const TextSurface &surface = m_host.surface();
    // Wayland tells nobody where on the screen a window is: all of the list is sure to be seen within that.
    const QRect room = WaylandDesktop::isHere() ? surface.window()->geometry() : surface.screen()->availableGeometry();
    // Measured at the anchor and not at the caret, so the list stands still during typing.
    const QRectF letter = surface.flow().caretRect({completion.anchor}).translated(surface.textOrigin());
    const QPoint top = surface.mapToGlobal(letter.topLeft().toPoint());
    constexpr int gap = 8;
    const int below = top.y() + int(letter.height()) + gap;
    const int roomAbove = top.y() - gap - room.top(), roomBelow = room.bottom() + 1 - below;
    const QSize size = SuggestionPanel::sizeFor(rows, std::max(roomAbove, roomBelow));
    const bool fitsAbove = size.height() <= roomAbove, fitsBelow = size.height() <= roomBelow;
    // In a room from 0 to 1000, a letter at 900 that is 20 high leaves 892 above and 72 below. A
    // list 200 high then goes above, at 900 - 8 - 200 = 692. If neither side fits, it goes below,
    // but above where m_above asks for it.
    const bool isAbove = m_above == completion.anchor ? fitsAbove || !fitsBelow : fitsAbove && !fitsBelow;
    // The right limit comes last and wins where the room is too narrow for both.
    const int x = std::min(std::max(top.x() - 16, room.left() + gap), room.right() + 1 - size.width() - gap);
    return {{x, isAbove ? top.y() - gap - size.height() : below}, size};
}

void CaretCompletion::hide()
{
    if (m_panel)
        m_panel->hide();
}

bool CaretCompletion::isOpen() const { return m_panel && m_panel->isVisible(); }

QString CaretCompletion::highlighted() const
{
    const auto row = m_panel ? m_panel->highlighted() : std::nullopt;
    return row ? m_panel->suggestions()[*row].text : QString();
}

void CaretCompletion::selectionChanged()
{
    // A caret that merely moves opens no list here; an open one follows it or closes.
    if (isOpen())
        updateLater();
}

void CaretCompletion::focusChanged()
{
    if (!m_host.surface().isFocused())
        hide();
}

// Keys

bool CaretCompletion::wantsKey(const QKeyEvent &event) const
{
    return isOpen() && held(event) == Qt::ControlModifier && (event.key() == Qt::Key_N || event.key() == Qt::Key_P);
}

bool CaretCompletion::keyPressed(const QKeyEvent &event)
{
    if (m_isScheduled) // keys may come faster than the list
        update();
    if (!isOpen())
        return false;
    if (wantsKey(event)) {
        m_panel->step(event.key() == Qt::Key_N ? 1 : -1);
        return true;
    }
    // Keys with modifiers, such as Shift with Return, keep their meaning in the text.
    if (held(event))
        return false;
    switch (event.key()) {
    case Qt::Key_Return: case Qt::Key_Enter: case Qt::Key_Tab:
        return accept();
    case Qt::Key_Down: case Qt::Key_Up:
        m_panel->step(event.key() == Qt::Key_Down ? 1 : -1);
        return true;
    case Qt::Key_Escape:
        // Without a text, this silences the list for whatever else is typed from this anchor.
        if (const auto completion = current())
            m_dismissed = {completion->anchor, {}};
        hide();
        return true;
    default:
        return false;
    }
}

/// Whether there was something to complete. Else the key is one for the text.
bool CaretCompletion::accept()
{
    const QString text = highlighted();
    const auto completion = current();
    if (text.isEmpty() || !completion)
        return false;
    // A tag or language that is complete leaves the key to the text, so Return still breaks the
    // line. A complete link is chosen all the same, as its brackets may have to be closed.
    const bool isLink = completion->kind == Kind::WikiLink || completion->kind == Kind::Heading;
    if (!isLink && isWritten(m_host.surface().store().view(completion->range).toString(), text, completion->kind)) {
        m_dismissed = {completion->anchor, text};
        hide();
        return false;
    }
    choose(text);
    return true;
}

void CaretCompletion::choose(const QString &text)
{
    TextSurface &surface = m_host.surface();
    // What an input method still composes must become ordinary text first. current() then reads
    // the range to replace from the settled text.
    surface.unmarkText();
    const auto completion = current();
    hide();
    if (!completion)
        return;
    // Noted before the text changes, so that an update caused by the insertion doesn't offer the
    // same name again.
    m_dismissed = {completion->anchor, text};
    TextRange replaced = completion->range;
    // With the caret behind "Ol" in "[[Old|label]]", the range grows from 2 to 3 letters, so "Old"
    // is replaced and the label stays.
    if (const auto rest = completion->kind == Kind::WikiLink ? restOfLink().firstMatch(QStringView(surface.text()).sliced(replaced.end())) : std::nullopt)
        replaced.length += rest->text(1).size(); // a name in a link that is there already goes whole
    // The name and the closing brackets are undone together.
    surface.store().beginUndoGroup();
    surface.insertText(completion->kind == Kind::Heading ? inLink(text) : text, replaced);
    if (completion->kind == Kind::WikiLink || completion->kind == Kind::Heading)
        closeLink();
    surface.store().endUndoGroup();
    if (completion->kind == Kind::WikiLink)
        m_linkEnd = surface.selectedRange().location;
}

void CaretCompletion::closeLink()
{
    TextSurface &surface = m_host.surface();
    const qsizetype caret = surface.selectedRange().location;
    // An empty group 1 means that the name ends right at the caret. With "|label]]" behind a caret
    // at 20, it jumps over those 8 signs to 28 and no second pair of brackets is added.
    if (const auto rest = restOfLink().firstMatch(QStringView(surface.text()).sliced(caret)); rest && rest->text(1).isEmpty())
        surface.setSelectedRange({caret + rest->range().length, 0});
    else
        surface.insertText(u"]]"_s);
}

/// "#" right behind a link that was just completed goes on with a heading of that note.
bool CaretCompletion::typed(const QString &text)
{
    // Taken and cleared at once, so only the first text typed after the link can continue it.
    const auto end = std::exchange(m_linkEnd, {});
    TextSurface &surface = m_host.surface();
    const auto marked = surface.markedRange();
    const TextRange place = marked ? TextRange{marked->location, 0} : surface.selectedRange();
    if (!end || place != TextRange{*end, 0} || (text != u"#" && text != u"＃"))
        return false;
    // The text may have changed since. The caret was just found at this place, so first() stays
    // within the text.
    if (!QStringView(surface.text()).first(*end).endsWith(u"]]"))
        return false;
    // The composed sign has to go first, or it would stay behind the link beside the one inserted
    // into it.
    if (marked)
        surface.setMarkedText({}, {});
    // Two back is before the brackets: "[[Note]]" ends at 8, and the sign at 6 makes it
    // "[[Note#]]". A full-width sign is entered as the plain one, which links need.
    surface.insertText(u"#"_s, TextRange{*end - 2, 0});
    return true;
}
