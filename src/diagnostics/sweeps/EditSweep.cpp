#include "base/Characters.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/LetterEdits.h"
#include "core/markdown/WebAddress.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sweeps/Sweeps.h"
#include "diagnostics/sweeps/SweptNote.h"
#include "tools/PrintLine.h"
#include "ui/note-editor/SelectionRules.h"

#include <QApplication>
#include <QClipboard>
#include <QRandomGenerator>

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = InlineSpan::Kind;

namespace {

/// What a reader sees of a note: its letters, and how each looks. Whatever is markup isn't there, nor are line ends, since marks
/// may stand on lines of their own.
struct Seen {
    QString letters;
    QList<quint16> looks;      ///< a bit for each kind of span around the letter
    QList<qsizetype> offsets;  ///< in the note

    qsizetype index(qsizetype offset) const { return std::ranges::lower_bound(offsets, offset) - offsets.begin(); }
    TextRange range(TextRange inNote) const { return TextRange::between(index(inNote.location), index(inNote.end())); }
    Seen part(TextRange range) const { return {letters.sliced(range.location, range.length), looks.sliced(range.location, range.length), {}}; }
    Seen without(TextRange range) const
    {
        Seen rest{letters, looks, {}};
        rest.letters.remove(range.location, range.length);
        rest.looks.remove(range.location, range.length);
        return rest;
    }
    friend bool operator==(const Seen &one, const Seen &other) { return one.letters == other.letters && one.looks == other.looks; }
};

constexpr quint16 bit(Kind kind) { return quint16(1 << int(kind)); }
constexpr quint16 styles = bit(Kind::Bold) | bit(Kind::Italic) | bit(Kind::Code) | bit(Kind::Strike) | bit(Kind::Highlight);
constexpr quint16 codeLine = 1 << 15;

/// Blanks look alike in any style, and marks can't stand beside them.
bool isBlank(QChar unit) { return unit.isSpace(); }

/// A blank that only keeps a backtick in code from the marks.
bool isRoom(QStringView text, const InlineSpan &span, qsizetype at)
{
    const QStringView code = text.sliced(span.open.end(), span.close.location - span.open.end());
    return span.kind == Kind::Code && (at == span.open.end() || at + 1 == span.close.location) && code.startsWith(u' ') && code.endsWith(u' ') && code.contains(u'`');
}

/// What stands in a part of a line with these spans.
void addLetters(Seen &seen, QStringView text, TextRange part, const QList<InlineSpan> &spans, quint16 look = 0)
{
    for (qsizetype at = part.location; at < part.end(); ++at) {
        quint16 looks = look;
        bool isMarkup = false;
        for (const InlineSpan &span : spans) {
            const bool isMark = span.open.contains(at) || span.close.contains(at) || isRoom(text, span, at);
            isMarkup = isMarkup || (isMark && span.kind != Kind::Footnote);
            if (span.range.contains(at) && span.kind != Kind::Escape)
                looks |= bit(span.kind);
        }
        if (isMarkup || text[at] == u'>') // that of a quote, or of what only looks like one
            continue;
        seen.letters += text[at];
        seen.looks += isBlank(text[at]) ? quint16(0) : looks;
        seen.offsets += at;
    }
}

/// Where a line's text begins. Further blanks before the first word count for the marker, too; here they are text.
qsizetype textStart(QStringView text, const StructureLine &line, qsizetype markerEnd)
{
    while (markerEnd > line.start + 1 && isBlank(text[markerEnd - 1]) && isBlank(text[markerEnd - 2]))
        --markerEnd;
    return markerEnd;
}

/// Whether a text is shown as an item or the like by itself.
bool hasMarker(QStringView text) { return DocumentStructure(text).lines.first().kind.marker > 0; }

Seen seen(const EditorContext &context)
{
    Seen seen;
    const QString &text = context.store.text();
    for (const StructureLine &line : context.lines.lines()) {
        if (line.kind.type == StructureLineKind::Fence)
            continue;
        const LineSyntax syntax = context.reveal.syntax(line, {});
        const bool isCode = line.kind.type == StructureLineKind::Code;
        const qsizetype marked = isCode ? line.start : std::min(line.contentEnd(), line.start + line.kind.marker);
        const qsizetype start = isCode ? marked : textStart(text, line, std::max(marked, syntax.marker ? syntax.marker->end() : marked));
        addLetters(seen, text, TextRange::between(start, std::max(start, line.contentEnd())), syntax.spans, isCode ? codeLine : 0);
    }
    return seen;
}

/// The same where markup is text, but for what is drawn otherwise all the same, as a bullet is.
Seen written(const EditorContext &context)
{
    Seen seen;
    for (const StructureLine &line : context.lines.lines()) {
        const auto marker = context.reveal.syntax(line, {}).marker;
        const qsizetype start = marker ? textStart(context.store.text(), line, marker->end()) : line.start;
        addLetters(seen, context.store.text(), TextRange::between(start, line.contentEnd()), {});
    }
    return seen;
}

Seen seenInCell(const QString &text)
{
    Seen seen;
    addLetters(seen, text, {0, text.size()}, InlineAnalyzer::spans(text, {0, text.size()}, true));
    return seen;
}

constexpr std::pair<Command, Kind> styleCommands[] = {{Command::mdBold, Kind::Bold}, {Command::mdItalic, Kind::Italic},
                                                      {Command::mdStrikethrough, Kind::Strike}, {Command::mdHighlight, Kind::Highlight}};

/// With a style switched for a part; nothing where that takes links and the like, which get it with all of them.
std::optional<Seen> styled(Seen text, TextRange part, Kind kind)
{
    bool removes = true;
    for (qsizetype i = part.location; i < part.end(); ++i) {
        if (text.looks[i] & ~(styles & ~bit(Kind::Code)))
            return {};
        removes = removes && (isBlank(text.letters[i]) || text.looks[i] & bit(kind));
    }
    for (qsizetype i = part.location; i < part.end(); ++i) {
        if (!isBlank(text.letters[i]))
            text.looks[i] = removes ? text.looks[i] & ~bit(kind) : text.looks[i] | bit(kind);
    }
    return text;
}

class EditSweep {
public:
    EditSweep(const Sweeps::Note &note, uint seed)
        : m_note(note.text, {0, 0}, note.symbols, note.folder)
        , m_text(m_note.text())
        , m_isWritten(note.symbols == SyntaxReveal::Mode::Always)
        , m_hadTitle(m_note.context().lines.titleLine().has_value())
        , m_said(seen(m_note.context()))
        , m_shown(m_isWritten ? written(m_note.context()) : m_said)
        , m_random(quint32(note.text.size()) + seed)
    {
    }

