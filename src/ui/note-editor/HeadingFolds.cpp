/*
 * Keeps folds as two attributes in the text store: one on the lines of folded headings, one on the
 * text that they hide. The heading marks decide, and `restoreMarks` derives the hidden ones from
 * them and the present structure. Folding and unfolding change heading marks and then call it.
 * After typing, `textEdited` clears marks that new text has wrongly taken on, and `reconcile`
 * brings the rest in line. `m_mayExist` spares notes without folds all of this.
 */
#include "ui/note-editor/HeadingFolds.h"

#include "ui/note-editor/LineBlocks.h"

#include <utility>

using namespace Qt::StringLiterals;

namespace {

const QString headingMark = u"NextFoldedHeading"_s;
const QString hiddenMark = u"NextFoldHidden"_s;

/// Deeper nesting than there are heading levels, twice over.
constexpr int mostNestedFolds = 12;

// Ranges must come in ascending order. One that touches or overlaps the last is joined to it: 10
// to 20 and 20 to 30 become 10 to 30, as the store's runs would.
void addJoined(QList<TextRange> &ranges, TextRange range)
{
    if (range.isEmpty())
        return;
    if (!ranges.isEmpty() && range.location <= ranges.last().end())
        ranges.last() = ranges.last().united(range);
    else
        ranges.append(range);
}

// Holds the store in one editing session until the scope ends, also on an early return. A copy
// would end the session twice, so there is none.
class Batch {
public:
    explicit Batch(TextStore &store)
        : m_store(store)
    {
        m_store.beginEditing();
    }
    ~Batch() { m_store.endEditing(); }
    Batch(const Batch &) = delete;

private:
    TextStore &m_store;
};

} // namespace

HeadingFolds::HeadingFolds(TextStore &store, const LiveStructure &lines, const CaretState &caret)
    : m_store(store)
    , m_lines(lines)
    , m_caret(caret)
{
}

bool HeadingFolds::isFolded(const StructureLine &line) const
{
    return m_mayExist && line.kind.type == StructureLineKind::Heading && m_store.attribute(headingMark, line.start).isValid();
}

bool HeadingFolds::isHidden(qsizetype offset) const
{
    return m_mayExist && m_store.attribute(hiddenMark, offset).isValid();
}

std::optional<TextRange> HeadingFolds::hiddenRange(qsizetype offset) const
{
    return isHidden(offset) ? std::optional(m_store.attributeRun(hiddenMark, offset)) : std::nullopt;
}

/// The end of the text belongs to what stands before it.
std::optional<TextRange> HeadingFolds::hiddenRangeOrBefore(qsizetype offset) const
{
    // At the end no character follows that could carry a mark: in a text of 50, place 50 asks at
    // 49.
    return hiddenRange(offset == m_store.length() ? offset - 1 : offset);
}

bool HeadingFolds::canFold(qsizetype line) const
{
    const StructureLine &heading = m_lines.lines()[line];
    // A heading without a body has nothing to hide, and the title never folds.
    return heading.kind.type == StructureLineKind::Heading && !m_lines.isTitle(heading) && m_lines.structure().sectionBody(line);
}

void HeadingFolds::setFolded(bool folded, qsizetype offset)
{
    const qsizetype index = m_lines.lineIndex(offset);
    const StructureLine &line = m_lines.lines()[index];
    if (!canFold(index) || isFolded(line) == folded)
        return;
    if (folded)
        m_store.setAttribute(headingMark, true, line.range());
    else
        m_store.removeAttribute(headingMark, line.range());
    // Set before `restoreMarks`, which looks for no marks without it and afterwards sets it to
    // whether a fold is left.
    m_mayExist = true;
    restoreMarks(true);
    pushCaretOut();
}

void HeadingFolds::toggleAbove(qsizetype offset)
{
    // Goes up to the nearest heading, starting with the offset's own line. If that heading can't
    // fold, nothing happens; no further one is tried.
    for (qsizetype i = m_lines.lineIndex(std::min(offset, m_store.length())); i >= 0; --i) {
        const StructureLine &line = m_lines.lines()[i];
        if (line.kind.type == StructureLineKind::Heading)
            return setFolded(!isFolded(line), line.start);
    }
}

void HeadingFolds::foldAll()
{
    {
        const Batch batch(m_store);
        for (qsizetype i = 0; i < m_lines.lines().size(); ++i) {
            if (canFold(i))
                m_store.setAttribute(headingMark, true, m_lines.lines()[i].range());
        }
    }
    m_mayExist = true;
    restoreMarks(true);
    pushCaretOut();
}

void HeadingFolds::unfoldAll()
{
    if (!m_mayExist)
        return;
    m_store.removeAttribute(headingMark, {0, m_store.length()});
    // Finds no marked heading any more, and so also removes every hidden mark.
    restoreMarks(true);
}

