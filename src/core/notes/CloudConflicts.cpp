#include "core/notes/CloudConflicts.h"

#include "base/AppIdentity.h"
#include "base/Characters.h"
#include "base/FileNames.h"
#include "base/FileWriter.h"
#include "base/Trim.h"
#include "core/notes/DataFile.h"
#include "core/notes/NotePaths.h"

#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSet>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

const QString pins = u"pins.json"_s;

/// All pins of all versions: one too many is noticed, one too few is not.
std::optional<QJsonValue> mergedPins(const QList<QJsonDocument> &versions)
{
    QSet<QString> all;
    bool isAny = false;
    for (const QJsonDocument &version : versions) {
        const QJsonArray array = version.array();
        if (!version.isArray() || !std::all_of(array.begin(), array.end(), [](const QJsonValue &pin) { return pin.isString(); }))
            continue;
        isAny = true;
        for (const QJsonValue pin : array)
            all.insert(pin.toString());
    }
    QStringList sorted = all.values();
    sorted.sort();
    return isAny ? std::optional<QJsonValue>(QJsonArray::fromStringList(sorted)) : std::nullopt;
}

/// Member by member, the newer version's value.
std::optional<QJsonValue> mergedMembers(const QList<QJsonDocument> &versions)
{
    QJsonObject all;
    bool isAny = false;
    for (const QJsonDocument &version : versions) {
        const QJsonObject members = version.object();
        isAny = isAny || version.isObject();
        for (auto member = members.begin(); member != members.end(); ++member)
            all.insert(member.key(), member.value());
    }
    return isAny ? std::optional<QJsonValue>(all) : std::nullopt;
}

} // namespace

std::optional<CloudConflicts::Plan> CloudConflicts::plan(const QList<Candidate> &candidates)
{
    if (candidates.isEmpty())
        return {};
    const auto isLess = [](const Candidate &one, const Candidate &other) {
        return one.modified != other.modified ? one.modified < other.modified : !one.isCurrent && other.isCurrent;
    };
    Plan plan{*std::ranges::max_element(candidates, isLess), {}};
    QList<Candidate> newestFirst = candidates;
    std::ranges::stable_sort(newestFirst, std::ranges::greater(), &Candidate::modified);
    QSet<QString> texts{plan.winner.text};
    for (const Candidate &candidate : newestFirst) {
        if (texts.contains(candidate.text))
            continue;
        texts.insert(candidate.text);
        plan.copies.append(candidate);
    }
    return plan;
}

QString CloudConflicts::copyName(const QString &note, const QString &device)
{
    QString name = Trim::spacesAndTabs(device).toString();
    // It comes from another computer and goes into a path.
    name.replace(u'/', u'-').removeIf([](QChar unit) { return unit.category() == QChar::Other_Control; });
    if (name.isEmpty())
        name = u"ほかの端末"_s;
    const QString extension = QFileInfo(note).suffix();
    constexpr qsizetype longestDevice = 40;
    return FileNames::fitted(NotePaths::baseName(note), u'（' + Characters::prefix(name, longestDevice).toString() + u"で書いた版）."_s
                                                            + (extension.isEmpty() ? u"md"_s : extension));
}

bool CloudConflicts::mergeDataFile(const QString &file, const QList<Version> &versions)
{
    if (!AppIdentity::isDataFile(file, {pins, u"view-options.json"_s, u"settings.json"_s}))
        return false;
    QList<Version> oldestFirst = versions;
    std::ranges::stable_sort(oldestFirst, {}, &Version::modified);
    QList<QJsonDocument> documents;
    for (const Version &version : oldestFirst)
        documents.append(QJsonDocument::fromJson(version.bytes));
    const auto merged = file.endsWith(u'/' + pins) ? mergedPins(documents) : mergedMembers(documents);
    return merged && FileWriter::write(file, DataFile::bytes(*merged));
}
