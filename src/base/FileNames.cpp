#include "base/FileNames.h"

#include "base/FolderListing.h"

#include <QDir>
#include <QFile>
#include <QTextBoundaryFinder>

#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

/// The entry of `folder` that `name` means, when there is none of exactly that name.
std::optional<QString> similarName(const QString &folder, const QString &name)
{
    const auto entries = listFolder(folder);
    if (!entries)
        return {};
    const QString composed = name.normalized(QString::NormalizationForm_C);
    const QString folded = composed.toCaseFolded();
    std::optional<QString> withoutCase;
    for (const FolderEntry &entry : *entries) {
        const QString candidate = entry.name.normalized(QString::NormalizationForm_C);
        if (candidate == composed)
            return entry.name;
        // Two names may differ from the wanted one by case only; the answer must not depend on the listing's order.
        if (candidate.toCaseFolded() == folded && (!withoutCase || entry.name < *withoutCase))
            withoutCase = entry.name;
    }
    return withoutCase;
}

} // namespace

QString FileNames::key(QStringView name) { return name.toString().normalized(QString::NormalizationForm_C).toLower(); }

bool FileNames::isTaken(const QString &file)
{
    struct stat status;
    return ::lstat(QFile::encodeName(file).constData(), &status) == 0;
}

std::optional<QString> FileNames::find(const QString &file)
{
    if (isTaken(file))
        return file;
    const qsizetype slash = file.lastIndexOf(u'/');
    if (slash < 0 || slash == file.size() - 1)
        return {};
    const auto folder = slash == 0 ? std::optional(u"/"_s) : find(file.first(slash));
    if (!folder)
        return {};
    const auto name = similarName(*folder, file.sliced(slash + 1));
    if (!name)
        return {};
    return folder->endsWith(u'/') ? *folder + *name : *folder + u'/' + *name;
}

QString FileNames::freeFile(const QString &file)
{
    QString candidate = file;
    for (int number = 2; isTaken(candidate); ++number)
        candidate = numbered(file, number);
    return candidate;
}

QString FileNames::numbered(const QString &file, int number)
{
    const qsizetype start = file.lastIndexOf(u'/') + 1;
    const QString name = file.sliced(start);
    qsizetype dot = name.lastIndexOf(u'.');
    if (dot <= 0 || dot == name.size() - 1) // ".profile" and "Memo." have no extension
        dot = name.size();
    return file.first(start) + fitted(name.first(dot), u" %1"_s.arg(number) + name.sliced(dot));
}

QString FileNames::fitted(const QString &stem, const QString &ending)
{
    const qsizetype room = maximumBytes - QFile::encodeName(ending).size();
    if (QFile::encodeName(stem).size() <= room)
        return stem + ending;
    QTextBoundaryFinder edges(QTextBoundaryFinder::Grapheme, stem);
    edges.toEnd();
    while (edges.position() > 0 && QFile::encodeName(stem.first(edges.position())).size() > room)
        edges.toPreviousBoundary();
    return stem.first(edges.position()) + ending;
}

QString FileNames::display(const QString &path)
{
    const QString home = QDir::homePath();
    return path == home || path.startsWith(home + u'/') ? u'~' + path.sliced(home.size()) : path;
}
