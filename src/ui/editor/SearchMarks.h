#pragma once

#include "ui/editor/EditorHost.h"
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
    void show();

    EditorHost &m_host;
    QStringList m_terms;
    QTimer m_pause;
};
