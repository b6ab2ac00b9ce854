#pragma once

#include "base/TextRange.h"

#include <QList>
#include <QStringView>

/// A place in a note that names a file or another note.
struct Mention {
    enum class Form {
        Path,      ///< "[label](path)", "![label](path)" and "[label]: path"; blanks are escaped
        Enclosed,  ///< the same with "<path>", which may hold blanks
        Attribute, ///< src="path" and href="path" in HTML
        Name,      ///< "[[name]]"
        Embed,     ///< "![[name]]"
        Value,     ///< a plain value in the front matter, as in "banner: path"
    };

    Form form;
    TextRange range;   ///< with all that belongs to it
    TextRange address; ///< what names the file, with "#" and what follows, but without brackets, quotes and labels
};

/// All ways in which Markdown names a file or a note, addresses of the web included.
namespace Mentions {

/// In the order of the text. Those in code count, too: cheap enough for thousands of notes.
QList<Mention> all(QStringView text);
/// Without code, and without the "[[…]]" lines that begin a table in front matter.
QList<Mention> outsideCode(QStringView text);

} // namespace Mentions
