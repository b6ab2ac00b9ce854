#pragma once

#include "ui/theme/Palette.h"

#include <QPainter>
#include <QWidget>

/// A line across, between what belongs apart.
class Rule : public QWidget {
public:
    explicit Rule(QWidget *parent = nullptr) : QWidget(parent) { setFixedHeight(1); }

protected:
    void paintEvent(QPaintEvent *) override { QPainter(this).fillRect(rect(), Palette::rule()); }
};
