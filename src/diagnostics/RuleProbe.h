#pragma once

#include "diagnostics/EditingProbe.h"

#include "core/markdown/EditResult.h"

/// The editing rules alone, without an editor: a text, a selection, and the commands that are pure functions of both.
class RuleProbe : public EditingProbe {
public:
    RuleProbe(const QString &text, TextRange selection) : m_text(text), m_selection(selection) {}

    void perform(const QString &command) override;
    void type(const QString &text) override;
    QString text() const override { return m_text; }
    TextRange selection() const override { return m_selection; }

private:
    void apply(const std::optional<EditResult> &result);
    EditResult typed(const QString &text) const;
    void insertNewline();

    QString m_text;
    TextRange m_selection;
};
