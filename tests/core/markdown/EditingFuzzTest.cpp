/*
 * Throws random Markdown and selections at the editing commands and looks for answers that lose
 * text, point outside it or never settle. From one seed, fuzz() draws a note, a selection and a
 * command, then gives that command up to ten times, feeding it the text and selection of its last
 * answer while fault() judges the step. styleAtRandom() toggles inline styles on one line and
 * compares what Letters reads back with a bit mask per unit. Both return an empty string or a
 * report, and the test slots print the shortest reports. A new draw or table entry changes what
 * existing seeds mean.
 */
#include "core/markdown/Callouts.h"
#include "core/markdown/CodeBlocks.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/FootnoteEditing.h"
#include "core/markdown/FormatState.h"
#include "core/markdown/HorizontalRule.h"
#include "core/markdown/InlineFormatting.h"
#include "core/markdown/InlineStyles.h"
#include "core/markdown/InlineWrapping.h"
#include "core/markdown/Letters.h"
#include "core/markdown/LineTransforms.h"
#include "core/markdown/LinkEditing.h"
#include "core/markdown/ReturnKey.h"
#include "core/markdown/TitleLine.h"

#include <QElapsedTimer>
#include <QTest>

#include <algorithm>
#include <random>

using namespace Qt::StringLiterals;

