#pragma once

#include "base/Choices.h"

#include <QAbstractButton>

/// A small picture of the window in one of the appearances. The chosen one is framed.
class AppearanceCard : public QAbstractButton {
    Q_OBJECT
public:
    explicit AppearanceCard(AppearanceMode mode, QWidget *parent = nullptr);

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    const AppearanceMode m_mode;
};
