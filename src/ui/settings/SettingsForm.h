#pragma once

#include "base/AppSettings.h"

#include <QList>
#include <QWidget>

class QLabel;
class QVBoxLayout;

/// A page of settings: groups with a heading, rows with a label on the left and a control on the right.
///
/// Controls show a setting as it is, whoever changes it, and store what the user chooses at once.
class SettingsForm : public QWidget {
    Q_OBJECT
public:
    explicit SettingsForm(QWidget *parent = nullptr);

    struct Choice {
        QString stored;
        QString title;
    };

    void addGroup(const QString &title);
    void addWidget(QWidget *widget);
    /// The label tells screen readers what the control is for.
    void addRow(const QString &label, QWidget *control);
    void addRow(const QString &label, const QList<QWidget *> &controls);
    /// Small print below the group. Its text may change.
    QLabel *addNote(const QString &text);

    void addToggle(const QString &label, const Setting<bool> &setting);
    void addChoice(const QString &label, const Setting<QString> &setting, const QList<Choice> &choices, const std::function<QString()> &current);
    void addSlider(const QString &label, const Setting<double> &setting, double least, double most, double step,
                   const std::function<QString(double)> &text);

private:
    /// Calls `show` now and whenever the setting changes.
    void follow(QWidget *control, const QString &key, std::function<void()> show);

    QVBoxLayout *m_page;
    QVBoxLayout *m_group = nullptr;
};
