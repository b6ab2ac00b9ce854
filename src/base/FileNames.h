#pragma once

#include <QString>

#include <optional>

/// What happens when a name that shall be given is taken. Nothing is ever replaced.
enum class NameTaken {
    Fail,   ///< an error with the code EEXIST
    Number, ///< the first free of "Memo 2.md", "Memo 3.md", …; a shorter one where the drive takes none as long
};

/// Names in folders that other computers write too.
namespace FileNames {

/// What a file system takes, in bytes of UTF-8.
constexpr qsizetype maximumBytes = 255;

/// The same for all ways to write a name: links and folders from other computers may differ in case and composition.
QString key(QStringView name);

/// The same where only composition may differ, as in what a computer with another system has written.
inline QString composed(const QString &name) { return name.normalized(QString::NormalizationForm_C); }

/// The last part of a path, and all before it.
inline QString fileName(const QString &path) { return path.sliced(path.lastIndexOf(u'/') + 1); }
inline QString folderOf(const QString &path) { return path.first(std::max<qsizetype>(path.lastIndexOf(u'/'), 1)); }

/// Whether a path is the item itself or lies below it.
inline bool isWithin(QStringView path, QStringView item)
{
    return path.startsWith(item) && (path.size() == item.size() || path[item.size()] == u'/');
}

/// Whether anything has this name, a link that leads nowhere included. Else errno says why.
bool isTaken(const QString &file);

/// The existing file that `file` means. The exact name wins; else the folder's listing decides, first with composed
/// characters, then also without regard to case. Every folder on the way is looked up alike.
std::optional<QString> find(const QString &file);

/// `file`, or its first numbered sibling whose name is free in any case and composition. Only a proposal: another program may take it
/// meanwhile. To create, copy or move something, give `NameTaken::Number` to the function that does it.
QString freeFile(const QString &file);

/// "Memo.md" with 2 is "Memo 2.md".
QString numbered(const QString &file, int number);

/// Another name for what was refused the `wanted` one with this error: the next free one, or, where the drive takes none as long (some
/// encrypted ones take much less than they say), a shorter one that ends with `cut`. Nothing if that wouldn't help.
std::optional<QString> instead(QString &wanted, int error);
constexpr QChar cut = u'…';

/// `stem` + `ending`, with the stem cut at a character's edge so that the name fits a file system.
QString fitted(const QString &stem, const QString &ending);

/// A path as people read it: "~/Notes" for a folder below the user's home.
QString display(const QString &path);

} // namespace FileNames
