#pragma once

#include "core/notes/HitBox.h"

#include <QStringList>
#include <QWidget>

#include <functional>
#include <memory>

class BusySign;
class PagesView;
class PlayControls;
class ThemedLabel;

/// Shows a file and steps through the places where the searched words stand in it. `AttachmentPreview` has the one there is.
class PreviewWindow : public QWidget {
    Q_OBJECT
public:
    /// Calls `then` with the places of the terms, now or later, but never after `context` is gone.
    using FindHits = std::function<void(const QString &file, const QStringList &terms, QObject *context, std::function<void(const QList<HitBox> &)> then)>;
    explicit PreviewWindow(FindHits findHits);

    /// `among`: files that the left and right arrow keys lead to.
    void showFile(const QString &file, const QStringList &searchTerms, const QStringList &among);
    const QString &file() const { return m_file; }
    const QStringList &searchTerms() const { return m_terms; }
    const QStringList &among() const { return m_among; }

    /// What the bar says of the search: that it goes on, "3 / 12", that nothing was found, or nothing.
    QString status() const;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QWidget *makeSteps();
    void findHits();
    /// To the next place or the one before; after the last comes the first.
    void step(int direction);
    void stepFile(int direction);
    void showStatus();

    const FindHits m_findHits;
    PagesView *m_pages;
    PlayControls *m_play;
    BusySign *m_busy;
    ThemedLabel *m_status;
    ThemedLabel *m_counter;
    QWidget *m_steps;

    QString m_file;
    QStringList m_terms;
    QStringList m_among;
    QList<HitBox> m_hits;
    int m_current = 0;
    /// The search that is waited for. What another one finds is for nobody.
    std::unique_ptr<QObject> m_search;
};