    void run(int tries)
    {
        using Try = void (EditSweep::*)();
        static constexpr Try all[] = {&EditSweep::deletesWord, &EditSweep::breaksLine, &EditSweep::copies, &EditSweep::deletesSelection,
                                      &EditSweep::styles, &EditSweep::stylesAtCaret, &EditSweep::changesLine, &EditSweep::writesInCell, &EditSweep::typesOver,
                                      &EditSweep::cutsAndPastes, &EditSweep::breaksSelection, &EditSweep::breaksLineOnly, &EditSweep::stylesTwice, &EditSweep::movesText};
        const bool isEdited = hasProse();
        // Where little is prose, the first places may all be elsewhere.
        for (int i = 0; isEdited && (i < tries || (m_tries == 0 && i < 100 * tries)); ++i) {
            (this->*all[m_random.bounded(int(std::size(all)))])();
            takeBack();
        }
    }

    const QMap<QString, QStringList> &faults() const { return m_faults; }
    int tries() const { return m_tries; }
    /// Pictures, tables and code have rules of their own.
    bool hasProse() const { return std::ranges::any_of(m_note.lines(), [this](const StructureLine &line) { return isProse(line.start); }); }

private:
    void takeBack()
    {
        if (m_note.text() == m_text)
            return;
        m_note.perform(u"undo"_s);
        if (m_note.text() == m_text)
            return;
        fault(u"1回では取り消せない"_s, {});
        m_note.editor().replaceWholeText(m_text);
    }

    QString shown(const QString &text, TextRange range) const
    {
        const qsizetype start = std::max<qsizetype>(0, range.location - 40), end = std::min(text.size(), range.end() + 40);
        QString part = text.sliced(start, end - start);
        part.insert(std::min(range.end() - start, part.size()), u'‸');
        if (!range.isEmpty())
            part.insert(range.location - start, u'‸');
        return part.replace(u'\n', u'⏎');
    }

    void fault(const QString &what, const QString &detail)
    {
        m_faults[what].append(m_did + u": 「"_s + shown(m_text, m_selection) + u"」 → 「"_s
                              + shown(m_note.text(), m_note.selection()) + u"」"_s + detail);
    }

