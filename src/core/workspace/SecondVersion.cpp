#include "core/workspace/SecondVersion.h"

#include "base/FileContents.h"
#include "base/TemporaryItem.h"
#include "base/TextDifference.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/NotePaths.h"
#include "core/notes/NoteWords.h"
#include "core/workspace/NoteRewrite.h"

namespace {

NoteWords words(const QString &text) { return NoteWords(text, NoteWords::Links::Named); }

/// Nobody knows what both were made from: lines without a common word were added, one behind the other, and of others the longer version
/// holds if it says all that the shorter one does.
std::optional<QString> united(const QString &one, const QString &other)
{
    QString all;
    qsizetype end = 0;
    for (const TextDifference &difference : TextDifference::between(one, other)) {
        const QStringView before = QStringView(one).first(difference.range.location), behind = QStringView(one).sliced(difference.range.end());
        const QStringView lineStart = before.sliced(before.lastIndexOf(u'\n') + 1);
        const QStringView lineEnd = behind.first(behind.indexOf(u'\n') < 0 ? behind.size() : behind.indexOf(u'\n'));
        const qsizetype start = before.size() - lineStart.size();
        if (start < end)
            return {};
        const QString here = one.sliced(start, difference.range.end() + lineEnd.size() - start);
        const QString there = lineStart.toString() + difference.text + lineEnd.toString();
        all += QStringView(one).sliced(end, start - end);
        if (TextDifference::holds(here, there))
            all += here;
        else if (TextDifference::holds(there, here))
            all += there;
        else if (words(here).meet(words(there)))
            return {};
        else
            all += here + u'\n' + there;
        end = start + here.size();
    }
    return all.append(QStringView(one).sliced(end));
}

} // namespace

bool SecondVersion::unite(const std::function<QString(const QString &text)> &followed) const
{
    const auto bytes = FileContents::read(file);
    const auto version = bytes ? NoteEncoding::read(*bytes) : std::nullopt;
    if (!version || version->encoding.isGuess)
        return false;
    const QString other = followed(version->text);
    const auto title = [this](const QString &text) { return FileNamer::displayTitle(text, NotePaths::baseName(note)); };
    bool isUnited = false;
    const auto add = [&](const QString &text, bool) -> std::optional<QString> {
        const QString current = followed(text);
        isUnited = title(current) == title(other) && TextDifference::holds(current, other);
        if (isUnited || title(current) != title(other))
            return {};
        const auto all = united(current, other);
        isUnited = all && TextDifference::holds(*all, current) && TextDifference::holds(*all, other);
        return isUnited ? all : std::nullopt;
    };
    return NoteRewrite::closedNote(note, add, created) && isUnited && TemporaryItem::removeOnly(file, *bytes);
}
