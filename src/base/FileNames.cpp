#include "base/FileNames.h"

#include "base/DriveMemory.h"

#include <QDir>
#include <QFile>
#include <QTextBoundaryFinder>

#include <sys/stat.h>

using namespace Qt::StringLiterals;

QString FileNames::key(QStringView name) { return name.toString().normalized(QString::NormalizationForm_C).toLower(); }

bool FileNames::isTaken(const QString &file)
{
    struct stat status;
    return ::lstat(QFile::encodeName(file).constData(), &status) == 0;
}

std::optional<QString> FileNames::find(const QString &file) { return DriveMemory().find(file); }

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