namespace {

using Random = std::mt19937_64;

// Gives 0 to end - 1, so below(random, 9) is 0 to 8; when end isn't positive it gives 0 and draws
// nothing. A plain remainder yields the same numbers with every standard library, which
// std::uniform_int_distribution doesn't promise.
qsizetype below(Random &random, qsizetype end)
{
    return end > 0 ? qsizetype(random() % quint64(end)) : 0;
}

// The list mustn't be empty, as index 0 would be read all the same. An entry that is listed
// several times is drawn that much more often.
template<typename List>
auto pick(Random &random, const List &list)
{
    return list[below(random, qsizetype(std::size(list)))];
}

/// A note of lines and markup at random; what the user wrote is everything that isn't ASCII.
QString randomNote(Random &random)
{
    // Three empty entries make plain lines likelier. Some others sit at a limit: nine digits are
    // the longest list number CommonMark allows, and seven # are one too many for a heading.
    static const QString starts[] = {u""_s, u""_s, u""_s, u"- "_s, u"* "_s, u"- [ ] "_s, u"- [x] "_s, u"1. "_s, u"2. "_s, u"9) "_s,
                                     u"999999999. "_s, u"\t- "_s, u"  1. "_s, u"\t3. "_s, u"    "_s, u"> "_s, u">"_s, u"> > "_s,
                                     u"> [!NOTE] "_s, u"> [!TIP]"_s, u"# "_s, u"## "_s, u"####### "_s, u"| "_s, u"```"_s, u"````"_s,
                                     u"~~~"_s, u"---"_s, u"****"_s, u"[^1]: "_s, u"#"_s};
    // The emoji are surrogate pairs, one of them two pairs with a joiner, so a careless offset can
    // land inside a character. Letters beyond ASCII in the link, image and tag let written()
    // notice when a target gets lost.
    static const QString pieces[] = {u"あ"_s, u"漢字"_s, u"👩‍👧"_s, u"😀"_s, u"é"_s, u"か\u3099"_s, u"う"_s, u"い"_s, u" "_s, u" "_s, u"\u3000"_s,
                                     u"*"_s, u"**"_s, u"***"_s, u"_"_s, u"__"_s, u"~~"_s, u"=="_s, u"`"_s, u"``"_s, u"\\"_s, u"[^1]"_s,
                                     u"[^a]"_s, u"[あ](い.md)"_s, u"[["_s, u"]]"_s, u"![う](え.png)"_s, u"https://example.com/a_b"_s,
                                     u"#旅"_s, u"|"_s, u"-"_s, u"1."_s, u"~"_s, u"="_s, u"("_s, u")"_s};
    // Six of the ten are a plain line feed. U+2028 and U+2029 are white space to QChar, so
    // written() passes over them and a command may drop one.
    static const QString ends[] = {u"\n"_s, u"\n"_s, u"\n"_s, u"\n"_s, u"\n"_s, u"\n"_s, u"\n\n"_s, u"\r\n"_s, u"\u2028"_s, u"\u2029"_s};

    QString note = pick(random, QStringList{u""_s, u"# 題\n"_s, u"\n# 題\n\n"_s, u"---\ntags: [旅]\n---\n# 題\n"_s});
    for (qsizetype line = below(random, 9); line > 0; --line) {
        note += pick(random, starts);
        for (qsizetype piece = below(random, 8); piece > 0; --piece)
            note += pick(random, pieces);
        note += pick(random, ends);
    }
    // About half of the notes that end in a line feed lose it, so that the last line is tested
    // with and without an end. After "\r\n" a lone "\r" remains.
    if (random() % 2 && note.endsWith(u'\n'))
        note.chop(1);
    return note;
}

// About half are carets, and the others may be empty too. Offsets count UTF-16 units and aren't
// checked, so a command may be handed a selection that starts or ends inside a surrogate pair. In
// a text of 10 units, a start of 4 allows lengths of 0 to 6.
TextRange randomSelection(Random &random, const QString &text)
{
    const qsizetype start = below(random, text.size() + 1);
    return {start, random() % 2 ? 0 : below(random, text.size() - start + 1)};
}

using Answer = std::optional<EditResult>;

// One command with the promise it is held to. An entry that names no promise gets Any, which still
// demands that the ranges are valid and no text is lost.
struct Command {
    QString name;
    // An empty answer means the command doesn't apply; fuzz() then ends the run without a fault.
    std::function<Answer(TextRange, const QString &, bool hasTitle)> run;
    enum Promise {
        Any,
        Alternates, ///< given again and again, it goes to and fro between two texts
        Styles,     ///< the same, and code blocks stay what they are
        Moves,      ///< lines change places
    } promise = Any;
};

// The marker is captured by value, since the function outlives this call inside the static table.
Command inlineCommand(const QString &name, const QString &marker)
{
    return {name, [marker](TextRange s, const QString &t, bool h) { return InlineWrapping::toggleStyle(marker, s, t, h); }, Command::Styles};
}

const std::vector<Command> &commands()
{
    using Kind = ListContinuation::Kind;
    // fuzz() picks by index, so adding, removing or reordering entries gives a seed another
    // command. The names matter as well: fault() compares them with "code block" and "code" to
    // make its exceptions.
    static const std::vector<Command> commands = {
        inlineCommand(u"bold"_s, u"**"_s), inlineCommand(u"italic"_s, u"*"_s), inlineCommand(u"strike"_s, u"~~"_s),
        inlineCommand(u"highlight"_s, u"=="_s), inlineCommand(u"code"_s, u"`"_s),
        {u"newline"_s, [](TextRange s, const QString &t, bool h) { return ReturnKey::newline(s, t, DocumentStructure(t, TitleLine::frontMatterEnd(t)), h); }},
        {u"tab"_s, [](TextRange s, const QString &t, bool h) { return LineTransforms::shiftItems(1, s, t, h); }},
        {u"backtab"_s, [](TextRange s, const QString &t, bool h) { return LineTransforms::shiftItems(-1, s, t, h); }},
        {u"heading"_s, [](TextRange s, const QString &t, bool h) { return LineTransforms::setHeading(2, s, t, h); }, Command::Alternates},
        {u"body text"_s, [](TextRange s, const QString &t, bool h) { return LineTransforms::setHeading(0, s, t, h); }, Command::Alternates},
        {u"bullets"_s, [](TextRange s, const QString &t, bool h) { return LineTransforms::toggleList(Kind::Bullet, s, t, h); }, Command::Alternates},
        {u"numbers"_s, [](TextRange s, const QString &t, bool h) { return LineTransforms::toggleList(Kind::Ordered, s, t, h); }, Command::Alternates},
        {u"tasks"_s, [](TextRange s, const QString &t, bool h) { return LineTransforms::toggleList(Kind::Task, s, t, h); }, Command::Alternates},
        {u"check"_s, LineTransforms::toggleTaskCheck, Command::Alternates},
        {u"quote"_s, LineTransforms::toggleQuote, Command::Alternates},
        {u"up"_s, [](TextRange s, const QString &t, bool h) { return LineTransforms::moveLines(true, s, t, h); }, Command::Moves},
        {u"down"_s, [](TextRange s, const QString &t, bool h) { return LineTransforms::moveLines(false, s, t, h); }, Command::Moves},
        {u"code block"_s, CodeBlocks::toggle, Command::Alternates},
        {u"callout"_s, [](TextRange s, const QString &t, bool h) { return Callouts::change({}, s, t, h); }, Command::Alternates},
        {u"warning"_s, [](TextRange s, const QString &t, bool h) { return Callouts::change(u"WARNING"_s, s, t, h); }},
        {u"rule"_s, HorizontalRule::insert},
        {u"link"_s, [](TextRange s, const QString &t, bool) { return LinkEditing::link(s, t); }},
        {u"wiki link"_s, [](TextRange s, const QString &t, bool) { return LinkEditing::wikiLink(s, t); }},
        {u"footnote"_s, FootnoteEditing::insert},
    };
    return commands;
}

// True between the halves of a surrogate pair and between "\r" and "\n": in "a\r\n" offset 2
// splits, while 0 and 3 are the text's edges and never do. A letter and its combining mark may be
// parted.
bool splitsCharacter(const QString &text, qsizetype offset)
{
    if (offset <= 0 || offset >= text.size())
        return false;
    return (text[offset].isLowSurrogate() && text[offset - 1].isHighSurrogate()) || (text[offset] == u'\n' && text[offset - 1] == u'\r');
}

// A caret at the very end is allowed, since end() may equal the size. Both ends are tested for a
// split character.
bool liesWithin(TextRange range, const QString &text)
{
    return range.location >= 0 && range.length >= 0 && range.end() <= text.size() && !splitsCharacter(text, range.location)
        && !splitsCharacter(text, range.end());
}

/// What the user wrote, in order, or sorted where lines may change places.
QString written(const QString &text, bool sorted)
{
    QString result;
    for (const QChar unit : text) {
        if (unit.unicode() >= 0x80 && !unit.isSpace())
            result += unit;
    }
    // Sorting compares which units there are and not their order. It tears surrogate pairs apart,
    // which does no harm as the result is only compared.
    if (sorted)
        std::ranges::sort(result);
    return result;
}

// The fences and code lines in order, without their line ends. Two texts with equal lists have the
// same code, whatever happened to the lines around it.
QStringList codeLines(const QString &text)
{
    QStringList code;
    for (const StructureLine &line : DocumentStructure(text, TitleLine::frontMatterEnd(text)).lines) {
        if (line.kind.type == StructureLineKind::Fence || line.kind.type == StructureLineKind::Code)
            code += text.sliced(line.start, line.contentLength);
    }
    return code;
}

/// What is wrong with an answer; empty when nothing is.
QString fault(const Command &command, QString before, TextRange selection, const EditResult &answer, const QString &after)
{
    // The edit is measured against the text it is applied to, the selection below against the text
    // that results; swapping them would reject a caret behind newly typed text.
    if (answer.edit && !liesWithin(answer.edit->range, before))
        return u"the edit lies outside the text or cuts a character"_s;
    if (!liesWithin(answer.selection, after))
        return u"the selection lies outside the text or cuts a character"_s;
    // The name of a code block's language goes with its fences.
    const auto code = CodeBlocks::closedAt(selection.location, before);
    // Removing a block drops its opening fence with whatever stands behind the ticks, such as
    // "```あ". Taking that out of the copy keeps あ from being counted as lost. A text that didn't
    // get shorter gets no such allowance.
    if (command.name == u"code block" && code && after.size() < before.size())
        before.remove(code->open.location, code->open.length);
    const bool moves = command.promise == Command::Moves;
    if (written(before, moves) != written(after, moves))
        return u"text is lost"_s;
    // An empty pair at a caret stands only until something is typed into it.
    if (command.promise == Command::Styles && !selection.isEmpty() && command.name != u"code" && codeLines(before) != codeLines(after))
        return u"code blocks aren't what they were"_s;
    return {};
}

// Returns an empty string or a report with the seed, which leads to the same note, selection and
// command when passed in again.
QString fuzz(quint64 seed)
{
    Random random(seed);
    const QString note = randomNote(random);
    const TextRange selection = randomSelection(random, note);
    const Command &command = commands()[size_t(below(random, qsizetype(commands().size())))];
    // Three notes in four are treated as having a title, whatever their first line is.
    const bool hasTitle = random() % 4;
    QStringList texts = {note};
    TextRange current = selection;
    QString problem;
    for (int times = 0; times < 10 && problem.isEmpty(); ++times) {
        // A reference into the list: don't use it after the append below, which may move the
        // elements.
        const QString &before = texts.back();
        // The result isn't looked at; the call merely has to survive the same input as the
        // command.
        FormatState::inspect(current, before, hasTitle);
        const Answer answer = command.run(current, before, hasTitle);
        if (!answer)
            break;
        // fault() makes this test too, but it needs the finished text, and a bad range must not be
        // applied to get it.
        if (answer->edit && !liesWithin(answer->edit->range, before)) {
            problem = u"the edit lies outside the text or cuts a character"_s;
            break;
        }
        // An answer without an edit only sets the selection, so the text stays.
        const QString after = answer->edit ? answer->edit->appliedTo(before) : before;
        problem = fault(command, before, current, *answer, after);
        // Appended even when a problem was found, so that the report ends with the faulty text.
        texts += after;
        current = answer->selection;
        // Stray markers may go one by one, but none may be added each time.
        const bool alternates = command.promise == Command::Alternates || command.promise == Command::Styles;
        // texts[n] is the text after n commands. At times 8 the list holds ten texts, so the ninth
        // is compared with the seventh: a command that goes to and fro has the same text there. A
        // shorter one passes, as stray markers may still be going.
        if (problem.isEmpty() && alternates && times >= 8 && after != texts[texts.size() - 3]
            && after.size() >= texts[texts.size() - 3].size())
            problem = u"it doesn't come to rest"_s;
    }
    if (problem.isEmpty())
        return {};
    QString report;
    // The temporary QDebug is gone at the end of this statement, and by then all its output has
    // reached the string.
    QDebug(&report) << "seed" << seed << command.name << problem << "selection" << selection.location << selection.length << "title"
                    << hasTitle << texts;
    return report;
}

/// Styles one line again and again, beside a model that only knows which letters have which style.
QString styleAtRandom(quint64 seed)
{
    Random random(seed);
    QString letters;
    // Two to ten characters. An emoji adds two units, and the model, the places and the loops
    // below count units.
    for (qsizetype count = 2 + below(random, 9); count > 0; --count)
        letters += pick(random, QStringList{u"あ"_s, u"漢"_s, u"a"_s, u"b"_s, u"😀"_s, u"。"_s, u"（"_s, u"."_s, u" "_s, u"\u3000"_s});
    // The lead stays out of the letters and the model; read() starts behind it, so a list or quote
    // marker must survive the styling.
    const QString lead = pick(random, QStringList{u""_s, u"- "_s, u"> "_s, u"1. "_s});
    QString text = lead + letters;
    QList<int> model(letters.size());
    QStringList texts = {text};
    // Captures by reference, so each call reads the text as it is by then.
    const auto read = [&] { return Letters::read(text, TextRange::between(lead.size(), text.size()), {}).letters; };
    for (int times = 0; times < 6; ++times) {
        const auto line = read();
        const qsizetype first = below(random, letters.size());
        const qsizetype last = first + below(random, letters.size() - first);
        const auto isWhite = [&letters](qsizetype index) { return LetterRules::isBlank(letters[index].unicode()); };
        // A selection that would cut a surrogate pair or has a blank at either end is skipped, at
        // the cost of one of the six rounds. With an emoji first, first = 1 is skipped, and so is
        // last = 0, whose end would be offset 1.
        if (splitsCharacter(letters, first) || splitsCharacter(letters, last + 1) || isWhite(first) || isWhite(last))
            continue;
        const InlineStyle &style = InlineStyles::all[size_t(below(random, 4))];
        const int bit = 1 << int(style.kind);
        // Runs from the first letter to just behind the last, so markers outside them stay
        // unselected: with "**ab**" and both letters chosen it is offsets 2 to 4.
        const TextRange selection = TextRange::between(line[size_t(first)].place, line[size_t(last)].place + 1);
        const auto result = InlineFormatting::toggle(style.sign.toString(), selection, text, false);
        // The style is taken away only if all selected letters but blanks have it. With a bold and
        // b plain, the first toggle makes both bold, the second neither.
        bool removes = true;
        for (qsizetype index = first; index <= last; ++index)
            removes = removes && (isWhite(index) || (model[index] & bit));
        for (qsizetype index = first; index <= last; ++index)
            model[index] = removes ? model[index] & ~bit : model[index] | bit;
        if (result && result->edit)
            text = result->edit->appliedTo(text);
        texts += text;

        const auto now = read();
        // No answer at all is a fault here, because every selection that gets this far holds a
        // letter to style. A differing count means that a marker was read as a letter or a letter
        // was lost.
        bool isRight = result && qsizetype(now.size()) == letters.size();
        for (qsizetype index = 0; isRight && index < letters.size(); ++index) {
            int look = 0;
            for (const Letters::Mark &mark : now[size_t(index)].marks)
                look |= 1 << int(mark.kind);
            // Blanks must still be there, but their style is left open, since markers may stand on
            // either side of them.
            isRight = now[size_t(index)].unit == letters[index] && (isWhite(index) || look == model[index]);
        }
        if (!isRight) {
            QString report;
            QDebug(&report) << "seed" << seed << "marker" << style.sign << "selection" << selection.location << selection.length << texts;
            return report;
        }
    }
    return {};
}

} // namespace

