#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QElapsedTimer>
#include <QObject>
#include <QString>
#include <QVariantMap>

#include <chrono>
#include <functional>
#include <memory>
#include <optional>

/// Named values that travel with the characters they stand on.
using TextAttributes = QVariantMap;

/// What a batch of edits changed.
struct TextEdit {
    /// One of many places that changed at once.
    struct Place {
        TextRange before; ///< in the old text
        TextRange now;
        friend bool operator==(const Place &, const Place &) = default;
    };

    /// The changed units, in the new text; before the edit they were `range.length - delta` units long.
    TextRange range;
    qsizetype delta = 0;
    /// False when only attributes changed.
    bool changesText = false;
    /// Several, in order: all else in the range is as it was. Otherwise the range is the place.
    QList<Place> places = {};

    TextRange oldRange() const { return {range.location, range.length - delta}; }
    QList<Place> allPlaces() const { return places.isEmpty() ? QList<Place>{{oldRange(), range}} : places; }
    /// Where a position in the old text stands now. Text put in right at it stands behind it.
    qsizetype moved(qsizetype offset) const;
    /// Whether a range of the old text meets or touches something that changed.
    bool touches(TextRange before) const;
    friend bool operator==(const TextEdit &, const TextEdit &) = default;
};

/// A text exact to the UTF-16 unit, with attributes, undo, and room for text that an input method composes.
class TextStore : public QObject {
    Q_OBJECT
public:
    /// `Typing` joins the undo step before it when it continues there: letters in a row, or deletions in a row.
    enum class EditKind { Step, Typing };

    explicit TextStore(QObject *parent = nullptr);
    ~TextStore() override;

    /// Read it in place. A copy kept over an edit makes that edit copy the whole text.
    const QString &text() const { return m_text; }
    qsizetype length() const { return m_text.size(); }
    QStringView view(TextRange range) const { return QStringView(m_text).sliced(range.location, range.length); }
    /// The text without what is being composed: what is saved.
    QString committedText() const;

    /// Replaces everything, without attributes, and forgets undo.
    void setText(const QString &text);
    /// What the program does to any version of the text; nothing when it finds nothing to do.
    using Rewriting = std::function<std::optional<QString>(const QString &text)>;
    /// Another version of the text, which is no step to undo: only what differs is replaced, so that whatever stands on the rest
    /// keeps its place. The steps that lead beside it stay; with `again` all stay, and what they bring back is rewritten by that.
    void changeTo(const QString &text, const Rewriting &again = {});
    /// Without attributes of its own, new text takes those of the first replaced character, or of the one before it.
    void replace(TextRange range, QStringView text, EditKind kind = EditKind::Step,
                 const std::optional<TextAttributes> &attributes = {});
    struct Replacement {
        TextRange range;
        QString text;
        std::optional<TextAttributes> attributes = {};
    };
    /// The same for many places at once, in order and apart. A long text is written, and told of, once.
    void replace(const QList<Replacement> &places);

    // Batches: one notice when the outermost ends.
    void beginEditing();
    void endEditing();

    // Attributes. Setting them isn't recorded for undo; text that undo brings back has the ones it had.
    void setAttribute(const QString &name, const QVariant &value, TextRange range);
    void removeAttribute(const QString &name, TextRange range);
    /// Invalid when the offset has none, or lies outside the text.
    QVariant attribute(const QString &name, qsizetype offset) const;
    TextAttributes attributes(qsizetype offset) const;
    /// The longest run around the offset in which the attribute has the same value (or none).
    TextRange attributeRun(const QString &name, qsizetype offset) const;
    struct AttributeRun {
        TextRange range;
        QVariant value;
        friend bool operator==(const AttributeRun &, const AttributeRun &) = default;
    };
    /// The runs inside `range` that have the attribute, equal neighbours joined.
    QList<AttributeRun> runs(const QString &name, TextRange range) const;

    // Undo. A group is one step; groups of a single typed letter join like the letters do.
    void beginUndoGroup();
    /// Whether there is a new step.
    bool endUndoGroup();
    /// What is composed next belongs to the last step.
    void continueStep() { m_continuesStep = true; }
    /// What follows is a step of its own, even if it is typed right behind.
    void breakUndo();
    /// Who types on after as long begins a new step.
    void setTypingPause(std::chrono::milliseconds pause) { m_typingPause = pause; }
    void clearUndo();
    bool canUndo() const;
    bool canRedo() const;
    /// Answers the selection to restore: the one from before the step.
    std::optional<TextRange> undo();
    /// Answers the selection to restore: the one from after the step.
    std::optional<TextRange> redo();
    bool isUndoing() const { return m_replaying == Replaying::Undo; }
    bool isRedoing() const { return m_replaying == Replaying::Redo; }
    /// Asked when a step begins and ends, so that undo can bring the selection back.
    void setSelectionSource(std::function<TextRange()> source);

