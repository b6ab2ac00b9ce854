/*
 * Translates between link targets and file paths. `resolve` sorts out schemes, takes off escapes
 * with `decoded` and looks for an existing file before it settles for a path that may not exist;
 * `resolveLink` adds a second try with the ending of a note. `relative` goes the other way and
 * escapes each name with `encoded`, so that `decoded` gives the name back.
 */
#include "core/markdown/LinkPath.h"

#include "base/FileNames.h"
#include "base/LocalFile.h"
#include "base/Presence.h"
#include "core/markdown/CharacterClasses.h"

#include <QDir>
#include <QFileInfo>
#include <QStringDecoder>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

QString absolute(const QString &path, const QString &folder)
{
    return QDir::cleanPath(path.startsWith(u'/') ? path : folder + u'/' + path);
}

/// Everything that a pattern takes for white space ends a target, and so does what the escapes themselves consist of. A bar would end a
/// table's cell.
bool needsEscape(QChar unit) { return u"%#?()|"_s.contains(unit) || CharacterClasses::isSpace(unit.unicode()); }

} // namespace

bool LinkPath::hasScheme(QStringView target)
{
    // Schemes are ASCII, so letters of other scripts don't count.
    const auto isLetter = [](QChar unit) { return (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z'); };
    if (target.isEmpty() || !isLetter(target[0]))
        return false;
    for (const QChar unit : target) {
        if (unit == u':')
            return true;
        // Any other character before the colon, such as a slash, makes it a path: "a/b:c" has no
        // scheme.
        if (!isLetter(unit) && !(unit >= u'0' && unit <= u'9') && unit != u'+' && unit != u'-' && unit != u'.')
            return false;
    }
    return false;
}

QStringView LinkPath::path(QStringView target)
{
    const auto end = std::find_if(target.begin(), target.end(), [](QChar unit) { return unit == u'#' || unit == u'?'; });
    return target.first(end - target.begin());
}

std::optional<QString> LinkPath::decoded(QStringView target)
{
    if (!target.contains(u'%'))
        return target.toString();
    // `std::isxdigit` is defined only for values that fit an unsigned char, hence the test for
    // ASCII before it.
    const auto isHex = [&target](qsizetype at) { return at < target.size() && target[at] < u'\x80' && std::isxdigit(target[at].unicode()); };
    for (qsizetype at = target.indexOf(u'%'); at >= 0; at = target.indexOf(u'%', at + 1)) {
        // Each "%" needs two hex digits behind it; "100%.md" therefore has no decoded form, and
        // `resolve` takes it literally.
        if (!isHex(at + 1) || !isHex(at + 2))
            return {};
    }
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = decoder(QByteArray::fromPercentEncoding(target.toUtf8()));
    // The conversion to `QString` above is what runs the decoder, so errors are known only now.
    // "%FF" is well-formed as an escape but no UTF-8, and gives nothing.
    return decoder.hasError() ? std::nullopt : std::optional(text);
}

QString LinkPath::encoded(QStringView name)
{
    QString result;
    result.reserve(name.size());
    for (const QChar unit : name) {
        // Works on single units: "a b#1.md" becomes "a%20b%231.md", while letters such as "ü" stay
        // readable.
        if (needsEscape(unit))
            result += QString::fromLatin1(QString(unit).toUtf8().toPercentEncoding({}, QByteArray(1, unit.toLatin1())));
        else
            result += unit;
    }
    return result;
}

std::optional<QString> LinkPath::resolve(const QString &target, const QString &folder)
{
    if (target.startsWith(u'<') && target.endsWith(u'>'))
        return resolve(target.sliced(1, target.size() - 2), folder);
    if (hasScheme(target)) {
        const auto file = localFile(QUrl(target));
        return file ? std::optional(QDir::cleanPath(*file)) : std::nullopt;
    }
    // Without a scheme the folder is required, even for a target that begins with a slash.
    if (folder.isEmpty())
        return {};
    // The part before "#" or "?" has precedence, but only if such a file exists. For "a#b.md" an
    // existing "a" wins, and then the whole name is tried.
    if (const auto path = decoded(LinkPath::path(target)); path && !path->isEmpty()) {
        if (const auto found = FileNames::find(absolute(*path, folder)))
            return found;
    }
    // A name may hold a "#" or "?" that nobody escaped.
    const QString whole = absolute(decoded(target).value_or(target), folder);
    const auto found = FileNames::find(whole);
    return found || !target.startsWith(u'#') ? found.value_or(whole) : std::optional<QString>(); // a heading of the same note
}

std::optional<QString> LinkPath::resolveLink(const QString &target, const QString &folder)
{
    const auto file = resolve(target, folder);
    // Only a file known to be missing leads to the second try; any other state keeps the first
    // result.
    if (!file || presenceOf(*file) != Presence::Missing)
        return file;
    const auto note = resolve(path(target).toString() + u".md"_s, folder);
    // `resolve` also returns paths that don't exist, so the note has to be checked. If it isn't
    // there, the path without the ending is the answer.
    return note && QFileInfo::exists(*note) ? note : file;
}

QString LinkPath::relative(const QString &folder, const QString &file)
{
    const QStringList from = QDir::cleanPath(folder).split(u'/', Qt::SkipEmptyParts);
    const QStringList to = QDir::cleanPath(file).split(u'/', Qt::SkipEmptyParts);
    qsizetype common = 0;
    while (common < from.size() && common < to.size() && from[common] == to[common])
        ++common;
    // One step up for each folder that isn't shared. From "/n/a/b" to "/n/c/d e.md" only "n" is
    // common, which gives "../../c/d%20e.md".
    QStringList parts(from.size() - common, u".."_s);
    for (const QString &name : to.sliced(common))
        parts.append(encoded(name));
    const QString path = parts.join(u'/');
    return hasScheme(path) ? u"./"_s + path : path; // "memo: a.md" is no web address
}
