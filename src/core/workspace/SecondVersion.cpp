#include "core/workspace/SecondVersion.h"

#include "base/FileContents.h"
#include "base/FileDates.h"
#include "base/TemporaryItem.h"
#include "core/markdown/FileNamer.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/NotePaths.h"
#include "core/workspace/NoteRewrite.h"
#include "core/workspace/TwoVersions.h"

#include <algorithm>

namespace {

using Followed = std::function<QString(const QString &text)>;

/// What a note says with its second version in it.
struct Joined {
    QString text;
    bool isAll; ///< that the second version says
};

/// Only what was deleted here is surely to go: what the other version lacks may be what nobody there has ever seen. So whoever wrote the second
/// version brings it into the note, and whoever wrote the note removes it.
std::optional<Joined> joined(const SecondVersion &second, const QString &note, const QString &version, const Followed &followed)
{
    const QString now = followed(note), other = followed(version);
    const auto here = second.written.find(version), mine = here ? std::nullopt : second.written.in(second.note);
    if ((here && !here->isOneWith(note)) || (mine && !mine->isOneWith(version)))
        return TwoVersions::holds(now, other) ? std::optional(Joined{now, true}) : std::nullopt;
    if (here && !*here->isJoined) {
        if (const auto both = TwoVersions::merged(followed(here->left), now, other))
            return Joined{*both, TwoVersions::holds(*both, other)};
    } else if (mine) {
        const auto both = TwoVersions::merged(followed(mine->left), followed(mine->text), other);
        if (both && (now == *both || (note == mine->text && TwoVersions::holds(*both, now))))
            return Joined{*both, true};
        if (!second.mayGuess)
            return {};
    }
    const auto all = TwoVersions::holds(now, other) ? std::optional(now) : second.mayGuess ? SecondVersion::guessed(second.note, now, other) : std::nullopt;
    return all ? std::optional(Joined{*all, true}) : std::nullopt;
}

/// Each computer may have made the note, as that of a day: then it is as old as the older one, on both.
void keepOldest(const QString &note, FileTime created)
{
    const FileDescriptor file = FileContents::open(note);
    if (file && created < FileDates::created(*file))
        FileDates::setCreated(*file, created);
}

} // namespace

std::optional<QString> SecondVersion::guessed(const QString &note, const QString &text, const QString &version)
{
    if (TwoVersions::holds(text, version))
        return text;
    const auto title = [&note](const QString &text) { return FileNamer::displayTitle(text, NotePaths::baseName(note)); };
    const bool isOne = title(text) == title(version) && !FileNamer::isUntitled(title(text)); // else each may be a new note
    return isOne ? TwoVersions::united(text, version) : std::nullopt;
}

SecondVersion::United SecondVersion::unite(const Followed &followed) const
{
    const auto bytes = FileContents::read(file);
    const auto version = bytes ? NoteEncoding::read(*bytes) : std::nullopt;
    if (!version || version->encoding.isGuess)
        return {};
    bool isThere = false, isComing = false; // all that it says: in the note already, or with what is written now, should that succeed
    const auto join = [&](const QString &text, bool) -> std::optional<QString> {
        const auto both = joined(*this, text, version->text, followed);
        const bool isNew = both && both->text != followed(text);
        isThere = both && both->isAll && !isNew;
        isComing = both && both->isAll && isNew;
        return isNew ? std::optional(both->text) : std::nullopt;
    };
    const auto age = FileDates::created(file);
    const auto joined = NoteRewrite::closedNote(note, join, created);
    if (!joined)
        return {};
    United united{.isOne = (*joined ? isComing : isThere) && TemporaryItem::removeOnly(file, *bytes)};
    if (united.isOne && age)
        keepOldest(note, std::min(*age, created.value_or(*age)));
    if (!*joined)
        return united;
    if (const auto here = written.find(version->text))
        *here->isJoined = true;
    united.text = (*joined)->text;
    united.from = (*joined)->replaced;
    return united;
}
