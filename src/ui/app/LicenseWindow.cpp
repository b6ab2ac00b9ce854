/*
 * Shows which software the program uses, in one read-only page made from a text resource. A call
 * to open() makes the window or brings back the one that exists, and the constructor reads the
 * resource and builds the page.
 */
#include "ui/app/LicenseWindow.h"

#include "base/InterfaceText.h"
#include "ui/commands/WindowKeys.h"
#include "ui/desktop/WindowFrame.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/KnobScroller.h"

#include <QFile>
#include <QPointer>
#include <QScreen>
#include <QTextEdit>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

/// The resource is in a library, where nobody would ask for it.
static void readyText() { Q_INIT_RESOURCE(Licenses); }

void LicenseWindow::open(QWidget *parent)
{
    // Becomes null when the window is destroyed, so the next call makes another. While one exists,
    // the parent of a later call has no effect.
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
    readyText();
    QFile file(u":/Licenses.txt"_s);
    const QString licenses = file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
    QString text = u"<p>"_s + interfaceText(u"Vantuは、次のソフトウェアを使っています。それぞれの条件の全文は /usr/share/doc/（パッケージ名）/copyright にあります。") + u"</p>"_s;
    // Up to the first tab is the bold name, the rest is the line below. Both go into one arg()
    // call, so that a %2 in a name stays text.
    for (const QString &line : licenses.split(u'\n', Qt::SkipEmptyParts))
        text += u"<p><b>%1</b><br>%2</p>"_s.arg(line.section(u'\t', 0, 0).toHtmlEscaped(), line.section(u'\t', 1).toHtmlEscaped());
    auto *shown = new QTextEdit;
    shown->setFrameShape(QFrame::NoFrame);
    shown->setReadOnly(true);
    shown->setFont(Fonts::interface());
    shown->document()->setDocumentMargin(24);
    shown->setHtml(text);
    KnobScroller::install(shown);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(shown);
    resize(QSize(520, 600).boundedTo(WindowFrame::room(*screen()).size()));
}
