#pragma once

#include "core/notes/Completion.h"
#include "ui/theme/SuggestionPanel.h"
#include "ui/writing/EditorHost.h"
#include "ui/text/TextTool.h"

#include <QPointer>

/// Offers to complete what is being typed: a tag, the name of a note or of its heading in a wiki link, the language of a code
/// block. Keys that the list doesn't need stay with the text.
class CaretCompletion : public TextTool {
public:
    explicit CaretCompletion(EditorHost &host);
    ~CaretCompletion() override;

    bool wantsKey(const QKeyEvent &event) const override;
    bool keyPressed(const QKeyEvent &event) override;
    bool typed(const QString &text) override;

    void textChanged() override { updateLater(); }
    void selectionChanged() override;
    void focusChanged() override;
    void scrolled() override { hide(); }
    void hidden() override { hide(); }

private:
    struct Dismissed {
        qsizetype anchor = 0;
        std::optional<QString> typed; ///< Nothing: whatever is typed there.
    };
    /// The names for one place; looking them up takes longer than a key may.
    struct Names {
        Completion::Kind kind;
        qsizetype anchor;
        QString note;
        CompletionNames all;
        QList<EditorSources::Heading> headings;
    };

    std::optional<Completion> current() const;
    bool hasNames(const Completion &completion) const;
    const Names &namesFor(const Completion &completion);
    QStringList candidates(const Completion &completion);

    void updateLater();
    void update();
    void show(const Completion &completion, const QStringList &candidates);
    QRect place(const Completion &completion, const QList<SuggestionPanel::Suggestion> &rows) const;
    void hide();
    bool isOpen() const;

    QString highlighted() const;
    bool accept();
    void choose(const QString &text);
    void closeLink();

    EditorHost &m_host;
    QPointer<SuggestionPanel> m_panel; ///< Belongs to the text's window.
    QObject m_life; ///< Ends the connections along with this.
    std::optional<Names> m_names;
    std::optional<Dismissed> m_dismissed;
    std::optional<qsizetype> m_above; ///< The list stands above this place: an input method has its own below.
    std::optional<qsizetype> m_linkEnd; ///< Behind a link that was just completed; "#" still belongs to it.
    bool m_isScheduled = false;
};
