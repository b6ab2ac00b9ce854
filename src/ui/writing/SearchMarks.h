#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/text/TextTool.h"

#include <QTimer>

#include <memory>

/// Marks in a note what the search for notes looks for.
class SearchMarks : public TextTool {
public:
    explicit SearchMarks(EditorHost &host);

    /// Folded.
    void setTerms(const QStringList &terms);

    void textChanged() override;

private:
    struct Search;
    /// Long notes take a while: their marks come when they are found.
    void look();
    void take(const std::shared_ptr<Search> &search);
    void mark(const QList<TextRange> &places);

    EditorHost &m_host;
    QStringList m_terms;
    std::shared_ptr<Search> m_search; ///< that is waited for
    QTimer m_pause;
};
