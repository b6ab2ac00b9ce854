#pragma once

#include "base/FileMover.h"
#include "base/FileTime.h"

#include <QList>
#include <QString>

#include <atomic>
#include <memory>
#include <optional>

/// What somebody has lately written into notes here, and what he made it from: so it can join what another computer made of that meanwhile.
/// Only in memory, since notes may be secret.
class WrittenTexts {
public:
    /// By then, others have seen what was deleted here: what they have of it they have written anew.
    static inline std::chrono::milliseconds arrival = std::chrono::minutes(10);
    struct Text {
        QString note;
        QString text;
        QStringList between; ///< what was saved before, the latest first, as far as it is soon compared
        QString source;      ///< the last one that wasn't written here, as far as that is known
        QString left;        ///< of the source, without what was deleted here long ago
        FileTime since;      ///< when that was looked at
        std::shared_ptr<std::atomic_bool> isJoined; ///< a sync program had put it beside the note, and what it says is in there again
        bool isTyped = true;  ///< else the program has joined it, and its links may be those of others
        bool isBlank = false; ///< the source: any new note may have begun like that

        /// Whether another's version is one of the same note. As long as they have no title, two new ones get the same name.
        bool isOneWith(const QString &theirs) const;
        /// What has become of it `here` and another's version say together. Others may have seen any of these texts: what was deleted since stays away.
        std::optional<QString> merged(const QString &here, const QString &theirs) const;
        QStringList texts() const { return QStringList{text} + between + QStringList{source}; }
    };
    /// A new note.
    void begin(const QString &note, const QString &text);
    /// `replaced`: what the note's file said before.
    void add(const QString &note, const QString &text, const QString &replaced);
    /// The same for what the program has joined: nobody else knows it yet either. `from`: what the note said before.
    void addJoined(const QString &note, const QString &text, const QString &from);
    void follow(const QList<FileMover::Moved> &moves);
    /// What was written last in this note.
    std::optional<Text> in(const QString &note) const;
    /// Nothing when this wasn't written here.
    std::optional<Text> find(const QString &text) const;
    /// What somebody is writing `here`, who last saw `known`, and another's version say together. What was deleted there goes, but for what was
    /// written here since. Nothing when somebody has to choose.
    std::optional<QString> joined(const QString &known, const QString &here, const QString &theirs) const;

private:
    QList<Text> m_texts; ///< the latest first
};
