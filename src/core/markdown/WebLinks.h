#pragma once

#include "core/markdown/DocumentStructure.h"
#include "core/markdown/EditResult.h"

/// A link in a note's text that isn't one between notes, in one of the forms in which it can be written.
struct WebLink {
    enum class Form {
        Text,    ///< [label](address)
        Card,    ///< the same with "preview" behind the address, on a line of its own
        Address, ///< bare, or in angle brackets
    };

    Form form = Form::Address;
    TextRange range;
    QString address;
    QString label; ///< empty for a mere address

    friend bool operator==(const WebLink &, const WebLink &) = default;
};

namespace WebLinks {

/// Those to the web that share text with a range, in order. Code and tables have none.
QList<WebLink> in(TextRange range, QStringView text, const DocumentStructure &structure);
/// The one that holds a whole selection or has the caret at one of its ends, wherever it leads.
std::optional<WebLink> around(TextRange selection, QStringView text, const DocumentStructure &structure);

/// A text as a label: on one line, and without signs that would end it.
QString label(const QString &text);
/// The same for a part of a note: links in it leave their text, and brackets stay where the label holds them.
QString labelOf(const QString &markdown);
/// What a page is called until its title is known.
QString host(const QString &address);
/// Nothing when that makes no link.
std::optional<QString> written(WebLink::Form form, const QString &label, const QString &address);

struct Conversion {
    TextReplacement edit;
    /// Where the page's title would be a better label than the one that stands there now.
    struct Untitled {
        TextRange range; ///< in the text after the edit
        WebLink link;
    };
    QList<Untitled> untitled;
};
/// Links in order, each in another form. Cards get lines of their own.
Conversion converted(const QList<WebLink> &links, WebLink::Form form, QStringView text);

} // namespace WebLinks
