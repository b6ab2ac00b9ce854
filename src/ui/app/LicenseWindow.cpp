#include "ui/app/LicenseWindow.h"

#include "base/InterfaceText.h"
#include "ui/commands/WindowKeys.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/ThemedLabel.h"

#include <QFile>
#include <QGridLayout>
#include <QPointer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

/// The resource is in a library, where nobody would ask for it.
static void readyText() { Q_INIT_RESOURCE(Licenses); }

void LicenseWindow::open(QWidget *parent)
{
    static QPointer<LicenseWindow> window;
    if (!window)
        window = new LicenseWindow(parent);
    window->show();
    window->raise();
    window->activateWindow();
}

LicenseWindow::LicenseWindow(QWidget *parent) : QDialog(parent)
{
    setWindowTitle(interfaceText(u"ライセンス情報"));
    addWindowKeys(*this);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(24, 20, 24, 24);
    layout->setSpacing(16);
    auto *about = new ThemedLabel(interfaceText(u"Vantuは、次のソフトウェアを使っています。それぞれの条件の全文は /usr/share/doc/（パッケージ名）/copyright にあります。"),
                                  Fonts::interface(), Palette::text);
    about->setWordWrap(true);
    layout->addWidget(about);

    auto *table = new QGridLayout;
    table->setHorizontalSpacing(24);
    table->setVerticalSpacing(8);
    table->setColumnStretch(1, 1);
    layout->addLayout(table);
    readyText();
    QFile file(u":/Licenses.txt"_s);
    if (!file.open(QIODevice::ReadOnly))
        return;
    for (const QString &line : QString::fromUtf8(file.readAll()).split(u'\n', Qt::SkipEmptyParts)) {
        const int row = table->rowCount();
        auto *terms = new ThemedLabel(line.section(u'\t', 1), Fonts::interface(12));
        terms->setWordWrap(true);
        table->addWidget(new ThemedLabel(line.section(u'\t', 0, 0), Fonts::interface(12, QFont::DemiBold), Palette::text), row, 0, Qt::AlignTop);
        table->addWidget(terms, row, 1);
    }
    setFixedWidth(520);
}
