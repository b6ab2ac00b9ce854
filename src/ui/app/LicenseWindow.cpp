#include "ui/app/LicenseWindow.h"

#include "base/InterfaceText.h"
#include "ui/theme/Fonts.h"

#include <QFile>
#include <QPointer>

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

LicenseWindow::LicenseWindow(QWidget *parent) : QPlainTextEdit(parent)
{
    setWindowFlags(Qt::Window | Qt::WindowTitleHint | Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint);
    setWindowTitle(interfaceText(u"ライセンス情報"));
    setReadOnly(true);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    setFrameShape(NoFrame);
    document()->setDocumentMargin(24);
    setFont(Fonts::font(Fonts::Face::Mono, 12));
    setMinimumSize(400, 300);
    resize(560, 440);
    if (parent)
        move(parent->window()->geometry().center() - rect().center());
    readyText();
    QFile text(u":/Licenses.txt"_s);
    if (text.open(QIODevice::ReadOnly))
        setPlainText(QString::fromUtf8(text.readAll()));
}
