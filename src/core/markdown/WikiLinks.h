#pragma once

#include "core/markdown/Mentions.h"
#include "core/markdown/ScannedPattern.h"

#include <QSet>
#include <QString>

#include <optional>

/// A note that links to the open one.
struct Backlink {
    QString path;    ///< tells backlinks apart
    QString title;
    QString context; ///< the line with the link
    TextRange link;  ///< in it

    friend bool operator==(const Backlink &, const Backlink &) = default;
};

/// Links between notes: "[[name]]", and Markdown links to a note's file.
namespace WikiLinks {

/// 1: the target, 2: "#" and a heading, 3: the shown text.
const ScannedPattern &regex();

/// What stands in a link before the shown text.
struct Parts {
    QString target;
    QString heading; ///< empty without one
};
Parts parts(const QString &link);

/// The name of the note that a target means: without folders and ".md".
QString name(QStringView target);
/// What a target and a note's name have in common when the link means the note: folder, case, composition and ".md" don't
/// count.
QString key(QStringView target);
/// The keys of all notes that a text links to.
QSet<QString> linkKeys(const QList<Mention> &mentions, QStringView text);
inline QSet<QString> linkKeys(QStringView text) { return linkKeys(Mentions::all(text), text); }

/// Whether such a link can mean a note of this name. "C#" would be taken for the note "C" and a heading.
bool canMean(QStringView name);

struct LinkingLine {
    QString text;
    TextRange link;
    friend bool operator==(const LinkingLine &, const LinkingLine &) = default;
};
/// The first line that links to the note with this key, in whatever form; an example in code is no link.
std::optional<LinkingLine> linkingLine(QStringView text, const QString &key);

} // namespace WikiLinks