/// Random notes, selections and commands, each given several times. VANTU_FUZZ_SECONDS makes it a long run.
class EditingFuzzTest : public QObject {
    Q_OBJECT

private slots:
    void stylesAreWhatWasAsked()
    {
        QStringList faults;
        // Here only the variable's presence counts, not its value. The seeds start at 1 in both
        // cases, so each run repeats the last.
        const quint64 notes = qEnvironmentVariableIsSet("VANTU_FUZZ_SECONDS") ? 300'000 : 5'000;
        for (quint64 seed = 1; seed <= notes; ++seed) {
            if (const QString report = styleAtRandom(seed); !report.isEmpty())
                faults += report;
        }
        qInfo("%lld faults", qlonglong(faults.size()));
        // Shortest first, so the cap of twelve below keeps the easiest to read. QList::first()
        // mustn't be asked for more than there is, hence the minimum.
        std::ranges::sort(faults, {}, &QString::size);
        for (const QString &report : faults.first(std::min<qsizetype>(12, faults.size())))
            qWarning().noquote() << report;
        QVERIFY(faults.isEmpty());
    }

    void commandsNeverDamageANote()
    {
        const int seconds = qEnvironmentVariableIntValue("VANTU_FUZZ_SECONDS");
        // A long run starts at a random multiple of a billion, so two runs share seeds only if
        // they draw the same number or pass a billion notes. The largest 32-bit draw times a
        // billion still fits into 64 bits. Without a positive number of seconds the start is 1.
        const quint64 first = seconds > 0 ? std::random_device()() * quint64(1'000'000'000) : 1;
        QElapsedTimer timer;
        timer.start();
        quint64 seed = first;
        QStringList faults;
        // A long run ends by the clock, the ordinary one after 5,000 seeds.
        for (; seconds > 0 ? timer.elapsed() < seconds * 1000 : seed < first + 5'000; ++seed) {
            if (const QString report = fuzz(seed); !report.isEmpty())
                faults += report;
        }
        qInfo("%llu notes in %lld ms, %lld faults", seed - first, timer.elapsed(), qlonglong(faults.size()));
        // The shortest say most.
        std::ranges::sort(faults, {}, &QString::size);
        for (const QString &report : faults.first(std::min<qsizetype>(12, faults.size())))
            qWarning().noquote() << report;
        QVERIFY(faults.isEmpty());
    }
};

// The commands work on strings alone, so no GUI application is created.
QTEST_GUILESS_MAIN(EditingFuzzTest)
#include "EditingFuzzTest.moc"
