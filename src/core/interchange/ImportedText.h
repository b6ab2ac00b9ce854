#pragma once

#include <QStringList>

/// What other programs leave in the Markdown that they export, and how it reads better.
namespace ImportedText {

/// Whether the text comes from Apple's notes program: its first line is a title between four asterisks on each side.
bool isAppleNote(QStringView text);
/// With a heading for its title, and without what that program adds to every line.
QString cleanAppleNote(const QString &text);

/// A picture with a generated name, whose own name is only left as the text that stands for it.
struct NamedImage {
    QString target; ///< as written in the link
    QString name;

    friend bool operator==(const NamedImage &, const NamedImage &) = default;
};
QList<NamedImage> namedImages(QStringView text);

/// Tags of several words, written between two number signs, become one word each.
QString withJoinedTags(const QString &text);

} // namespace ImportedText
