/*
 * Takes paths apart, compares names and finds names that are free or short enough for a drive.
 * `freeFile` counts up through `numbered`, which leaves the cutting to `fitted`; `instead` picks
 * the next name after a failed attempt. `isTaken` leaves its reason in errno, and `instead` relies
 * on that.
 */
#include "base/FileNames.h"

#include "base/DriveMemory.h"
#include "base/MountedDisks.h"
#include "base/Spelling.h"

#include <QDir>
#include <QFile>
#include <QTextBoundaryFinder>

#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace {

struct Parts {
    QString folder; ///< with its "/"
    QString stem;
    QString extension; ///< with its "."
};

// "/a/b.tar.gz" gives "/a/", "b.tar" and ".gz". Without a slash the search answers -1, so the name
// starts at 0 and the folder is empty.
Parts parts(const QString &file)
{
    const qsizetype start = file.lastIndexOf(u'/') + 1;
    const QString name = file.sliced(start);
    qsizetype dot = name.lastIndexOf(u'.');
    if (dot <= 0 || dot == name.size() - 1) // ".profile" and "Memo." have no extension
        dot = name.size();
    return {file.first(start), name.first(dot), name.sliced(dot)};
}

} // namespace

QString FileNames::key(QStringView name) { return name.toString().normalized(QString::NormalizationForm_C).toLower(); }

bool FileNames::isTaken(const QString &file)
{
    struct stat status;
    if (::lstat(QFile::encodeName(file).constData(), &status) == 0)
        return true;
    // Callers read errno after a "no": the name may be free, or the drive may have failed to
    // answer.
    errno = MountedDisks::reason(errno, file);
    return false;
}

std::optional<QString> FileNames::find(const QString &file) { return DriveMemory().find(file); }

QString FileNames::freeFile(const QString &file)
{
    QString wanted = file;
    wanted.remove(QChar(u'\0')); // there, names end for the system: no number behind it would make another one
    QString candidate = wanted;
    // Each number goes behind `wanted`, not behind the last candidate: "Memo 2.md" is followed by
    // "Memo 3.md", not "Memo 2 3.md".
    for (int number = 2; isTaken(candidate) || Spelling::twin(candidate); ++number)
        candidate = numbered(wanted, number);
    return candidate;
}

QString FileNames::numbered(const QString &file, int number)
{
    const auto [folder, stem, extension] = parts(file);
    return folder + fitted(stem, u" %1"_s.arg(number) + extension);
}

std::optional<QString> FileNames::instead(QString &wanted, int error)
{
    if (error == EEXIST)
        return freeFile(wanted);
    if (error != ENAMETOOLONG)
        return {};
    const auto [folder, stem, extension] = parts(wanted);
    // A mark from an earlier cut comes off first, or repeated attempts would pile them up.
    QTextBoundaryFinder edges(QTextBoundaryFinder::Grapheme, stem.endsWith(cut) ? stem.chopped(1) : stem);
    for (edges.toEnd(); edges.toPreviousBoundary() > 0;) {
        const QString shorter = folder + stem.first(edges.position()) + cut;
        // The drive itself is asked whether the length will do, with room for a number up to 99:
        // any answer but ENAMETOOLONG means that it fits. `wanted` is changed too, so that later
        // numbers build on the shorter name.
        if (isTaken(shorter + u" 99"_s + extension) || errno != ENAMETOOLONG) // others may get the same name
            return wanted = shorter + extension;
    }
    return {};
}

QString FileNames::fitted(const QString &stem, const QString &ending)
{
    // Counted in encoded bytes, not characters: " 2.md" takes 5, a Japanese character in UTF-8
    // usually 3. Only the stem is cut, so number and extension survive.
    const qsizetype room = maximumBytes - QFile::encodeName(ending).size();
    if (QFile::encodeName(stem).size() <= room)
        return stem + ending;
    QTextBoundaryFinder edges(QTextBoundaryFinder::Grapheme, stem);
    edges.toEnd();
    // Steps back by whole graphemes, so no letter loses its accent and no emoji is split.
    while (edges.position() > 0 && QFile::encodeName(stem.first(edges.position())).size() > room)
        edges.toPreviousBoundary();
    return stem.first(edges.position()) + ending;
}

QString FileNames::display(const QString &path)
{
    const QString home = QDir::homePath();
    return isWithin(path, home) ? u'~' + path.sliced(home.size()) : path;
}
