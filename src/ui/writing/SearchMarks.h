#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/text/TextTool.h"

#include <QTimer>

/// Marks in a note what the search for notes looks for.
class SearchMarks : public TextTool {
public:
    explicit SearchMarks(EditorHost &host);

    /// Folded.
    void setTerms(const QStringList &terms);

    void textChanged() override;

private:
    /// Long notes take a while: their marks come when they are found.
    void look();
    void mark(const QList<TextRange> &places);

    EditorHost &m_host;
    QStringList m_terms;
    int m_lookCount = 0; ///< only the last one counts
    QTimer m_pause;
};
