#pragma once

#include <QString>

#include <functional>
#include <optional>

/// What somebody else has put into a text, seen from the steps that were made here: these are replayed beside it.
struct PutIn {
    qsizetype location = 0;
    qsizetype removed = 0; ///< units whose place it took
    QString text;

    /// Whether it stands before a change that puts `then` in place of `now`, or behind. Nothing when it stands within, or nobody knows.
    /// `textWithBoth` is only asked for when this may be whole lines right beside the change. They may turn out to end with the line feed
    /// behind them, not to begin with the one before.
    std::optional<bool> isBefore(qsizetype place, const QString &now, const QString &then, const std::function<QStringView()> &textWithBoth);
    bool mayBeLines() const { return removed == 0 && (text.startsWith(u'\n') || text.endsWith(u'\n')); }
    /// Blanks and rules that only keep the columns of a table even needn't be changed back: they become part of this.
    bool takesIn(qsizetype place, const QString &now, const QString &then);

private:
    bool areLines(QStringView before, QStringView behind) const;
};
