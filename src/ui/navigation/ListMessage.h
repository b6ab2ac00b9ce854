#pragma once

#include <QTimer>
#include <QWidget>

class BusySign;

/// Says why a list shows nothing, in its middle. Lets clicks through.
class ListMessage : public QWidget {
    Q_OBJECT
public:
    explicit ListMessage(QWidget *parent);

    /// An empty text hides it. `isBusy`: with a sign that something goes on.
    /// It appears a moment later, so that nothing flickers where notes are about to come.
    void say(const QString &text, bool isBusy = false);
    QString text() const { return m_text; }

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    QRect room() const;
    void placeSign();

    QString m_text;
    QTimer m_appearing;
    BusySign *m_sign;
};
