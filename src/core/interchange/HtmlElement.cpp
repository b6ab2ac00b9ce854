/*
 * Tells what an element is for from its name, through a table that is built on the first call and
 * kept for later ones.
 */
#include "core/interchange/HtmlElement.h"

#include <QHash>

using namespace Qt::StringLiterals;
using enum HtmlElement;

HtmlElement htmlElement(const QString &name)
{
    static const QHash<QString, HtmlElement> elements = [] {
        // Names are divided by single blanks, so a string that goes on in the next line must end
        // with one, or "header" and "legend" would become one name.
        const std::pair<HtmlElement, QStringView> names[] = {
            {Bold, u"b strong"}, {Italic, u"i em"}, {Strike, u"s strike del"}, {Code, u"code tt"}, {Link, u"a"}, {Superscript, u"sup"},
            {Subscript, u"sub"}, {Ruby, u"ruby"}, {Reading, u"rt"}, {ReadingBracket, u"rp"}, {Encrypted, u"en-crypt"},
            {Head, u"head"},
            {Block, u"div address article aside body caption center dd details dl dt fieldset figcaption figure footer form header "
                    u"legend main nav option section summary"},
            {Paragraph, u"p"}, {Quote, u"blockquote"}, {Heading, u"h1 h2 h3 h4 h5 h6"}, {List, u"ul ol"}, {Item, u"li"},
            {Preformatted, u"pre"}, {Table, u"table"}, {Row, u"tr"}, {Cell, u"td th"},
            {Break, u"br"}, {Rule, u"hr"}, {Todo, u"en-todo"}, {Checkbox, u"input"}, {Media, u"img en-media"},
            {Void, u"area base col embed link meta param source track wbr"},
        };
        QHash<QString, HtmlElement> elements;
        for (const auto &[element, all] : names) {
            for (const QStringView name : all.split(u' '))
                elements.insert(name.toString(), element);
        }
        return elements;
    }();
    // The search heeds case: "div" is a Block, but "DIV" isn't found and counts as Inline, so
    // names must come in lower case.
    return elements.value(name, Inline);
}
