#pragma once

#include "ui/theme/ControlPainting.h"

#include <QWidget>

/// A line across, between what belongs apart.
class Rule : public QWidget {
public:
    explicit Rule(QWidget *parent = nullptr) : QWidget(parent) { setFixedHeight(1); }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        ControlPainting::rule(painter, rect());
    }
};