    StructureLine lineAt(qsizetype offset) const { return m_note.context().lines.lineAt(offset); }
    bool isProse(qsizetype offset) const
    {
        const StructureLine line = lineAt(offset);
        return !line.codeBlock && line.kind.type != StructureLineKind::Fence && m_note.isText(line) && line.contentLength > 0;
    }

    /// In the text itself: front matter is code.
    qsizetype randomPlace()
    {
        const qsizetype start = std::min(m_note.context().lines.frontMatterEnd(), m_text.size());
        return start + m_random.bounded(int(m_text.size() - start + 1));
    }

    bool placeCaret()
    {
        m_note.view().takeInput();
        m_note.view().setSelectedRange({randomPlace(), 0});
        m_selection = m_note.selection();
        return isProse(m_selection.location);
    }

    /// With the mouse or with keys, which take hidden marks at the end along.
    bool select(qsizetype longest)
    {
        m_note.view().takeInput();
        const qsizetype start = randomPlace();
        const qsizetype length = m_random.bounded(int(std::min(longest, m_text.size() - start) + 1));
        if (length < 12 && m_random.bounded(2)) {
            m_note.view().setSelectedRange({start, 0});
            for (qsizetype i = 0; i < length; ++i)
                m_note.perform(u"moveRightAndModifySelection"_s);
        } else {
            m_note.view().setSelectedRange({start, length});
        }
        m_selection = m_note.selection();
        const StructureLine first = lineAt(m_selection.location);
        const TextRange letters = m_shown.range(m_selection);
        if (first.start < m_selection.location && m_selection.location < first.start + first.kind.marker) // a marker that shows can be cut
            return false;
        if (std::ranges::all_of(m_shown.letters.sliced(letters.location, letters.length), isBlank))
            return false;
        // What is drawn as one has rules of its own.
        for (qsizetype i = m_note.context().lines.lineIndex(m_selection.location); i <= m_note.context().lines.lineIndex(m_selection.end()); ++i) {
            const StructureLine line = m_note.lines()[i];
            const QStringView text = m_note.context().store.view(line.contentRange());
            const bool hasPicture = text.contains(u"!["), hasReference = text.contains(u"]["); // whose brackets are text, and may begin a link
            if (!m_note.isText(line) || m_note.context().lines.isTitle(line) || line.codeBlock || hasPicture || hasReference)
                return false;
        }
        return true;
    }

    void perform(const QString &command)
    {
        m_did = command;
        ++m_tries;
        m_note.perform(command);
    }

    Seen shownNow() const { return m_isWritten ? written(m_note.context()) : seen(m_note.context()); }

    void expect(const Seen &expected, const QString &what) { expect(expected, seen(m_note.context()), what); }
    void expect(const Seen &expected, const Seen &now, const QString &what)
    {
        if (now.letters != expected.letters)
            fault(what + u"（字が違う）"_s, difference(expected, now));
        else if (!std::ranges::equal(now.looks, expected.looks, {}, onlyStyles, onlyStyles))
            fault(what + u"（飾りが違う）"_s, difference(expected, now));
    }

    static QString difference(const Seen &expected, const Seen &now)
    {
        qsizetype at = std::ranges::mismatch(expected.letters, now.letters).in1 - expected.letters.begin();
        if (expected.letters == now.letters)
            at = std::ranges::mismatch(expected.looks, now.looks).in1 - expected.looks.begin();
        return u" 「%1」のはずが「%2」"_s.arg(expected.letters.mid(at, 12), now.letters.mid(at, 12));
    }

    /// What makes the caret's line an item or the like.
    QString lineMarker() const
    {
        const StructureLine line = lineAt(m_note.selection().location);
        return m_note.text().sliced(line.start, line.kind.marker);
    }

