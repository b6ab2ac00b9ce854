#include "ui/app/ImportPanel.h"

#include "base/InterfaceText.h"
#include "core/markdown/FileExtensions.h"
#include "ui/theme/FilePanel.h"

#include <QFileSystemModel>
#include <QListView>

using namespace Qt::StringLiterals;

namespace {

/// The desktop's own panels choose files or folders, but not both: this one takes whatever is selected in its list.
class Panel : public QFileDialog {
public:
    explicit Panel(QWidget *window) : QFileDialog(window, interfaceText(u"読み込む"), panelFolder())
    {
        setOption(DontUseNativeDialog);
        setFileMode(ExistingFiles);
        const auto nameButton = [this] { setLabelText(Accept, interfaceText(u"読み込む")); };
        nameButton();
        // With a folder selected Qt's button says that it opens it.
        connect(this, &QFileDialog::currentChanged, this, nameButton, Qt::QueuedConnection);
        QStringList patterns{u"*.enex"_s};
        for (const QString &extension : markdownExtensions())
            patterns += u"*."_s + extension;
        patterns.sort();
        setNameFilter(interfaceText(u"メモ") + u" ("_s + patterns.join(u' ') + u')');
    }

    QStringList chosen() const { return m_chosen.isEmpty() ? selectedFiles() : m_chosen; }

    void accept() override
    {
        for (const QModelIndex &row : findChild<QListView *>(u"listView"_s)->selectionModel()->selectedRows())
            m_chosen += row.data(QFileSystemModel::FilePathRole).toString();
        if (m_chosen.isEmpty())
            QFileDialog::accept(); // a path was typed
        else
            done(Accepted);
    }

private:
    QStringList m_chosen;
};

} // namespace

QStringList ImportPanel::choose(QWidget *window)
{
    const std::unique_ptr<Panel, FilePanelEnd> panel(new Panel(window));
    return panel->exec() == QDialog::Accepted ? panel->chosen() : QStringList();
}
