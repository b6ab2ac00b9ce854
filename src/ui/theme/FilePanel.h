#pragma once

#include <QFileDialog>

#include <memory>

/// Qt's panel for files waits, when it goes, for its look at each folder that it has shown. A drive that is silent there, be it one
/// among many in the home folder, would hold up all windows: so the panel only hides, and goes when that look has ended.
struct FilePanelEnd {
    void operator()(QFileDialog *panel) const;
};

using FilePanel = std::unique_ptr<QFileDialog, FilePanelEnd>;

/// Where such a panel begins: there, or where people were last with one; at home when that drive doesn't answer.
QString panelFolder(const QString &wanted = {});