    void deletesWord()
    {
        if (!placeCaret())
            return;
        const StructureLine line = lineAt(m_selection.location);
        const TextRange whole = m_shown.range(line.contentRange());
        const qsizetype caret = m_shown.index(m_selection.location) - whole.location;
        const QString letters = m_shown.letters.sliced(whole.location, whole.length);
        const bool forward = m_random.bounded(2);
        const LineSyntax syntax = m_note.context().reveal.syntax(line, {});
        const auto isCut = [this](const InlineSpan &span) { return span.kind == Kind::ImageText && span.range.location <= m_selection.location && m_selection.location <= span.range.end(); };
        if (std::ranges::any_of(syntax.spans, isCut)) // its address would be text from then on
            return;
        if (line.start < m_selection.location && m_selection.location < line.start + line.kind.marker) // it shows, and can be cut
            return;
        // Where the caret has opened up a link, its address is text.
        if (Words::count(forward ? letters.sliced(caret) : letters.first(caret)) == 0 || !syntax.atoms.isEmpty() || (!m_isWritten && !m_note.context().reveal.revealedSpans().isEmpty()))
            return;
        const qsizetype to = forward ? Words::nextEnd(letters, caret) : Words::previousStart(letters, caret);
        const TextRange word = TextRange::between(std::min(to, caret), std::max(to, caret));
        const qsizetype first = m_shown.offsets[whole.location + word.location], last = m_shown.offsets[whole.location + word.end() - 1];
        if (QStringView(m_text).sliced(first, last - first).contains(u'>')) // counts for no letter, but parts words
            return;
        const QString before = lineMarker();
        perform(forward ? u"deleteWordForward"_s : u"deleteWordBackward"_s);
        // What stays may be an item.
        if (const QString now = lineMarker(); now.isEmpty() || now == before || !(m_isWritten || before.isEmpty()))
            expect(m_shown.without(word.shifted(whole.location)), shownNow(), u"単語"_s);
    }

    void breaksLine()
    {
        if (breaks(u"insertNewline"_s))
            joinsAgain();
    }

    /// Without an item's marker on the next line.
    void breaksLineOnly()
    {
        m_needsItemAlone = true;
        breaks(u"insertLineBreak"_s);
        m_needsItemAlone = false;
    }

    bool breaks(const QString &command)
    {
        if (!placeCaret())
            return false;
        const StructureLine line = lineAt(m_selection.location);
        // What follows may be an item by itself.
        const qsizetype place = LetterEdits::partingAt({m_text, m_note.context().lines.structure(), m_note.context().lines.titleLine()}, m_selection.location).place;
        const QStringView rest = QStringView(m_text).sliced(place, line.contentEnd() - place);
        const TextRange letters = m_said.range(line.contentRange());
        const bool hasPicture = m_note.context().store.view(line.contentRange()).contains(u"![");
        if (std::ranges::all_of(m_said.letters.sliced(letters.location, letters.length), isBlank) || hasPicture || hasMarker(rest))
            return false;
        // A marker that shows can be cut.
        if ((m_isWritten || m_needsItemAlone) && m_selection.location < line.start + line.kind.marker)
            return false;
        if (m_needsItemAlone && endsInItemWithMore()) // a plain line follows
            return false;
        // An indented quote is text, and yet goes on.
        if (line.kind.marker == 0 && m_note.context().store.view(line.contentRange()).trimmed().startsWith(u'>'))
            return false;
        // An empty line ends a style that runs over it: its marks are text from then on.
        const auto runsOver = [&line](const InlineSpan &span) { return span.open.isEmpty() != span.close.isEmpty() && (span.open.isEmpty() ? span.range.location == line.start : span.range.end() == line.contentEnd()); };
        if ((place == line.start || place == line.contentEnd()) && std::ranges::any_of(m_note.context().reveal.inlineSpans(line), runsOver))
            return false;
        perform(command);
        // The next item has as many blanks behind its marker as this one.
        Seen expected = m_said;
        const QString marker = m_text.sliced(line.start, EditedText::leadLength(m_note.context().store.view(line.contentRange())));
        const qsizetype blanks = marker.size() - std::max<qsizetype>(0, std::ranges::find_if_not(marker.rbegin(), marker.rend(), isBlank).base() - marker.begin());
        if (line.kind.isListItem() && !m_needsItemAlone && blanks > 1) {
            expected.letters.insert(m_said.index(place), QString(blanks - 1, u' '));
            expected.looks.insert(m_said.index(place), blanks - 1, 0);
        }
        expect(expected, u"改行"_s);
        return true;
    }

    /// What Return has divided, from either side.
    void joinsAgain()
    {
        const qsizetype lines = m_text.count(u'\n');
        const QString divided = m_note.text();
        if (divided.count(u'\n') != lines + 1)
            return;
        const bool forward = m_random.bounded(2) || lineAt(m_selection.location).kind.type == StructureLineKind::Heading; // whose marker can be cut
        if (forward)
            m_note.view().setSelectedRange({lineAt(m_note.selection().location).start - 1, 0});
        for (int i = 0; i < 60 && m_note.text().count(u'\n') > lines; ++i) // a marker goes level by level
            m_note.perform(forward ? u"deleteForward"_s : u"deleteBackward"_s);
        if (m_note.text() != m_text)
            fault(forward ? u"改行して ⌦ でつなぐ"_s : u"改行して ⌫ でつなぐ"_s, u" 改行の後「%1」"_s.arg(shown(divided, m_selection)));
        m_note.editor().replaceWholeText(m_text);
    }

