#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/text/TextTool.h"

#include <QTimer>

class OverlayButton;

/// Two buttons at the corner of the code block under the pointer: one copies its code, the other tells and changes its
/// language.
class CodeBlockButtons : public TextTool {
public:
    explicit CodeBlockButtons(EditorHost &host);

    void hovered(QPointF point) override;
    void hoverEnded() override;
    void textChanged() override;
    void laidOut() override;
    void hidden() override { hide(); }

private:
    void makeButtons();
    void showAt(QPointF point);
    void place(const QRectF &box);
    void hide();
    void copy();
    void showCopied(bool isCopied);
    QString language() const;
    void showLanguages();
    void setLanguage(const QString &id);

    EditorHost &m_host;
    QObject m_life; ///< Ends the connections along with this.
    OverlayButton *m_copy = nullptr; ///< Made when they are first needed.
    OverlayButton *m_language = nullptr;
    std::optional<TextRange> m_block; ///< The one whose buttons are shown.
    QPointF m_point; ///< Where the pointer was seen in it.
    bool m_isChoosing = false; ///< The buttons stay as they are: the menu is open, or its choice is being written.
    QTimer m_copied;
};
