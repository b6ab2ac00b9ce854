#include "core/interchange/HtmlRenderer.h"

#include "base/Lines.h"
#include "core/interchange/HtmlBlocks.h"
#include "core/interchange/HtmlFootnotes.h"
#include "core/interchange/HtmlStylesheet.h"
#include "core/interchange/HtmlText.h"
#include "core/markdown/TitleLine.h"

#include <QStringBuilder>

using namespace Qt::StringLiterals;

QString HtmlRenderer::document(const QString &title, const QString &markdown)
{
    return u"<!doctype html>\n<html lang=\"ja\">\n<head>\n<meta charset=\"utf-8\">\n"
           "<meta name=\"viewport\" content=\"width=device-width, initial-scale=1\">\n<title>"
        % HtmlText::escaped(HtmlText::withoutForbidden(title)) % u"</title>\n<style>" % HtmlStylesheet::css()
        % u"</style>\n</head>\n<body>\n<article>\n" % body(markdown) % u"\n</article>\n</body>\n</html>";
}

QString HtmlRenderer::body(const QString &markdown)
{
    QString text = HtmlText::withoutForbidden(QString(markdown).replace(u"\r\n"_s, u"\n"_s));
    const qsizetype start = TitleLine::frontMatterEnd(text);
    if (const auto title = TitleLine::underlined(text, start)) {
        const TextRange name = Lines::lineBounds(text, {title->location, 0}).content();
        text.replace(title->location, title->length, u"# "_s + text.sliced(name.location, name.length));
    }
    QList<QStringView> lines = Lines::splitAtLineFeeds(QStringView(text).sliced(start));
    HtmlFootnotes footnotes(lines);
    const QString blocks = HtmlBlocks::html(lines, footnotes);
    const QString section = footnotes.section();
    return section.isEmpty() ? blocks : blocks % u'\n' % section;
}
