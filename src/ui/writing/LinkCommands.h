#pragma once

#include "ui/writing/EditorHost.h"
#include "ui/writing/PageTitles.h"
#include "ui/text/TextTool.h"

#include <QPointer>

class LinkForm;

/// The link command with its form, and the menu's items for links: open, copy, edit, write in another form.
class LinkCommands : public TextTool {
public:
    explicit LinkCommands(EditorHost &host);

    bool performCommand(Command command) override;
    void addMenuItems(QMenu &menu, QPointF point) override;
    void hidden() override;

private:
    using Action = std::function<void()>;
    void addItem(QMenu &menu, const QString &title, TextRange range, const Action &action);
    void addItemsFor(QMenu &menu, const WebLink &link);
    void addItemsFor(QMenu &menu, const QList<WebLink> &links);
    std::optional<WebLink> linkAt(QPointF point) const;

    void editSelected();
    void edit(TextRange range, const QString &label, const QString &address);
    void replace(TextRange range, const QString &original, const QString &markdown);
    void convert(const QList<WebLink> &links, WebLink::Form form);

    EditorHost &m_host;
    PageTitles m_titles;
    QPointer<LinkForm> m_form; ///< In the window.
};
