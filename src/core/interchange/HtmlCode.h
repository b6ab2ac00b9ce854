#pragma once

#include "core/markdown/FencedCode.h"

#include <QList>
#include <QString>

/// The code blocks of a page, in lists, too. Those in quotes are read with the quote's own lines.
class HtmlCode {
public:
    explicit HtmlCode(const QList<QStringView> &lines);

    /// Whether a block begins with the line, or behind its list marker.
    bool beginsAt(qsizetype line) const;
    /// The block, and the line behind it.
    QString html(qsizetype &line) const;

private:
    const QList<QStringView> &m_lines;
    QList<FencedCode::Line> m_read;
};
