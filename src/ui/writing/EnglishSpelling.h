#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QObject>
#include <QStringList>

/// English words, held against a dictionary and what its user taught it. For the main thread; the dictionary is read when the
/// first word is asked for.
class EnglishSpelling : public QObject {
    Q_OBJECT
public:
    static EnglishSpelling &shared();

    /// The words that the dictionary doesn't have, in order. Names in capitals and words with digits or other letters beside them
    /// aren't looked at.
    static QList<TextRange> mistakes(QStringView text);
    /// What may have been meant, the likeliest first.
    static QStringList corrections(const QString &word);

    /// Until the program ends.
    void ignore(const QString &word);
    /// For good.
    void learn(const QString &word);

signals:
    /// What was a mistake is none any longer.
    void wordsChanged();

private:
    EnglishSpelling() = default;
};