    void copies()
    {
        if (!select(120))
            return;
        const Seen copied = m_shown.part(m_shown.range(m_selection));
        const bool beginsQuote = m_text.sliced(m_selection.location).trimmed().startsWith(u'>'); // its sign counts for no letter
        const StructureLine last = lineAt(m_selection.end());
        const QStringView lastPart = QStringView(m_text).sliced(last.start, m_selection.end() - last.start);
        const bool endsInLead = last.start > m_selection.location && std::ranges::all_of(lastPart, [](QChar unit) { return isBlank(unit) || unit == u'>'; });
        // It would begin or end an item where it is pasted, or be a link.
        const DocumentStructure longer(QString(m_text + u"\n\nx"_s));
        const bool endsInCode = longer.lines[longer.lines.size() - 1].codeBlock.has_value(); // where all is pasted as letters
        if (beginsQuote || endsInLead || endsInCode || hasMarker(copied.letters) || WebAddress::isWeb(copied.letters.trimmed()))
            return;
        perform(u"copy"_s);
        m_note.view().setSelectedRange({m_text.size(), 0});
        m_note.view().store().beginUndoGroup();
        m_note.paste(u"\n\n"_s);
        m_note.view().readSelection(*QApplication::clipboard()->mimeData());
        m_note.view().store().endUndoGroup();
        const Seen now = shownNow();
        const bool staysFirst = now.letters.startsWith(m_shown.letters);
        const Seen pasted = staysFirst ? now.part(TextRange::between(m_shown.letters.size(), now.letters.size())) : now;
        if (pasted.letters != copied.letters)
            fault(u"コピー（字が違う）"_s, difference(copied, pasted));
        else if (!std::ranges::equal(pasted.looks, copied.looks, {}, onlyStyles, onlyStyles))
            fault(u"コピー（飾りが違う）"_s, {});
    }
    static quint16 onlyStyles(quint16 look) { return look & ::styles; }

    /// The marker of the line that stays of the selected ones: lines go with theirs when they go from their text's start on.
    qsizetype keptMarker() const
    {
        const StructureLine first = lineAt(m_selection.location), last = lineAt(m_selection.end());
        return SelectionRules::isAtTextStart(m_note.context(), first, m_selection.location) ? last.kind.marker : first.kind.marker;
    }
    /// What stays of a line may be an item by itself, or a heading below it the title, whose marker never shows.
    bool becameItem(qsizetype marker) const
    {
        const bool hasBecomeTitle = m_isWritten && !m_hadTitle && m_note.context().lines.titleLine();
        return lineAt(m_note.selection().location).kind.marker > marker || hasBecomeTitle;
    }

    /// An item that joins a text, or loses its marker, leaves what is indented below it, such as code, without one.
    bool joinsItemWithMore() const
    {
        const StructureLine last = lineAt(m_selection.end());
        return endsInItemWithMore() && m_selection.location < last.start + last.kind.marker;
    }
    bool endsInItemWithMore() const
    {
        const StructureLine last = lineAt(m_selection.end());
        const QStringView below = QStringView(m_text).mid(last.end()).trimmed();
        return last.kind.isListItem() && !below.isEmpty() && isBlank(*(below.data() - 1)) && *(below.data() - 1) != u'\n';
    }

    /// A quote without an empty line below it goes on with a callout, which is none in it.
    bool joinsQuotes() const
    {
        const LiveStructure &lines = m_note.context().lines;
        const auto next = lines.lineBeside(lines.lineIndex(m_selection.end()), 1);
        return m_selection.end() == lineAt(m_selection.end()).contentEnd() && next && next->callout && lineAt(m_selection.location).kind.type == StructureLineKind::Quote;
    }

    /// Marks whose other half stands in another line are text, as around code, and become marks when the lines are joined.
    bool joinsMarks() const
    {
        const StructureLine first = lineAt(m_selection.location), last = lineAt(m_selection.end());
        const qsizetype head = m_selection.location - first.start;
        const QString joined = m_text.sliced(first.start, head) + m_text.sliced(m_selection.end(), last.contentEnd() - m_selection.end());
        const auto isLetter = [this](qsizetype offset) { return std::ranges::binary_search(m_said.offsets, offset); };
        return first.start != last.start && std::ranges::any_of(InlineAnalyzer::spans(joined, {0, joined.size()}, true), [&](const InlineSpan &span) {
            return !span.open.isEmpty() && !span.close.isEmpty() && span.open.end() <= head && head <= span.close.location && isLetter(first.start + span.open.location)
                && isLetter(m_selection.end() + span.close.location - head);
        });
    }

