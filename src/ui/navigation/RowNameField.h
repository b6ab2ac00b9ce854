#pragma once

#include "ui/navigation/ListField.h"

#include <functional>
#include <optional>

class QAbstractScrollArea;

/// A new name, typed over the row that shows the old one. It goes where the row goes, and gives up when the row is gone.
///
/// Return, Tab and going elsewhere take the name, Escape gives up. Then it removes itself.
class RowNameField : public ListField {
    Q_OBJECT
public:
    /// `place` tells where in the view the name stands now; an empty one that it has no row any more.
    RowNameField(QAbstractScrollArea &view, const QString &name, std::function<QRect()> place);

    /// Closes it without an answer.
    void dismiss();

signals:
    /// Once. Nothing when the user gave up.
    void finished(const std::optional<QString> &name);

protected:
    bool eventFilter(QObject *viewport, QEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void follow();
    void finish(const std::optional<QString> &name);

    QAbstractScrollArea &m_view;
    const std::function<QRect()> m_place;
    const QString m_given; ///< An unchanged name keeps the form that it has.
    bool m_isFinished = false;
};