/// Nested folds open from the outside in, until the offset can be seen.
bool HeadingFolds::unfold(qsizetype offset, bool tells)
{
    bool opened = false;
    // Nested folds hide one joined run, which begins below the outermost heading. Opening that one
    // lets the run begin below the next folded heading, which the next round opens. The limit ends
    // the loop in any case.
    for (int i = 0; i < mostNestedFolds; ++i) {
        const auto hidden = hiddenRangeOrBefore(offset);
        if (!hidden || hidden->location == 0)
            break;
        // The line right before the hidden run is the heading that hides it. At place 0 there is
        // no such line.
        const StructureLine &owner = m_lines.lineAt(hidden->location - 1);
        if (isFolded(owner))
            m_store.removeAttribute(headingMark, owner.range());
        else
            m_store.removeAttribute(hiddenMark, *hidden); // left over
        restoreMarks(tells);
        opened = true;
    }
    return opened;
}

TextAttributes HeadingFolds::typingAttributes(qsizetype caret) const
{
    // New text takes on the mark of its surroundings, so that typing doesn't tear a run in two.
    if (isFolded(m_lines.lineAt(caret)))
        return {{headingMark, true}};
    return isHidden(caret) ? TextAttributes{{hiddenMark, true}} : TextAttributes();
}

void HeadingFolds::textEdited(const TextEdit &edit)
{
    const bool isRestored = m_store.isUndoing() || m_store.isRedoing();
    // Undo may bring back a folded section to a text that had no fold left.
    m_mayExist = m_mayExist || (isRestored && !m_store.runs(headingMark, edit.range).isEmpty());
    if (!m_mayExist)
        return;
    // Undo and redo bring their marks along, so none are changed here. If the place is hidden, it
    // is only noted, and `reconcile` opens it later.
    if (isRestored) {
        if (isHidden(edit.range.location))
            m_restored = edit.range.location;
        return;
    }
    const Batch batch(m_store);
    for (const TextEdit &part : LineBlocks::editedParts(m_lines.structure(), edit)) {
        const StructureLine &line = m_lines.lineAt(part.range.location);
        // A line whose start can be seen is seen as a whole, so hidden marks that came in with the
        // text go.
        if (!isHidden(line.start))
            m_store.removeAttribute(hiddenMark, line.range());
        // A heading keeps its mark on its first line only: if the edit runs from 10 to 30 and the
        // line ends at 18, the mark goes from 18 to 30.
        if (line.end() < part.range.end())
            m_store.removeAttribute(headingMark, TextRange::between(line.end(), part.range.end()));
    }
}

void HeadingFolds::reconcile(bool tells)
{
    restoreMarks(tells, true);
    // Only after the marks are right again, since `unfold` goes by them. The noted place is used
    // once.
    if (const auto restored = std::exchange(m_restored, std::nullopt))
        unfold(*restored);
}

QList<TextRange> HeadingFolds::marked(const QString &name) const
{
    QList<TextRange> ranges;
    for (const TextStore::AttributeRun &run : m_store.runs(name, {0, m_store.length()}))
        ranges.append(run.range);
    return ranges;
}

void HeadingFolds::mark(const QString &name, const QList<TextRange> &ranges)
{
    const QList<TextRange> old = marked(name);
    if (old == ranges) // after most edits: marks travel with the text
        return;
    // Old runs go before new ones are set. For 10 to 20 growing to 10 to 30, the other order would
    // leave only 20 to 30 marked.
    for (const TextRange range : old) {
        if (!ranges.contains(range))
            m_store.removeAttribute(name, range);
    }
    for (const TextRange range : ranges) {
        if (!old.contains(range))
            m_store.setAttribute(name, true, range);
    }
}

/// Hides what the folded headings hide now, and nothing else. A changed attribute has its lines laid out again.
/// `opensGrown`: a fold that more text would come into opens, so that nothing vanishes that was just seen.
void HeadingFolds::restoreMarks(bool tells, bool opensGrown)
{
    QSet<qsizetype> folded;
    if (m_mayExist) {
        QList<TextRange> headings, hidden;
        for (const TextRange run : marked(headingMark)) {
            // One run may cover several headings that follow each other, so each line in it is
            // checked.
            for (qsizetype i = m_lines.lineIndex(run.location); i < m_lines.lines().size() && m_lines.lines()[i].start < run.end(); ++i) {
                const StructureLine &line = m_lines.lines()[i];
                if (!canFold(i) || folded.contains(line.start))
                    continue;
                const TextRange body = *m_lines.structure().sectionBody(i);
                // The body must lie wholly in what was hidden so far. If 20 to 40 was hidden and
                // the body now reaches 45, the heading is left out and its section opens.
                if (opensGrown && !hiddenRange(body.location).value_or(TextRange{}).contains(body))
                    continue;
                folded.insert(line.start);
                addJoined(headings, line.range());
                addJoined(hidden, body);
            }
        }
        const Batch batch(m_store);
        mark(headingMark, headings);
        mark(hiddenMark, hidden);
    }
    m_mayExist = !folded.isEmpty();
    // The headings are kept by their offsets, so text typed above a fold counts as a change, too.
    // The new set is stored even when nobody is told.
    if (std::exchange(m_foldedHeadings, folded) != folded && tells)
        emit changed();
}

void HeadingFolds::pushCaretOut()
{
    // The place before the hidden run is the end of the heading's line: with text hidden from 20
    // on, the caret goes to 19.
    if (const auto hidden = hiddenRangeOrBefore(m_caret.selection.location))
        emit caretPushedOut(std::max<qsizetype>(0, hidden->location - 1));
}