    void deletesSelection()
    {
        if (!select(120) || joinsItemWithMore() || joinsQuotes() || joinsMarks())
            return;
        const qsizetype marker = keptMarker();
        const Seen rest = m_shown.without(m_shown.range(m_selection));
        perform(m_random.bounded(2) ? u"deleteBackward"_s : u"cut"_s);
        // What stays of a second style joins the first.
        if (const Seen now = shownNow(); now.letters != rest.letters && !becameItem(marker))
            fault(u"選んだ所を消す"_s, difference(rest, now));
    }

    void typesOver()
    {
        if (!select(60) || joinsQuotes() || joinsMarks() || joinsItemWithMore())
            return;
        const TextRange replaced = m_shown.range(m_selection);
        Seen rest = m_shown.without(replaced);
        rest.letters.insert(replaced.location, u'y');
        m_did = u"「y」"_s;
        ++m_tries;
        m_note.view().insertText(u"y"_s); // an "x" could tick a task
        if (const Seen now = shownNow(); now.letters != rest.letters)
            fault(u"選んだ所に打つ"_s, difference(rest, now));
    }

    void breaksSelection()
    {
        if (!select(60) || joinsQuotes() || endsInItemWithMore()) // a plain line follows
            return;
        const StructureLine last = lineAt(m_selection.end());
        const bool cutsMarker = last.start < m_selection.end() && m_selection.end() < last.start + last.kind.marker;
        const TextRange rest = m_said.range(TextRange::between(m_selection.end(), last.contentEnd()));
        // Where it shows, markup can be cut, and a sign come to stand behind a backslash.
        const bool cutsSign = m_isWritten && (cutsMarkup(m_selection.location) || cutsMarkup(m_selection.end()) || QStringView(m_text).first(m_selection.location).endsWith(u'\\'));
        const bool beginsQuote = QStringView(m_text).sliced(m_selection.end()).trimmed().startsWith(u'>'); // its sign counts for no letter
        if (cutsMarker || cutsSign || beginsQuote || hasMarker(m_said.letters.sliced(rest.location, rest.length)))
            return;
        const Seen left = m_said.without(m_said.range(m_selection));
        perform(u"insertNewline"_s);
        expect(left, u"選んだ所で改行"_s);
    }

    /// Anything at all, also what is drawn as one: pasted where it was, it is what it was.
    void cutsAndPastes()
    {
        m_note.view().takeInput();
        const qsizetype start = randomPlace(), rest = m_text.size() - start;
        const qsizetype longest[] = {20, 400, rest};
        m_note.view().setSelectedRange({start, m_random.bounded(int(std::min(longest[m_random.bounded(3)], rest) + 1))});
        m_selection = m_note.selection();
        if (m_selection.isEmpty())
            return;
        const bool isCut = m_random.bounded(2);
        perform(isCut ? u"cut"_s : u"copy"_s);
        if (!isCut)
            m_note.perform(u"deleteBackward"_s);
        const QString left = m_note.text();
        perform(u"paste"_s);
        if (m_note.text() != m_text)
            fault(u"切って貼る"_s, {});
        if (left == m_text)
            return;
        m_note.perform(u"undo"_s);
        if (m_note.text() != left)
            fault(u"貼ったことだけを取り消せない"_s, {});
    }

    void styles()
    {
        const auto beginsItem = [this] { // whose marker gets no style, nor does a callout's sign where it is text
            const QStringView chosen = QStringView(m_text).mid(m_selection.location, 8);
            const StructureLine line = lineAt(m_selection.location);
            return hasMarker(chosen) || chosen.startsWith(u'>') || m_selection.location < line.start + EditedText::leadLength(m_note.context().store.view(line.contentRange()));
        };
        if (!select(30) || lineAt(m_selection.location).start != lineAt(m_selection.end()).start || beginsItem())
            return;
        const auto &[command, kind] = styleCommands[m_random.bounded(int(std::size(styleCommands)))];
        const auto expected = styled(m_said, m_said.range(m_selection), kind);
        const StructureLine line = lineAt(m_selection.location);
        const bool takesLineBreak = m_selection.end() == line.contentEnd() && m_text[line.contentEnd() - 1] == u'\\'; // it stays behind the marks
        if (!expected || takesLineBreak || (m_isWritten && cutsMarkup(m_note.context().reveal.inlineSpans(line), m_selection)))
            return;
        perform(CommandTable::name(command));
        expect(*expected, u"書式"_s);
    }

