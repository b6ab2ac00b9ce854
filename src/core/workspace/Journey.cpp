#include "core/workspace/Journey.h"

#include "core/notes/NotePaths.h"

namespace {

/// The path with the innermost of the things replaced that it is or lies in.
QString replaced(const QString &path, const auto &places)
{
    for (qsizetype end = places.isEmpty() ? 0 : path.size(); end > 0; end = path.lastIndexOf(u'/', end - 1)) {
        if (const auto place = places.constFind(path.first(end)); place != places.cend())
            return *place + path.sliced(end);
    }
    return path;
}

} // namespace

void Journey::add(const QList<FileMover::Moved> &items)
{
    for (const FileMover::Moved &item : items) {
        if (!item.to.isEmpty()) // else it is gone for good
            add(item);
    }
}

void Journey::add(const FileMover::Moved &item)
{
    const QString first = then(item.from);
    // What moved before goes on: the thing itself, or others that came to lie in it.
    QList<FileMover::Moved> further;
    if (const auto itself = m_then.constFind(item.from); itself != m_then.cend())
        further.append({*itself, item.to});
    for (auto place = m_then.lowerBound(item.from + u'/'); place != m_then.cend() && NotePaths::isWithin(place.key(), item.from); ++place)
        further.append({*place, NotePaths::moved(place.key(), item.from, item.to)});
    for (const FileMover::Moved &known : std::as_const(further))
        m_then.remove(m_now.value(known.from));
    if (!m_now.contains(first))
        further.append({first, item.to}); // else it is another thing, which came to an old place
    for (const auto &[from, to] : std::as_const(further)) {
        m_now.insert(from, to);
        m_then.insert(to, from);
        m_names.insert(FileNames::key(from), from);
    }
}

QList<FileMover::Moved> Journey::items() const
{
    QList<FileMover::Moved> items;
    for (auto place = m_now.cbegin(); place != m_now.cend(); ++place)
        items.append({place.key(), *place});
    return items;
}

QString Journey::now(const QString &path) const { return replaced(path, m_now); }
QString Journey::then(const QString &path) const { return replaced(path, m_then); }

QString Journey::nowInAnyCase(const QString &path) const
{
    const QString key = m_names.isEmpty() ? QString() : FileNames::key(path);
    for (qsizetype end = key.size(); end > 0; end = key.lastIndexOf(u'/', end - 1)) {
        if (const auto name = m_names.constFind(key.first(end)); name != m_names.cend())
            return m_now.value(*name) + (end < key.size() ? u'/' + path.section(u'/', name->count(u'/') + 1) : QString());
    }
    return path;
}
