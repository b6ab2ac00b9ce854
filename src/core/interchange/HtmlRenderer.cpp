/*
 * Builds a web page, or just the content of its article, from a Markdown note. body() prepares the
 * text as a whole, splits it into lines, has these written as blocks and adds the footnotes. Only
 * then are the names of the headings made unique, since that needs the finished HTML. document()
 * puts the page's frame and stylesheet around the result.
 */
#include "core/interchange/HtmlRenderer.h"

#include "base/Lines.h"
#include "base/Pattern.h"
#include "core/interchange/HtmlBlocks.h"
#include "core/interchange/HtmlFootnotes.h"
#include "core/interchange/HtmlStylesheet.h"
#include "core/interchange/HtmlText.h"
#include "core/markdown/Comments.h"
#include "core/markdown/TitleLine.h"

#include <QHash>
#include <QSet>
#include <QStringBuilder>

using namespace Qt::StringLiterals;

namespace {

/// What links to a heading finds the first of that name; later ones get a number that makes no other heading's name.
QString withOwnNames(const QString &page)
{
    static const Pattern heading(uR"~(<h([1-6]) id="([^"]*)")~"); // no text holds quotes and brackets
    const QList<Pattern::Match> headings = heading.matches(page);
    QSet<QString> taken;
    // All names are collected before any is changed. With the headings "a", "a" and "a-1", the
    // second would otherwise become "a-1" as well; now it becomes "a-2".
    for (const Pattern::Match &match : headings)
        taken.insert(match.text(2).toString());
    QHash<QString, int> counts; ///< the last number by name, from 0
    return Pattern::replace(page, headings, [&](const Pattern::Match &match) -> QString {
        const QString name = match.text(2).toString();
        if (!counts.contains(name)) {
            counts.insert(name, 0);
            return match.text().toString();
        }
        QString own;
        do
            own = name % u'-' % QString::number(++counts[name]);
        while (taken.contains(own));
        taken.insert(own);
        // Cuts the old name and its closing quote off the match and puts the new ones there.
        return match.text().chopped(name.size() + 1) % own % u'"';
    });
}

} // namespace

QString HtmlRenderer::document(const QString &title, const QString &markdown)
{
    return u"<!doctype html>\n<html lang=\"ja\">\n<head>\n<meta charset=\"utf-8\">\n"
           "<meta name=\"viewport\" content=\"width=device-width, initial-scale=1\">\n<title>"
        % HtmlText::escaped(HtmlText::withoutForbidden(title)) % u"</title>\n<style>" % HtmlStylesheet::css()
        % u"</style>\n</head>\n<body>\n<article>\n" % body(markdown) % u"\n</article>\n</body>\n</html>";
}

QString HtmlRenderer::body(const QString &markdown)
{
    // Has to come before any inline markup is read, as HtmlSpans uses characters removed here for
    // its own marks.
    QString text = HtmlText::withoutForbidden(QString(markdown).replace(u"\r\n"_s, u"\n"_s));
    const qsizetype start = TitleLine::frontMatterEnd(text);
    if (const auto title = TitleLine::underlined(text, start)) {
        const TextRange name = Lines::lineBounds(text, {title->location, 0}).content();
        // An underlined title is rewritten as a "# " line, so that it reads like any other
        // heading.
        text.replace(title->location, title->length, u"# "_s + text.sliced(name.location, name.length));
    }
    // The lines are views into this string, so it must live until the blocks and footnotes are
    // written.
    const QString shown = Comments::without(QStringView(text).sliced(start));
    QList<QStringView> lines = Lines::splitAtLineFeeds(shown);
    HtmlFootnotes footnotes(lines);
    const QString blocks = HtmlBlocks::html(lines, footnotes);
    // Asked for only after the blocks, which receive the footnotes while they are being written.
    const QString section = footnotes.section();
    return withOwnNames(section.isEmpty() ? blocks : blocks % u'\n' % section);
}