    /// Off and on again, or on and off, a style leaves all as it was.
    void stylesTwice()
    {
        static constexpr std::pair<Command, Kind> code{Command::mdInlineCode, Kind::Code};
        if (!select(30) || lineAt(m_selection.location).start != lineAt(m_selection.end()).start || m_isWritten)
            return;
        const TextRange letters = m_said.range(m_selection);
        const StructureLine line = lineAt(m_selection.location);
        const int index = m_random.bounded(int(std::size(styleCommands)) + 1);
        const auto &[command, kind] = index == int(std::size(styleCommands)) ? code : styleCommands[index];
        const quint16 first = m_said.looks.value(letters.location);
        // Links and the like take a style as a whole, and no style begins or ends in code.
        const auto isAlike = [&](quint16 look) { return look == first; };
        const bool hasEdge = isBlank(m_said.letters[letters.location]) || isBlank(m_said.letters[letters.end() - 1]);
        const bool isUniform = !(first & ~::styles) && (kind == Kind::Code || !(first & bit(Kind::Code))) && std::all_of(m_said.looks.begin() + letters.location, m_said.looks.begin() + letters.end(), isAlike);
        const QStringView chosen = QStringView(m_text).mid(m_selection.location, 8);
        if (hasEdge || !isUniform || hasMarker(chosen) || m_selection.location < line.start + EditedText::leadLength(m_note.context().store.view(line.contentRange())))
            return;
        m_note.view().store().beginUndoGroup();
        perform(CommandTable::name(command));
        m_note.perform(CommandTable::name(command));
        m_note.view().store().endUndoGroup();
        expect(m_said, u"書式を2度"_s);
    }

    /// Cut here and pasted there, words are the same, and so is all around.
    void movesText()
    {
        if (!select(40) || lineAt(m_selection.location).start != lineAt(m_selection.end()).start || m_isWritten)
            return;
        const StructureLine first = lineAt(m_selection.location);
        if (m_selection.location < first.start + EditedText::leadLength(m_note.context().store.view(first.contentRange()))) // the marker goes along
            return;
        const Seen words = m_said.part(m_said.range(m_selection));
        const TextRange source = m_selection, line = lineAt(source.location).contentRange();
        const qsizetype place = randomPlace();
        const StructureLine target = lineAt(place);
        const bool isInText = isProse(place) && place >= target.start + EditedText::leadLength(m_note.context().store.view(target.contentRange())) && !target.kind.isTable();
        const bool hasPicture = m_note.context().store.view(target.contentRange()).contains(u"!["); // a link may begin behind the "!"
        if (!isInText || hasPicture || line.contains(TextRange{place, 0}) || hasMarker(words.letters) || WebAddress::isWeb(words.letters.trimmed()) || m_note.context().lines.isTitle(target))
            return;
        const qsizetype at = m_said.index(place), marker = keptMarker();
        Seen expected = m_said.without(m_said.range(source));
        expected.letters.insert(at > m_said.index(source.location) ? at - words.letters.size() : at, words.letters);
        m_note.view().store().beginUndoGroup();
        perform(u"cut"_s);
        const bool isItem = becameItem(marker);
        m_note.view().setSelectedRange({place > source.location ? m_note.text().size() - (m_text.size() - place) : place, 0});
        m_note.perform(u"paste"_s);
        m_note.view().store().endUndoGroup();
        if (const Seen now = seen(m_note.context()); now.letters != expected.letters && !isItem)
            fault(u"切って別の所に貼る"_s, difference(expected, now));
    }

    bool cutsMarkup(qsizetype place) const
    {
        return std::ranges::any_of(m_note.context().reveal.inlineSpans(lineAt(place)), [place](const InlineSpan &span) {
            const bool goesOn = span.close.isEmpty() && !span.open.isEmpty() && place == span.range.end(); // in the next line
            return span.range.location < place && (place < span.range.end() || goesOn);
        });
    }

    /// Where it shows, a selection may hold half of a link's.
    static bool cutsMarkup(const QList<InlineSpan> &spans, TextRange selection)
    {
        return std::ranges::any_of(spans, [selection](const InlineSpan &span) { return !(bit(span.kind) & ::styles & ~bit(Kind::Code)) && selection.intersects(span.range); });
    }

