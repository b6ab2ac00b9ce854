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

    /// Around all groups.
    static constexpr int padding = 20;

    void addGroup(const QString &title);
    void addWidget(QWidget *widget);
    /// Below the groups, because it belongs to all of them.
    void addBelow(QWidget *widget);
    /// The label tells screen readers what the control is for.
    void addRow(const QString &label, QWidget *control);
    void addRow(const QString &label, const QList<QWidget *> &controls);
    /// Small print below the group. Its text may change.
    QLabel *addNote(const QString &text);

    void addToggle(const QString &label, const Setting<bool> &setting);
    template <typename Value>
    void addChoice(const QString &label, const Setting<Value> &setting)
    {
        addChoice(label, setting, [&setting] { return setting.value(); });
    }
    /// `current` tells what holds, where that isn't the setting alone.
    template <typename Stored, typename Current>
    void addChoice(const QString &label, const Setting<Stored> &setting, Current current)
    {
        using Value = decltype(current());
        QStringList titles;
        for (const Choice<Value> &choice : choices<Value>)
            titles.append(interfaceText(choice.label));
        addChoice(label, setting.key, titles, [current] { return int(&Choices::of(current()) - choices<Value>); },
                  [&setting](int place) { setting.set(choices<Value>[place].value); });
    }
    void addSlider(const QString &label, const Setting<double> &setting, double least, double most, double step,
                   const std::function<QString(double)> &text);

protected:
    /// The wheel scrolls what lies below, and never changes a value that happens to be under it.
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void addChoice(const QString &label, const QString &key, const QStringList &titles, const std::function<int()> &current,
                   const std::function<void(int)> &choose);
    /// Calls `show` now and whenever the setting changes.
    void follow(QWidget *control, const QString &key, std::function<void()> show);

    QVBoxLayout *m_page;
    QVBoxLayout *m_group = nullptr;
};
