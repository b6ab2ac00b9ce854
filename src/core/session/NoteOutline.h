#pragma once

#include "core/markdown/MarkdownText.h"
#include "core/session/TextStats.h"

#include <QObject>
#include <QSet>
#include <QString>
#include <QTimer>

#include <optional>

class NoteEditorHandle;

/// The headings of an open note, which of them are folded and which one is being read, and how long the note is.
///
/// Headings are told apart by the offset of their line in the editor's text. A signal comes only when the value really
/// changed.
class NoteOutline : public QObject {
    Q_OBJECT
public:
    explicit NoteOutline(bool hasTitleLine, QObject *parent = nullptr);
    ~NoteOutline() override;

    const QList<OutlineItem> &items() const { return m_items; }
    /// False until the headings of a long note were looked for.
    bool isReady() const { return m_isReady; }
    const QSet<qsizetype> &foldedHeadings() const { return m_foldedHeadings; }
    std::optional<qsizetype> currentHeading() const { return m_currentHeading; }
    /// The note's title, which never folds.
    std::optional<qsizetype> titleHeading() const;
    /// The rows to show while headings are folded.
    QList<OutlineEntry> visible() const;
    const TextStats &stats() const { return m_stats; }

    /// Scrolls to the heading with this name as soon as the editor is seen.
    void reveal(const QString &name);
    /// What to say where there is none with a name.
    static QString missing(QStringView heading);

    // From the session.
    void setEditor(NoteEditorHandle &editor);
    void textChanged();
    void textReplaced();
    void foldsChanged();
    void viewportChanged(qsizetype top, qsizetype zoneEnd);
    void editorMovedToWindow();

signals:
    void itemsChanged();
    void readyChanged();
    void foldedHeadingsChanged();
    void currentHeadingChanged();
    void statsChanged();
    void notFound(const QString &heading);

private:
    struct Analysis;
    void analyze();
    void take(const Analysis &analysis);
    void setItems(const QList<OutlineItem> &items, const QSet<qsizetype> &folds);
    void setStats(const TextStats &stats);
    void updateCurrentHeading();
    void revealPending();

    const bool m_hasTitleLine;
    NoteEditorHandle *m_editor = nullptr;
    QList<OutlineItem> m_items;
    QList<OutlineItem> m_shown; ///< those that no folded heading hides
    QSet<qsizetype> m_foldedHeadings;
    std::optional<qsizetype> m_currentHeading;
    TextStats m_stats;
    bool m_isReady = false;

    size_t m_source = 0; ///< the hash of the text whose headings `m_items` are: a copy would be as large as the note
    QTimer m_delay;
    quint64 m_generation = 0; ///< results for an earlier one come too late
    qsizetype m_viewportTop = 0;
    qsizetype m_viewportZoneEnd = 0;
    std::optional<QString> m_pendingHeading;
};