    void stylesAtCaret()
    {
        if (!placeCaret())
            return;
        perform(u"mdBold"_s);
        expect(m_said, u"カーソルの書式"_s);
        if (m_note.text() != m_text)
            fault(u"カーソルの書式（本文が変わる）"_s, {});
        m_note.view().setSelectedRange({0, 0});
    }

    void changesLine()
    {
        static const QString commands[] = {u"mdHeading2"_s, u"mdBulletList"_s, u"mdNumberedList"_s, u"mdTaskList"_s, u"mdQuote"_s, u"insertTab"_s, u"insertBacktab"_s};
        if (!placeCaret() || lineAt(m_selection.location).kind.type != StructureLineKind::Bullet)
            return;
        perform(commands[m_random.bounded(int(std::size(commands)))]);
        // Its indentation may show now, and in the classic editor its sign, when it is quoted.
        const auto words = [](Seen text) { return text.letters.removeIf([](QChar unit) { return isBlank(unit) || unit == u'-'; }); };
        if (const Seen now = seen(m_note.context()); words(now) != words(m_said))
            fault(u"行の形"_s, difference(m_said, now));
    }

    /// Opens a random cell; nothing where the note has no table.
    TextSurface *openCell()
    {
        QList<DrawnTable *> tables;
        for (const PlacedBlock &placed : m_note.context().blocks.all()) {
            if (auto *table = dynamic_cast<DrawnTable *>(placed.block.get()))
                tables += table;
        }
        if (tables.isEmpty())
            return nullptr;
        DrawnTable &table = *tables[m_random.bounded(int(tables.size()))];
        const MarkdownTable &cells = table.table();
        const TableEditor::Cell cell{m_random.bounded(int(cells.rows.size())), m_random.bounded(int(cells.aligns.size()))};
        return m_note.editor().tables().open(table, cell, TableEditor::Caret::End) ? m_note.editor().tables().cellText() : nullptr;
    }

    /// There, markup always shows.
    void writesInCell()
    {
        TextSurface *cell = openCell();
        if (!cell || cell->text().isEmpty())
            return;
        const QString text = cell->text();
        const int start = m_random.bounded(int(text.size())), length = 1 + m_random.bounded(int(text.size()) - start);
        cell->setSelectedRange({start, length});
        const TextRange chosen = cell->selectedRange();
        m_selection = m_note.selection();
        const Seen said = seenInCell(text);
        if (m_random.bounded(2)) {
            const auto &[command, kind] = styleCommands[m_random.bounded(int(std::size(styleCommands)))];
            const auto expected = styled(said, said.range(chosen), kind);
            if (!expected || said.range(chosen).isEmpty() || cutsMarkup(InlineAnalyzer::spans(text, {0, text.size()}, true), chosen))
                return;
            perform(CommandTable::name(command));
            expect(*expected, seenInCell(cell->text()), u"セルの書式「%1」→「%2」"_s.arg(text, cell->text()));
        } else {
            perform(u"copy"_s);
            perform(u"deleteBackward"_s);
            perform(u"paste"_s);
            if (cell->text() != text)
                fault(u"セルで切って貼る"_s, u"「%1」→「%2」"_s.arg(text, cell->text()));
        }
        m_note.editor().tables().leave(true);
    }

    SweptNote m_note;
    const QString m_text;
    const bool m_isWritten; ///< Markup shows.
    const bool m_hadTitle;
    const Seen m_said;      ///< Without markup.
    const Seen m_shown;
    QRandomGenerator m_random;
    bool m_needsItemAlone = false;
    TextRange m_selection;
    QString m_did;
    int m_tries = 0;
    QMap<QString, QStringList> m_faults;
};

} // namespace

void Sweeps::edit(const Note &note, int tries, uint seed)
{
    SelfTest::check(u"編集の総当たり（%1）"_s.arg(note.name), [&] {
        EditSweep sweep(note, uint(tries) + seed);
        sweep.run(tries);
        qsizetype count = 0;
        for (auto kind = sweep.faults().begin(); kind != sweep.faults().end(); ++kind) {
            count += kind->size();
            for (const QString &fault : kind->first(std::min<qsizetype>(5, kind->size())))
                printLine(u"      ✗ %1 %2"_s.arg(kind.key(), fault));
        }
        SelfTest::report(u"編集の総当たり（%1）: %2 回試して、見えるとおり"_s.arg(note.name).arg(sweep.tries()), count == 0 && (sweep.tries() > 0 || !sweep.hasProse()), u"%1 回違った"_s.arg(count));
    });
}
