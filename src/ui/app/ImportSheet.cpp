/*
 * Mirrors a running import: each progress signal makes it read title and counts again, an empty
 * title ends the sheet, and stopping the sheet stops the import.
 */
#include "ui/app/ImportSheet.h"

#include "base/InterfaceText.h"
#include "core/workspace/Imports.h"

ImportSheet::ImportSheet(Imports &imports, QWidget *window)
    : ProgressSheet(interfaceText(u"読み込む"), window)
    , m_imports(imports)
{
    setWindowModality(Qt::WindowModal);
    connect(this, &ProgressSheet::stopped, &imports, &Imports::stop);
    connect(&imports, &Imports::progressChanged, this, &ImportSheet::update);
    update();
}

void ImportSheet::update()
{
    if (const QString title = m_imports.title(); !title.isEmpty())
        tell(title, m_imports.done(), m_imports.total());
    else
        end();
}
