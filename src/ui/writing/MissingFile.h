#pragma once

#include "core/markdown/InlineSpan.h"

/// What stands in place of a file that isn't there.
struct MissingFile {
    QString symbol;
    QString text;
    friend bool operator==(const MissingFile &, const MissingFile &) = default;

    /// Of a link or a picture in a line of a note that lies in `folder`. Nothing when the file is there, or isn't looked for yet. What has
    /// the line for itself would be drawn there: so it tells, too, when it can't be read.
    static std::optional<MissingFile> behind(const InlineSpan &span, QStringView line, const QString &folder);
    /// Nothing when the file exists, unless it can't be read now. `path` is empty where nobody knows where it should be; then `name` tells what is missing.
    static std::optional<MissingFile> at(const QString &path, const QString &name);
    /// The file is there, but has no picture that can be shown.
    static MissingFile unreadable(const QString &path);
    /// What is wrong, and with which file.
    QString problem() const { return text.section(u'：', 0, 0); }
    QString file() const { return text.section(u'：', 1); }
};
