/*
 * Turns the order of a list into JSON and back, and names the sort keys for storage and for menus.
 * `fromJson` tries the form with a key first, then the one with a single word, and answers nothing
 * for what it can't interpret. A caller can keep such a value in `unknown`, which `toJson` gives
 * back untouched.
 */
#include "core/notes/ViewOptions.h"

#include "base/InterfaceText.h"

#include <QJsonObject>

using namespace Qt::StringLiterals;

QString SortKeys::name(SortKey key)
{
    switch (key) {
    case SortKey::Title: return u"title"_s;
    case SortKey::Modified: return u"modified"_s;
    case SortKey::Created: return u"created"_s;
    }
    Q_UNREACHABLE();
}

std::optional<SortKey> SortKeys::named(QStringView name)
{
    for (const SortKey key : all) {
        // Needs the qualifier, as the parameter hides the function of the same name.
        if (SortKeys::name(key) == name)
            return key;
    }
    return {};
}

QString SortKeys::label(SortKey key)
{
    switch (key) {
    case SortKey::Title: return interfaceText(u"タイトル");
    case SortKey::Modified: return interfaceText(u"更新日");
    case SortKey::Created: return interfaceText(u"作成日");
    }
    Q_UNREACHABLE();
}

QJsonValue ViewOptions::toJson() const
{
    return !unknown.isUndefined() ? unknown : QJsonObject{{u"key"_s, SortKeys::name(key)}, {u"ascending"_s, ascending}};
}

std::optional<ViewOptions> ViewOptions::fromJson(const QJsonValue &value)
{
    if (!value.isObject())
        return {};
    const auto isAbsent = [](const QJsonValue &member) { return member.isUndefined() || member.isNull(); };

    if (const QJsonValue name = value[u"key"_s]; !isAbsent(name)) {
        const auto key = SortKeys::named(name.toString());
        const QJsonValue ascending = value[u"ascending"_s];
        // A key that isn't a string becomes an empty one, which matches no name, so it ends here
        // as well.
        if (!key || !(isAbsent(ascending) || ascending.isBool()))
            return {};
        // Without a direction, titles ascend and dates descend: {"key": "title"} is A to Z,
        // {"key": "modified"} newest first.
        return ViewOptions{*key, ascending.toBool(*key == SortKey::Title)};
    }
    // The form of older versions: one word for key and direction.
    const QJsonValue sort = value[u"sort"_s];
    if (!isAbsent(sort) && !sort.isString())
        return {};
    if (sort == u"modifiedOldest"_s)
        return ViewOptions{SortKey::Modified, true};
    if (sort == u"createdNewest"_s)
        return ViewOptions{SortKey::Created, false};
    if (sort == u"title"_s)
        return ViewOptions{SortKey::Title, true};
    // Any other word, or an object with neither member, means the usual order: last modified
    // first.
    return ViewOptions{};
}
