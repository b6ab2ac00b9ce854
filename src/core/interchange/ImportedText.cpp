#include "core/interchange/ImportedText.h"

#include "base/Characters.h"
#include "base/Pattern.h"
#include "base/Trim.h"
#include "core/interchange/WholeLineBold.h"

using namespace Qt::StringLiterals;

namespace {

QStringView firstLine(QStringView text)
{
    const qsizetype end = text.indexOf(u'\n');
    return end < 0 ? text : text.first(end);
}

const Pattern &appleTitle()
{
    static const Pattern pattern(uR"(^\*\*\*\*(.+?)\*\*\*\*\s*$)");
    return pattern;
}

QString withoutBlanksAtEnd(const QString &line)
{
    qsizetype end = line.size();
    while (end > 0 && Trim::isSpaceOrTab(line[end - 1].unicode()))
        --end;
    return line.first(end);
}

} // namespace

bool ImportedText::isAppleNote(QStringView text) { return appleTitle().occursIn(firstLine(text)); }

QString ImportedText::cleanAppleNote(const QString &text)
{
    QStringList lines = text.split(u'\n');
    for (QString &line : lines)
        line = withoutWholeLineBold(withoutBlanksAtEnd(line));
    if (const auto title = appleTitle().firstMatch(firstLine(text)))
        lines.first() = u"# "_s + title->text(1).toString();
    return lines.join(u'\n');
}

QList<ImportedText::NamedImage> ImportedText::namedImages(QStringView text)
{
    static const Pattern pattern(
        uR"(!\[([^\]\n]+\.[A-Za-z0-9]{2,5})\]\(([^)\n]*?[0-9A-Fa-f]{8}-[0-9A-Fa-f]{4}-[0-9A-Fa-f]{4}-[0-9A-Fa-f]{4}-[0-9A-Fa-f]{12}\.[A-Za-z0-9]{2,5})\))");
    QList<NamedImage> images;
    for (const Pattern::Match &match : pattern.matches(text))
        images.append({match.text(2).toString(), match.text(1).toString()});
    return images;
}

QString ImportedText::withJoinedTags(const QString &text)
{
    static const Pattern pattern(uR"((?<![^\s(（「『【\[])#([^\s#][^#\n]*?\s[^#\n]*?[^\s#])#(?=[\s)）」』】\]]|$))");
    return pattern.replace(text, [](const Pattern::Match &match) {
        const QStringList words = match.text(1).toString().simplified().split(u' ');
        const QString &last = words.last();
        // "#5 of C#" is a sentence.
        const bool isLetter = last.size() == 1 && last[0].isLetter() && last[0] < u'\x80';
        if (words.size() > 4 || isLetter || Characters::count(match.text(1)) > 40)
            return match.text().toString();
        return u'#' + words.join(u'_');
    });
}
