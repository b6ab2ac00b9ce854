#pragma once

#include <QAbstractItemView>
#include <QPointer>

class QFileDialog;

/// Qt's panel for files offers names in a list that has the keyboard while it is open: input methods hear nothing of the keys then, and
/// the next Japanese word begins with a Latin letter. Here the field keeps the keyboard, and the list stands beside it.
class OfferedNames : public QObject {
public:
    /// When the panel is about to be shown.
    static void standBesideField(QFileDialog &panel);

protected:
    bool eventFilter(QObject *field, QEvent *event) override;

private:
    OfferedNames(QObject *parent, QAbstractItemView *list) : QObject(parent), m_list(list) {}

    const QPointer<QAbstractItemView> m_list; ///< may go before the field does
};
