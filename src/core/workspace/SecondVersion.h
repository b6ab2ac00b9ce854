#pragma once

#include "base/FileTime.h"
#include "core/workspace/WrittenTexts.h"

#include <QString>

#include <functional>
#include <optional>

/// Two computers wrote in a note before they saw each other's words, and a sync program has put one version beside the other.
struct SecondVersion {
    QString file;
    QString note;
    std::optional<FileTime> created = {}; ///< the note, as far as that is known
    WrittenTexts written = {};            ///< here
    bool mayGuess = true;                 ///< nobody seems to know what both were made from

    struct United {
        bool isOne = false; ///< and the second version is gone
        QString text = {};  ///< that was written into the note; null when it stays as it is
        QString from = {};  ///< what it said before
    };
    /// Puts what only this version says into the note, and removes it. It stays when both have worded the same otherwise, and somebody has to
    /// choose; or when the other computer knows better what is to be done. `followed` makes links lead again in what was written before
    /// something moved. Waits for the disk.
    United unite(const std::function<QString(const QString &text)> &followed) const;
    /// What a note and its second version say together when nobody knows what both were made from; nothing when somebody has to choose.
    static std::optional<QString> guessed(const QString &note, const QString &text, const QString &version);
};
