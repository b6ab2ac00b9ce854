#pragma once

#include "core/workspace/WorkspaceQuestions.h"

#include <QDialog>
#include <QElapsedTimer>
#include <QPointer>

class QAbstractButton;
class QLineEdit;
class QVBoxLayout;

/// A question over a window, which waits for the answer while the rest of the program goes on.
///
/// There is one question at a time: the others wait for their turn. With one button it is a message: it waits for a pause in what is
/// written, keeps nobody from going on, and takes the keyboard only as the answer to what somebody has just asked for.
///
/// Return takes the leading button unless that loses something; Escape and closing give the cautious answer.
class AlertDialog : public QDialog {
    Q_OBJECT
public:
    AlertDialog(const Question &question, QWidget *parent);
    /// Whether a message says the same that is up, or waits for its turn. Whoever has just asked for it gets that one.
    static bool isSaid(const Question &question);
    /// A line to type in below the question, with something to begin with.
    QLineEdit *addField(const QString &title, const QString &text);

    /// Shows it when its turn comes.
    void openInTurn();
    /// The same, and answers once it is closed.
    int ask();

    /// The number of the button that was chosen.
    int answer() const { return m_answer; }

    void reject() override;

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void openWithKeyboard();
    void openLater();
    void showMessage();
    bool isMeantForBelow(const QKeyEvent &key) const;
    void giveFocus();
    void choose(int answer);

    const bool m_isMessage;
    bool m_isAnswer; ///< to what people have just asked for
    const QString m_words;
    const int m_onDismissal;
    int m_answer;
    QAbstractButton *m_default = nullptr;
    QVBoxLayout *m_texts;
    QLineEdit *m_field = nullptr;
    bool m_hasWaited = false;
    QPointer<QWidget> m_below; ///< had the keyboard when a message came up
    QElapsedTimer m_sinceSeen; ///< nobody reads a question faster than he clicks twice
    QElapsedTimer m_sinceKey; ///< that was meant for it, or since the message came up
};
