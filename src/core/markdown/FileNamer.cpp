/*
 * Turns the title in a note's text into a file name and decides whether the present name may stay.
 * `shownTitle` finds the title, `sanitize` makes a name of it, and `desiredBaseName` compares that
 * with the current name, allowing for numbers, shortened names and other encodings of the same
 * letters.
 */
#include "core/markdown/FileNamer.h"

#include "base/Characters.h"
#include "base/FileNames.h"
#include "base/Lines.h"
#include "base/PortableName.h"
#include "base/Trim.h"
#include "core/markdown/MarkdownText.h"
#include "core/markdown/TitleLine.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int longestName = 120;  // characters
constexpr int longestFile = 240;  // bytes: the system allows 255, and an extension and a number may follow

/// "2", "+2", "-2"
bool isNumber(QStringView text)
{
    if (text.startsWith(u'+') || text.startsWith(u'-'))
        text = text.sliced(1);
    return !text.isEmpty() && std::all_of(text.begin(), text.end(), [](QChar unit) { return unit >= u'0' && unit <= u'9'; });
}

/// The longest start of whole characters that a file name can hold.
QStringView shortened(QStringView name)
{
    name = Trim::spacesAndTabs(Characters::prefix(name, longestName));
    // A character can take several bytes: 120 of three bytes each are 360, so the last ones go
    // until 80 are left.
    while (name.toUtf8().size() > longestFile)
        name = name.first(Characters::previous(name, name.size()));
    // The cut may have left a blank at the end.
    return Trim::spacesAndTabs(name);
}

/// Whether a drive that takes no names as long as this one got the other instead.
bool isCutTo(const QString &name, QString other)
{
    constexpr qsizetype shortestLimit = 100; // bytes
    // A number stands behind the cut sign and has to go first, or the test for the sign fails.
    if (const qsizetype number = other.lastIndexOf(u' '); number > 0 && isNumber(QStringView(other).sliced(number + 1)))
        other.truncate(number);
    return other.endsWith(FileNames::cut) && other.toUtf8().size() >= shortestLimit && name.startsWith(QStringView(other).chopped(1));
}

} // namespace

std::optional<FileNamer::Heading> FileNamer::firstHeading1(QStringView text)
{
    const auto title = TitleLine::locate(text, TitleLine::frontMatterEnd(text));
    if (!title)
        return {};
    const TextRange content = TextRange::between(title->marker.end(), title->line.end());
    return Heading{MarkdownText::plain(text.sliced(content.location, content.length), true), title->line};
}

std::optional<FileNamer::Heading> FileNamer::shownTitle(QStringView text)
{
    if (const auto heading = firstHeading1(text))
        return heading;
    const auto lines = TitleLine::underlined(text, TitleLine::frontMatterEnd(text));
    if (!lines)
        return {};
    const TextRange first = Lines::lineBounds(text, {lines->location, 0}).content();
    return Heading{MarkdownText::plain(text.sliced(first.location, first.length), true), *lines};
}

QString FileNamer::sanitize(QStringView title)
{
    QString name = title.toString();
    // A slash would part the name into folders. "a/b: c" becomes "a-b- c".
    name.remove(QChar(u'\0')).replace(u'/', u'-').replace(u':', u'-').replace(u'\n', u' ');
    // Dots and blanks go together: what "... .name" leaves must not be a hidden file either.
    QStringView rest = Trim::blanksAndNewlines(name);
    while (rest.startsWith(u'.'))
        rest = Trim::blanksAndNewlines(rest.sliced(1));
    return shortened(rest).toString();
}

std::optional<QString> FileNamer::desiredBaseName(QStringView text, const QString &currentBaseName)
{
    const auto heading = shownTitle(text);
    if (!heading)
        return {};
    QStringView raw = text.sliced(heading->range.location, heading->range.length);
    // This compares the title as it is written, marks and all: a file named "*Plan*" stays for "#
    // *Plan*".
    while (raw.startsWith(u'#'))
        raw = raw.sliced(1);
    // An accented letter can be one code point or a letter and an accent; composed, both compare
    // equal.
    const auto composed = [](QStringView name) { return name.toString().normalized(QString::NormalizationForm_C); };
    const QString current = composed(currentBaseName);
    if (composed(Trim::spacesAndTabs(raw)) == current)
        return {};

    const QString name = sanitize(heading->title);
    // "Plan 2" stands for the title "Plan" when another note has that name.
    const auto isCurrent = [&current, &composed](const QString &name) {
        const QString numbered = composed(name) + u' ';
        // For the title "Plan", the names "Plan 2" and "Plan -2" pass, but "Plan B" doesn't.
        return composed(name) == current || isCutTo(composed(name), current) || (current.startsWith(numbered) && isNumber(QStringView(current).sliced(numbered.size())));
    };
    if (name.isEmpty() || isCurrent(name) || isCurrent(portableName(name)))
        return {};
    return name;
}

bool FileNamer::isUntitled(QStringView baseName)
{
    static const QStringList names{u"無題のメモ"_s, u"Untitled"_s, u"无标题备忘录"_s, u"未命名備忘錄"_s};
    return std::any_of(names.begin(), names.end(), [baseName](const QString &name) {
        // "Untitled 3" counts, "Untitled3" doesn't. The blank is checked first, so `sliced` stays
        // within the name.
        return baseName == name || (baseName.startsWith(name + u' ') && isNumber(baseName.sliced(name.size() + 1)));
    });
}

QString FileNamer::displayTitle(QStringView text, const QString &fileBaseName)
{
    const auto heading = shownTitle(text);
    // The view points into `heading`, which has to live until the result is copied. A title of
    // nothing but blanks gives way to the file's name.
    const QStringView title = heading ? Trim::spacesAndTabs(heading->title) : QStringView();
    return title.isEmpty() ? fileBaseName : Characters::prefix(title, longestDisplayTitle).toString();
}
