#pragma once

#include "base/SerialQueue.h"
#include "core/workspace/QuickOpen.h"
#include "ui/navigation/QuickOpenResults.h"

#include <QPointer>
#include <QWidget>

class ListField;
class QLabel;
class QListView;
class QToolButton;
class Workspace;

/// A small window over the main one: a few letters, and Return opens the note.
///
/// It lives while it is shown; whatever takes the keyboard away closes it.
class QuickOpenPanel : public QWidget {
    Q_OBJECT
public:
    /// Shows a new panel over the window, or closes the one that is open. Without an open folder nothing happens.
    static void toggle(Workspace &workspace, QWidget *host);

    /// Its upper left corner over a window of that size.
    static QPoint placeOver(const QRect &window);

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    QuickOpenPanel(Workspace &workspace, QWidget *host);
    void makeField();
    void makeList();
    void search();
    void ask(const QuickOpen::ParsedQuery &query, QuickOpen::Candidates::Depth depth);
    void answer(const QList<QuickOpenResults::Result> &results, const QuickOpen::ParsedQuery &query);
    void answerNow();
    void step(int direction);
    /// The keyboard stays in the field: that is where a screen reader hears of the chosen row.
    void describeRow();
    void confirm();
    void open(const QModelIndex &index);
    /// Closes, and gives the keyboard back to the window below.
    void leave();

    Workspace &m_workspace;
    const QPointer<QWidget> m_host;
    ListField *m_field;
    QToolButton *m_clear;
    QListView *m_list;
    QLabel *m_message;
    QuickOpenResults *m_results;

    /// Made and read in the background only.
    std::shared_ptr<std::optional<QuickOpen::Candidates>> m_candidates;
    QList<SerialQueue::Work> m_work;
    int m_question = 0;        ///< answers to earlier ones come too late
    bool m_isAnswered = false; ///< the rows are those of the present question
};