    // An edit on trial can be taken back as if it had never been made: no undo knows of it.
    void beginTrial();
    /// What it has changed so far, in order. Nothing once somebody has undone something in between: then it stands.
    QList<TextEdit> triedEdits() const;
    void endTrial(bool keeps);

    // Composed text stands in the text as the marked range, and stays out of undo until it is kept.
    bool hasMarkedText() const { return m_marked.has_value(); }
    std::optional<TextRange> markedRange() const { return m_marked; }
    /// Begins composing in place of `replaced`, or goes on: then `replaced` lies in the marked range (all of it, as a rule).
    /// An empty text ends it.
    void setMarkedText(TextRange replaced, QStringView text);
    /// Keeps what is marked, as one undo step together with what it replaced when composing began.
    /// Any other edit, undo and redo do this first.
    void unmarkText();
    /// Keeps `text` in place of what is marked.
    void commitMarkedText(QStringView text);

signals:
    /// First: for those that keep positions in the text.
    void moved(const TextEdit &edit);
    /// Then: for the rules that hang on the text. They may change attributes here, not characters.
    void edited(const TextEdit &edit);
    /// Last: for the selection, which is still the old one until here.
    void settled(const TextEdit &edit);
    /// `canUndo` or `canRedo` may answer otherwise.
    void undoChanged();

private:
    struct Run {
        qsizetype start = 0;
        TextAttributes attributes;
        friend bool operator==(const Run &, const Run &) = default;
    };
    /// One replacement, with all that is needed to play it back and forth.
    struct Change {
        qsizetype location = 0;
        QString removed;
        QString inserted;
        QList<Run> removedRuns;
        QList<Run> insertedRuns;
        EditKind kind = EditKind::Step;
    };
    struct Step {
        QList<Change> changes;
        TextRange selectionBefore;
        TextRange selectionAfter;
        Rewriting again = {}; ///< only for what was no step of the user's
    };
    enum class Replaying { No, Undo, Redo };
    /// What was there before an edit on trial.
    struct Trial {
        QList<Change> changes; ///< since then
        qsizetype steps = 0;
        std::optional<Step> lastStep; ///< which may grow
        QList<Step> redo;
        QList<Change> overlay;
        Rewriting overlaid;
        Rewriting latest;
        Step group;
        bool continuesStep = false;
        bool joins = false;
        std::optional<TextRange> marked;
        std::optional<Change> composing;
        TextRange selectionBeforeComposing;
    };

    static qsizetype runIndex(const QList<Run> &runs, qsizetype offset);
    qsizetype splitRun(qsizetype offset);
    void joinRuns(qsizetype first, qsizetype last);
    static QList<Run> copyRuns(const QList<Run> &all, TextRange range);
    QList<Run> runsFor(TextRange range, qsizetype length) const;
    struct NewText {
        TextRange range; ///< what it takes the place of
        QString text;
        QList<Run> runs;
    };
    Change apply(TextRange range, QStringView text, const QList<Run> &runs);
    QList<Change> apply(const QList<NewText> &places);
    void note(TextRange oldRange, qsizetype newLength, bool changesText, const QList<TextEdit::Place> &places = {});
    void announce();

    void record(const Change &change);
    void close(Step step);
    static void append(QList<Run> &runs, qsizetype offset, const QList<Run> &more);
    static bool join(Change &previous, const Change &next);
    QList<Change> replaceDifferences(const QString &text);
    void rewritten(const QList<Change> &changes, const Rewriting &again);
    void liftRewriting();
    void layRewriting();
    void keepRewriting();
    void play(const Step &step, Replaying direction);
    static void passOver(QList<Step> &steps, const Change &theirs, QString text, Replaying direction);
    static std::optional<QList<Change>> places(const Change &change);
    std::optional<TextRange> replay(QList<Step> &from, QList<Step> &to, Replaying direction);
    TextRange selection() const;

    QString m_text;
    QList<Run> m_runs; ///< Tile the text; neighbours differ. Empty for an empty text.

    int m_editing = 0;
    int m_announcing = 0;
    std::optional<TextEdit> m_pending;

    QList<Step> m_undo;
    QList<Step> m_redo;
    /// While steps are undone, the program's later rewritings lie over the text that these steps know.
    QList<Change> m_overlay;
    Rewriting m_overlaid; ///< by this one
    Rewriting m_latest; ///< came while something was undone: due again when all is redone
    int m_grouping = 0;
    Step m_group;
    bool m_continuesStep = false;
    bool m_joins = false; ///< Whether the last undo step may still grow.
    std::chrono::milliseconds m_typingPause{1000};
    QElapsedTimer m_sinceTyped;
    Replaying m_replaying = Replaying::No;
    std::function<TextRange()> m_selectionSource;

    std::optional<Trial> m_trial;

    std::optional<TextRange> m_marked;
    std::optional<Change> m_composing; ///< What the composed text took the place of.
    TextRange m_selectionBeforeComposing;
};
