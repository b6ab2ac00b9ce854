/*
 * Builds a folder of Markdown notes out of a few numbers and a random generator with a fixed seed.
 * write() goes through the note numbers in order; path and title follow from the number alone, so
 * a block can link to a note that isn't written yet. The text of a note is a heading, tags and
 * then blocks until a wanted length is reached. All blocks draw from the one generator, so equal
 * folders need a fresh object each: a second write() on the same object continues the random
 * sequence and gives other texts.
 */
#pragma once

#include <QDir>
#include <QFile>
#include <QRandomGenerator>
#include <QString>

/// A folder of notes like that of somebody who writes much, always the same for the same numbers.
///
/// Half of the notes are Japanese. They have tags, links to each other, tasks, tables, code, and pictures.
class NoteCorpus {
public:
    int notes = 10'000;
    int folders = 60;
    // The size to aim at for all notes together, in UTF-8. By default that is 2100 for a note.
    qint64 bytes = 21'000'000;

    /// So many notes of the same lengths.
    static NoteCorpus of(int notes)
    {
        NoteCorpus corpus;
        // Has to come before the new count is stored. For 50,000 notes: 21,000,000 / 10,000 *
        // 50,000 = 105,000,000.
        corpus.bytes = corpus.bytes / corpus.notes * notes;
        corpus.notes = notes;
        return corpus;
    }

    /// Writes the notes below `root`, which must not exist yet.
    void write(const QString &root)
    {
        for (int number = 0; number < notes; ++number) {
            const QString path = root + u'/' + pathOf(number);
            QDir().mkpath(path.first(path.lastIndexOf(u'/')));
            QFile file(path);
            if (!file.open(QIODevice::WriteOnly))
                qFatal("Can't write %s", qPrintable(path));
            file.write(note(number));
        }
    }

private:
    QString pathOf(int number) const
    {
        // Of the default 60 folders, the 20 with a number divisible by 3 lie one level deeper,
        // below 仕事. They hold a third of the notes.
        const int folder = number % folders;
        // A few folders are nested, as people have them.
        const QString place = folder % 3 == 0 ? QStringLiteral("仕事/案件%1").arg(folder) : QStringLiteral("Area %1").arg(folder);
        return QStringLiteral("%1/%2.md").arg(place, titleOf(number));
    }

    static QString titleOf(int number)
    {
        // Odd numbers are Japanese, as in note(). The number at the end keeps the titles apart,
        // which links and file names rely on.
        return (number % 2 ? QStringLiteral("打ち合わせのメモ %1") : QStringLiteral("Project log %1")).arg(number);
    }

    QByteArray note(int number)
    {
        const bool japanese = number % 2;
        QString text = QStringLiteral("# %1\n\n").arg(titleOf(number));
        // Each tenth note gets front matter. These numbers are even, so such notes are English.
        if (number % 10 == 0)
            text.prepend(QStringLiteral("---\ntags: [archive, year%1]\n---\n").arg(2000 + number % 25));
        text += japanese ? QStringLiteral("#仕事/議事録 #年%1\n\n").arg(number % 30) : QStringLiteral("#work/log #topic%1\n\n").arg(number % 30);
        // Lengths vary as they do in life: many short notes, some long ones.
        const qint64 wanted = bytes / notes * (number % 10 == 3 ? 4 : 2) / 3 * 5 / 4;
        // Measured in UTF-8, where a Japanese character mostly takes three bytes. The block that
        // crosses the limit stays whole, so a note ends at or somewhat above it.
        for (int part = 0; text.toUtf8().size() < wanted; ++part)
            text += block(number, part, japanese);
        return text.toUtf8();
    }

    QString block(int number, int part, bool japanese)
    {
        // Drawn for each block, even if the block has no use for it. Drawing it only where needed
        // would shift the random sequence and change all later texts.
        const int other = int(m_random.bounded(notes));
        switch (part % 8) {
        case 1:
            return QStringLiteral("- [ ] %1\n- [x] %2\n\n").arg(sentence(japanese), sentence(japanese));
        case 2:
            return QStringLiteral("## %1\n\n").arg(japanese ? QStringLiteral("決めたこと %1").arg(part) : QStringLiteral("Decisions %1").arg(part));
        case 3:
            return QStringLiteral("[[%1]] — **%2**\n\n").arg(titleOf(other), sentence(japanese));
        case 4:
            return QStringLiteral("| 項目 | Cost |\n| --- | ---: |\n| %1 | %2 |\n\n").arg(sentence(japanese)).arg(other);
        case 5:
            // The picture's text must not go through arg(), which would take the %20 in its path
            // for a place to fill.
            return number % 4 ? QStringLiteral("- %1\n- %2\n\n").arg(sentence(japanese), sentence(japanese))
                              : QStringLiteral("![](../_Attachments/photo%201.png)\n\n");
        case 6:
            return number % 5 ? sentence(japanese) + QStringLiteral("\n\n") : QStringLiteral("```swift\nlet value = %1\n```\n\n").arg(other);
        default:
            return sentence(japanese) + sentence(japanese) + sentence(japanese) + QStringLiteral("\n\n");
        }
    }

    QString sentence(bool japanese)
    {
        static const QStringList japaneseWords = QStringLiteral(
            "今日の 会議で 新しい 見積もりを 確認して、 来週の 締め切りまでに 資料を 送ることに なった。 カタログの デザインは ほぼ "
            "決まりで、 写真だけ 差し替える。 予算は 変わらず、 お客様の 希望を 優先する。 温泉の 旅館に 予約の 電話を した。").split(u' ');
        static const QStringList englishWords = QStringLiteral(
            "the team reviewed budget figures and agreed to ship markdown notes before friday while design keeps working on icons "
            "for another week because customers asked about search, printing and faster lists on older machines").split(u' ');
        const QStringList &words = japanese ? japaneseWords : englishWords;
        QString text;
        // 8 to 15 words.
        for (int count = 8 + int(m_random.bounded(8)); count > 0; --count) {
            // The Japanese pieces bring their own punctuation and are joined without spaces.
            text += words[m_random.bounded(words.size())];
            if (!japanese)
                text += count > 1 ? u' ' : u'.';
        }
        // Keeps English sentences apart where a block puts several in a row.
        return text + (japanese ? QString() : QStringLiteral(" "));
    }

    // The fixed seed makes the texts repeatable. A copy of the corpus also copies how far the
    // sequence has come.
    QRandomGenerator m_random{20261131};
};
