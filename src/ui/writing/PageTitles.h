#pragma once

#include "core/markdown/WebLinks.h"
#include "ui/writing/EditorHost.h"

#include <QObject>

struct TextEdit;

/// Gives links the titles of their pages as soon as these are known, unless somebody has changed the link meanwhile.
class PageTitles : public QObject {
    Q_OBJECT
public:
    explicit PageTitles(EditorHost &host);

    /// `range` holds a link or a mere address; it becomes `link` with the page's title as its label.
    void ask(TextRange range, const WebLink &link);

private:
    struct Awaited {
        TextRange range; ///< Moves with the text.
        QString written;
        bool goesOn; ///< Letters follow that aren't the address's.
        WebLink link;
        QString title; ///< Empty until it comes.
    };

    bool isThere(const Awaited &awaited) const;
    void follow(const TextEdit &edit);
    void writeLater();
    void write();

    EditorHost &m_host;
    TextSurface &m_surface;
    QList<Awaited> m_awaited;
};
