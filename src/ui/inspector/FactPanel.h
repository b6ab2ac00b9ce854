#pragma once

#include "base/FileTime.h"

#include <QDateTime>
#include <QHash>
#include <QScrollArea>
#include <QTimer>

#include <optional>

class QPushButton;
class QVBoxLayout;
class ThemedLabel;

/// Facts about a file, one a line, in groups below each other.
class FactPanel : public QScrollArea {
    Q_OBJECT
public:
    explicit FactPanel(QWidget *parent = nullptr);

    static QString bytesText(qint64 bytes);

protected:
    /// A line with what it tells at its right end; hidden while there is nothing to tell.
    struct Row {
        QWidget *line;
        ThemedLabel *value;
        void tell(const QString &text) const;
    };
    QVBoxLayout *addGroup();
    static Row addRow(QVBoxLayout &group, const QString &label);
    void tellDate(const Row &row, const std::optional<FileTime> &date);
    static QPushButton *smallButton(const QString &symbol, const QString &title);

    QList<QWidget *> m_rules; ///< between the groups

private:
    QVBoxLayout *m_groups;
    QHash<ThemedLabel *, QDateTime> m_dates; ///< shown ones
    QTimer m_clock;
};
