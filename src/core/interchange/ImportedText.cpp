/*
 * Tidies Markdown that other programs exported. cleanAppleNote and withJoinedTags each hand
 * withLines a function for a single line, and withLines puts the text together again with its code
 * lines untouched. namedImages changes nothing and only lists what it finds, code included. No
 * state is kept between calls.
 */
#include "core/interchange/ImportedText.h"

#include "base/Characters.h"
#include "base/Pattern.h"
#include "base/Trim.h"
#include "core/interchange/WholeLineBold.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownRegex.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QStringView firstLine(QStringView text)
{
    const qsizetype end = text.indexOf(u'\n');
    // A text without a line break is its own first line.
    return end < 0 ? text : text.first(end);
}

const Pattern &appleTitle()
{
    static const Pattern pattern(uR"(^\*\*\*\*(.+?)\*\*\*\*\s*$)");
    return pattern;
}

QString withoutBlanksAtEnd(QStringView line)
{
    while (!line.isEmpty() && Trim::isSpaceOrTab(line.back().unicode()))
        line.chop(1);
    return line.toString();
}

/// The text with `changed` made of each line that isn't code.
QString withLines(QStringView text, const std::function<QString(QStringView)> &changed)
{
    QString result;
    // `done` is where the last changed line ended. What lies between two changed lines, skipped
    // code among it, is copied as it stands.
    qsizetype done = 0;
    MarkdownParser::forEachLine(text, [&](const MarkdownParser::Visited &line) {
        if (line.kind.type != LineKind::CodeFence && line.kind.type != LineKind::Code) {
            result += text.sliced(done, line.range.location - done) % changed(line.text);
            done = line.range.end();
        }
        return true;
    });
    return result % text.sliced(done);
}

/// "#two words#" as one word.
QString joinedTag(const Pattern::Match &match)
{
    const QStringList words = match.text(1).toString().simplified().split(u' ');
    // "#two words#" becomes "#two_words". In "#5 of C#" the last word is the single ASCII letter
    // "C", so the match stays as written; so does one of more than four words or 40 characters.
    const QString &last = words.last();
    // "#5 of C#" is a sentence.
    const bool isLetter = last.size() == 1 && last[0].isLetter() && last[0] < u'\x80';
    if (words.size() > 4 || isLetter || Characters::count(match.text(1)) > 40)
        return match.text().toString();
    return u'#' + words.join(u'_');
}

} // namespace

bool ImportedText::isAppleNote(QStringView text) { return appleTitle().occursIn(firstLine(text)); }

QString ImportedText::cleanAppleNote(const QString &text)
{
    return withLines(text, [&text](QStringView line) -> QString {
        // Compares addresses, not contents: only the first line begins where the text does, so a
        // later line between four asterisks is no title. This needs withLines to pass views into
        // `text` itself, not copies.
        if (const auto title = line.data() == text.data() ? appleTitle().firstMatch(line) : std::nullopt)
            return u"# " % title->text(1);
        return withoutWholeLineBold(withoutBlanksAtEnd(line));
    });
}

QList<ImportedText::NamedImage> ImportedText::namedImages(QStringView text)
{
    // Group 1 is the text in the brackets and must end like a file name; group 2 is the target,
    // whose file name must end in a UUID and an extension. So "![Cat.png](…)" counts, but
    // "![Cat](…)" doesn't.
    static const Pattern pattern(
        uR"(!\[([^\]\n]+\.[A-Za-z0-9]{2,5})\]\(([^)\n]*?[0-9A-Fa-f]{8}-[0-9A-Fa-f]{4}-[0-9A-Fa-f]{4}-[0-9A-Fa-f]{4}-[0-9A-Fa-f]{12}\.[A-Za-z0-9]{2,5})\))");
    QList<NamedImage> images;
    for (const Pattern::Match &match : pattern.matches(text))
        images.append({match.text(2).toString(), match.text(1).toString()});
    return images;
}

QString ImportedText::withJoinedTags(const QString &text)
{
    // The first sign must stand at the start or after a blank or an opening bracket, the last one
    // before a blank, a closing bracket or the end. A blank is required between them, so "#one#"
    // is no match.
    static const Pattern pattern(uR"((?<![^\s(（「『【\[])#([^\s#][^#\n]*?\s[^#\n]*?[^\s#])#(?=[\s)）」』】\]]|$))");
    return withLines(text, [](QStringView line) {
        if (!line.contains(u'#'))
            return line.toString();
        const QList<Pattern::Match> code = MarkdownRegex::codeSpan().matches(line);
        return pattern.replace(line, [&code](const Pattern::Match &match) {
            // A match that so much as touches a code span is put back unchanged.
            const bool isCode = std::ranges::any_of(code, [&match](const Pattern::Match &span) { return span.range().intersects(match.range()); });
            return isCode ? match.text().toString() : joinedTag(match);
        });
    });
}
