#pragma once

#include "core/notes/HitBox.h"

#include <QList>
#include <QString>
#include <QStringList>

#include <optional>

/// A line of text in a picture or on a page of a PDF, with the place of each letter.
struct RecognisedLine {
    /// In 65535ths of the picture or page as it is displayed, from the upper left corner. Empty for blanks.
    struct Box {
        quint16 left = 0, top = 0, right = 0, bottom = 0;

        static Box of(const QRectF &rect, const QSizeF &page);
        QRectF rect(const QSizeF &page) const;
        bool isEmpty() const { return right <= left || bottom <= top; }
        friend bool operator==(const Box &, const Box &) = default;
    };

    int page = 0;
    QString text;
    QList<Box> boxes; ///< one for each unit of the text

    void append(const QString &letters, const Box &box);
};

/// All lines of a file, page by page.
namespace RecognisedLines {

QByteArray packed(const QList<RecognisedLine> &lines);
/// Nothing for what `packed` didn't make.
std::optional<QList<RecognisedLine>> unpacked(const QByteArray &bytes);

/// What searches of notes look through.
QString text(const QList<RecognisedLine> &lines);
/// Where folded terms stand, in reading order.
QList<HitBox> hits(const QList<RecognisedLine> &lines, const QStringList &terms);

} // namespace RecognisedLines
