#include "base/ProgramFiles.h"
#include "ui/media/FilmFile.h"

#include <QCoreApplication>
#include <QLibrary>

using namespace Qt::StringLiterals;

// Parts of the program that are loaded when they are first needed: what they stand on would slow every start.

namespace {

/// The function, or none (told in the log) where the library is missing.
QFunctionPointer find(const QString &library, const char *function)
{
    QLibrary file(ProgramFiles::shared().loadable(QCoreApplication::applicationDirPath() + "/vantu-"_L1 + library + ".so"_L1));
    const QFunctionPointer found = file.resolve(function);
    if (!found)
        qWarning("%s", qUtf8Printable(file.errorString()));
    return found;
}

} // namespace

std::unique_ptr<FilmFile> FilmFile::open(const QString &file)
{
    static const auto open = reinterpret_cast<FilmFile *(*)(const QString &)>(find(u"film"_s, "openFilm"));
    return std::unique_ptr<FilmFile>(open ? open(file) : nullptr);
}
