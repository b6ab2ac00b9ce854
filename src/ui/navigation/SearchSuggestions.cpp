/*
 * Turns what is typed in the search field into the conditions to offer next, and gives each
 * condition its label and symbol. Text that begins with a half-width or full-width hash is matched
 * against the tags, other text against the labels of three fixed conditions. Both paths leave out
 * what is already chosen or what the current place already says.
 */
#include "ui/navigation/SearchSuggestions.h"

#include "base/InterfaceText.h"
#include "core/notes/SearchText.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Kind = SearchToken::Kind;

constexpr int mostTags = 12;

/// Those that begin with the query, then those that only contain it.
QList<SearchToken> matching(const QList<SearchToken> &tags, const QString &query)
{
    // The query must be folded already, as only the names are folded here. Both lists keep the
    // order of the tags: with "work", the tags homework, work, workshop come out as work,
    // workshop, homework.
    QList<SearchToken> beginning, containing;
    for (const SearchToken &tag : tags) {
        const QString name = SearchText::fold(tag.display);
        if (name.startsWith(query))
            beginning.append(tag);
        else if (name.contains(query))
            containing.append(tag);
    }
    return beginning + containing;
}

} // namespace

QString SearchSuggestions::label(const SearchToken &token)
{
    switch (token.kind) {
    case Kind::HasAttachment: return interfaceText(u"添付あり");
    case Kind::HasOpenTasks: return interfaceText(u"未完了あり");
    case Kind::HasTag: return interfaceText(u"タグ付き");
    case Kind::Tag: return token.display;
    }
    return {};
}

QString SearchSuggestions::symbol(const SearchToken &token)
{
    switch (token.kind) {
    case Kind::HasAttachment: return u"paperclip"_s;
    case Kind::HasOpenTasks: return u"checkmark.square"_s;
    case Kind::HasTag:
    case Kind::Tag: return u"number"_s;
    }
    return {};
}

QList<SearchToken> SearchSuggestions::make(const QString &text, const QList<SearchToken> &chosen, const std::optional<SidebarItem> &place,
                                           const std::function<QStringList()> &tagNames)
{
    if (place && place->kind == SidebarItem::Kind::Files)
        return {};
    const bool isTagPlace = place && place->kind == SidebarItem::Kind::Tag;
    const QString typed = text.trimmed();

    if (typed.startsWith(u'#') || typed.startsWith(u'＃')) {
        QList<SearchToken> tags;
        for (const QString &name : tagNames()) {
            const SearchToken tag = SearchToken::tag(name.toLower(), name);
            if (!(isTagPlace && tag.key == place->value.toLower()) && !chosen.contains(tag))
                tags.append(tag);
        }
        // Cuts after ranking, so that a tag beginning with the query is not lost behind twelve
        // that merely contain it.
        return matching(tags, SearchText::fold(QStringView(typed).mid(1))).mid(0, mostTags);
    }

    QList<SearchToken> conditions;
    const bool hasTag = std::any_of(chosen.begin(), chosen.end(), [](const SearchToken &token) { return token.kind == Kind::Tag; });
    for (const Kind kind : {Kind::HasAttachment, Kind::HasOpenTasks, Kind::HasTag}) {
        const SearchToken condition{kind, {}, {}};
        // The place of the tasks already implies open tasks, and a tag's place or a chosen tag
        // implies having a tag. Nothing implies an attachment, so that condition goes away only
        // once it is chosen.
        const bool isSaid = kind == Kind::HasOpenTasks ? place && place->kind == SidebarItem::Kind::Tasks : kind == Kind::HasTag && (isTagPlace || hasTag);
        if (!isSaid && !chosen.contains(condition) && SearchText::fold(label(condition)).startsWith(SearchText::fold(typed)))
            conditions.append(condition);
    }
    return conditions;
}
