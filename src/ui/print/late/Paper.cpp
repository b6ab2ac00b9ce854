#include "ui/print/PagePictures.h"

#include <QFile>
#include <QFileInfo>
#include <QGuiApplication>
#include <QPageLayout>
#include <QTimer>
#include <QWebEnginePage>
#include <QWebEngineProfile>
#include <QWebEngineSettings>

#include <unistd.h>

// vantu-paper PAGE.html FILE.pdf
//
// Lays a web page out on paper. A program of its own: the web engine crashes when it is loaded late, and slows every start
// when it is loaded early.

namespace {

/// Pictures from the web may take their time; what hasn't come by then is left out.
constexpr int patience = 10'000;

/// The page gets pictures that the engine can show, each in a file beside it.
void bringPictures(const QString &page)
{
    QFile file(page);
    if (!file.open(QIODevice::ReadWrite))
        return;
    int number = 0;
    const auto store = [&](const QByteArray &data, const QString &) {
        const QString name = QStringLiteral("picture-%1").arg(++number);
        QFile picture(QFileInfo(page).path() + QLatin1Char('/') + name);
        return picture.open(QIODevice::WriteOnly) && picture.write(data) == data.size() ? name : QString();
    };
    const QByteArray html = PagePictures::replaced(QString::fromUtf8(file.readAll()), {}, PagePictures::paper, store).toUtf8();
    file.resize(0);
    file.seek(0);
    file.write(html);
}

QPageLayout a4() { return {QPageSize(QPageSize::A4), QPageLayout::Portrait, QMarginsF(48, 48, 48, 48), QPageLayout::Point}; }

} // namespace

int main(int argc, char **argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // The engine refuses to start its sandbox as root.
    if (geteuid() == 0)
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--disable-gpu --disable-background-networking");
    QGuiApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() != 3)
        return 2;

    QWebEngineProfile profile; // keeps nothing
    QWebEnginePage page(&profile);
    page.settings()->setAttribute(QWebEngineSettings::JavascriptEnabled, false);
    page.settings()->setAttribute(QWebEngineSettings::LocalContentCanAccessRemoteUrls, true);

    bool isPrinting = false;
    const auto print = [&] {
        if (!std::exchange(isPrinting, true))
            page.printToPdf(arguments[2], a4());
    };
    QObject::connect(&page, &QWebEnginePage::loadFinished, print);
    QTimer::singleShot(patience, &page, print);
    QObject::connect(&page, &QWebEnginePage::renderProcessTerminated, [] { QCoreApplication::exit(1); });
    QObject::connect(&page, &QWebEnginePage::pdfPrintingFinished,
                     [](const QString &, bool isWritten) { QCoreApplication::exit(isWritten ? 0 : 1); });
    bringPictures(arguments[1]);
    page.load(QUrl::fromLocalFile(arguments[1]));
    return application.exec();
}
